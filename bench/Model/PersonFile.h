// The expanded model file of a person, for benchmarks: all that bones need to hold one geoset.
#pragma once

#include "Base/rtl/Riff.h"
#include "Model/MdlInt.h"

#include <array>
#include <cmath>
#include <vector>

// Each range of the geoset's vertices hangs on one bone. The format is one with positions and ranges; its other parts
// are so many floats.
inline std::vector<uint8_t> MakeGeometry(const MdlFileGeoset& geoset, uint32_t otherFloats)
{
    std::vector<uint8_t> chunk;
    ByteWriter out(chunk);
    MdlGeometryHeader header = {};
    header.version = MDL_VERSION;
    header.materialCount = 1;
    header.stageCount = 1;
    header.geosetCount = 1;
    out.Write(header);
    out.Write(MdlFileMaterial{0, 0, 0, 0, 1});
    for (int i = 0; i < 9; ++i)
        out.U8(0);     // its stage
    out.Write(geoset);
    uint32_t written = 0;
    for (const uint32_t count : geoset.indexCounts)
        if (std::exchange(written, count) != count)
            for (uint32_t i = 0; i < count; ++i)
                out.U16(static_cast<uint16_t>(i * 7 % geoset.vertexCount));
    for (uint32_t vertex = 0; vertex < geoset.vertexCount; ++vertex)
    {
        out.Write(Vec3{static_cast<float>(vertex), 2, 3});
        out.U32(vertex * geoset.rangeCount / geoset.vertexCount);
        for (uint32_t i = 0; i < otherFloats; ++i)
            out.F32(0);
    }
    for (uint32_t range = 0; range < geoset.rangeCount; ++range)
        out.U32(1);
    for (uint32_t bone = 0; bone < geoset.boneCount; ++bone)
        out.U32(bone);
    return chunk;
}

inline Array<uint8_t> MakePersonFile(const std::vector<uint8_t>& skeleton, const std::vector<uint8_t>& geometry)
{
    const Owned<HRiff> riff(RiffCreate(MDL_FILE_TYPE));
    const auto add = [&riff](uint32_t id, const std::vector<uint8_t>& chunk)
    {
        RiffBeginChunk(riff.get(), id)->Append(std::span(chunk));
        RiffEndChunk(riff.get(), id);
    };
    add(MDL_SKELETON, skeleton);
    add(MDL_GEOMETRY, geometry);
    add(MDL_TEXTURES, {1, 0, 0, 0, 'a', 0, 0, 0});
    Array<uint8_t> file;
    RiffSave(riff.get(), file);
    return file;
}

// --- A skeleton that moves ---

constexpr uint32_t PERSON_BONES = 25;
constexpr uint32_t PERSON_KEYS = 100;     // ten a second

// How many levels each bone climbs back: a trunk, two legs, two arms.
constexpr std::array<uint32_t, PERSON_BONES> PERSON_BACK = {0, 0, 0, 0, 0, 4, 0, 0, 0, 0, 5, 0, 0,
                                                            0, 0, 3, 0, 0, 0, 0, 5, 0, 0, 0, 0};

inline Vec3 PersonPivot(uint32_t bone)
{
    return {static_cast<float>(bone % 5), static_cast<float>(bone % 3), -3.0f * static_cast<float>(bone)};
}
inline MdlQuat PersonKey(uint32_t bone, uint32_t key)
{
    const float angle = std::sin(static_cast<float>(bone * 7 + key) * 0.3f) * 0.4f;
    return {std::sin(angle), 0, 0, std::cos(angle)};
}

// Files are read once; all people share one.
inline std::vector<uint8_t> MakePersonSkeleton()
{
    std::vector<uint8_t> skeleton;
    ByteWriter out(skeleton);
    uint32_t depth = 0;
    for (const uint32_t back : PERSON_BACK)
        depth = depth - back + 1;
    MdlSkeletonHeader header = {};
    header.version = MDL_VERSION;
    header.sequenceCount = 2;
    header.boneCount = PERSON_BONES;
    header.lastDepth = depth;
    out.Write(header);
    for (uint32_t bone = 0; bone < PERSON_BONES; ++bone)
        out.Write(MdlFileBone{PersonPivot(bone), PERSON_BACK[bone]});
    for (uint32_t bone = 0; bone < PERSON_BONES; ++bone)
    {
        out.Write(std::array<uint16_t, 3>{0, PERSON_KEYS, 0});
        for (uint32_t key = 0; key < PERSON_KEYS; ++key)
            out.Write(static_cast<MdlTime>(key) * MDL_SECOND / 10);
        for (uint32_t key = 0; key < PERSON_KEYS; ++key)
            out.Write(PersonKey(bone, key));
    }
    out.Write(MdlFileSequence{0, 1, 0, 5 * MDL_SECOND, 0, 0, 0, 0});
    out.Write(MdlFileSequence{0, 2, 5 * MDL_SECOND, 99 * MDL_SECOND / 10, 0, 0, 0, 0});
    return skeleton;
}
