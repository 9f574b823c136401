// The expanded model file of a person, for benchmarks: all that bones need to hold one geoset.
#pragma once

#include "Base/rtl/Riff.h"
#include "Model/MdlInt.h"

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
