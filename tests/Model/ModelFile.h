// Expanded model files for tests: chunks that are put together from their records.
#pragma once

#include "Base/rtl/Riff.h"
#include "Model/MdlFormat.h"

#include <string>
#include <vector>

using Bytes = std::vector<uint8_t>;

template <typename... Records>
Bytes BytesOf(const Records&... records)
{
    Bytes bytes;
    ByteWriter out(bytes);
    (out.Write(records), ...);
    return bytes;
}
inline void Append(Bytes& to, const Bytes& bytes)
{
    to.insert(to.end(), bytes.begin(), bytes.end());
}

// At first one bone without keys and one sequence.
struct SkeletonFile
{
    SkeletonFile()
    {
        header.version = MDL_VERSION;
        header.lastDepth = 1;
        AddBone({}, BytesOf(std::array<uint16_t, 3>{}));
        Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{0, 7, 0, MDL_SECOND, 0, 0, 0, 0}));
    }

    void Add(MdlSkeletonSection section, const Bytes& record)
    {
        const std::span bytes(reinterpret_cast<uint8_t*>(&header), sizeof header);
        const MdlSection& row = MDL_SKELETON_TABLE[section];
        MdlSetSectionCount(row, bytes, MdlGetSectionCount(row, bytes) + 1);
        Append(sections[section], record);
    }
    // Their keys stand behind all bones.
    void AddBone(const MdlFileBone& bone, const Bytes& keys)
    {
        Add(MDL_SECTION_BONES, BytesOf(bone));
        Append(boneKeys, keys);
    }

    Bytes Chunk() const
    {
        Bytes chunk = BytesOf(header);
        for (size_t i = 0; i < sections.size(); ++i)
        {
            Append(chunk, sections[i]);
            if (i == MDL_SECTION_BONES)
                Append(chunk, boneKeys);
        }
        return chunk;
    }

    MdlSkeletonHeader header = {};
    std::array<Bytes, MDL_SKELETON_SECTIONS> sections;
    Bytes boneKeys;
};

// At first a triangle with a material of one stage.
struct GeometryFile
{
    GeometryFile()
    {
        header.version = MDL_VERSION;
        header.materialCount = 1;
        header.stageCount = 1;
        materials =
            BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0}, uint8_t{0});
        header.geosetCount = 1;
        geosets = Triangle();
    }

    static Bytes Triangle(uint16_t material = 0, float y = 0)
    {
        const MdlFileGeoset geoset = {material, 0, {3, 3, 3}, 3, 0x5, 1, 1, 0};     // positions and normals
        constexpr std::array<uint16_t, 3> INDICES = {0, 1, 2};
        const std::array<float, 18> vertices = {-1, y, 0, 0, 0, 1, 1, y, 0, 0, 0, 1, 0, y, -5, 0, 0, 1};
        return BytesOf(geoset, INDICES, vertices, uint32_t{1}, uint32_t{0});
    }
    // A floor for collisions, which has the same triangle so many times.
    void AddFloor(uint32_t triangles, const std::array<Vec3, 3>& corners = {})
    {
        ++header.collisionCount;
        ByteWriter out(collision);
        out.Write(MdlFileMesh{3 * triangles, 3});
        out.WriteList(std::vector<std::array<uint16_t, 3>>(triangles, {0, 2, 1}));
        out.Write(corners);
    }

    Bytes Chunk() const
    {
        Bytes chunk = BytesOf(header);
        for (const Bytes* section : {&lights, &materials, &binaryMaterials, &cloth, &lightning, &geosets, &collision,
                                     &streaks, &visibility, &emitters})
            Append(chunk, *section);
        return chunk;
    }

    MdlGeometryHeader header = {};
    Bytes lights;
    Bytes materials;
    Bytes binaryMaterials;
    Bytes cloth;
    Bytes lightning;
    Bytes geosets;
    Bytes collision;
    Bytes streaks;
    Bytes visibility;
    Bytes emitters;
};

inline Bytes NamesChunk(const std::vector<std::u16string>& names)
{
    Bytes chunk = BytesOf(static_cast<uint32_t>(names.size()));
    ByteWriter out(chunk);
    for (const std::u16string& name : names)
        out.WriteList<char16_t>({name.c_str(), name.size() + 1});
    return chunk;
}

// The file itself.
struct ChunkedFile
{
    ChunkedFile() = default;

    // A whole model.
    explicit ChunkedFile(const SkeletonFile& skeleton, const GeometryFile& geometry = {})
    {
        Add(MDL_SKELETON, skeleton.Chunk());
        Add(MDL_GEOMETRY, geometry.Chunk());
        Add(MDL_TEXTURES, NamesChunk({u"skin"}));
    }

    void Add(uint32_t id, const Bytes& chunk)
    {
        RiffBeginChunk(riff.get(), id)->Append(std::span<const uint8_t>(chunk));
        RiffEndChunk(riff.get(), id);
    }
    std::string Save() const
    {
        Array<uint8_t> bytes;
        RiffSave(riff.get(), bytes);
        return {bytes.begin(), bytes.end()};
    }

    Owned<HRiff> riff{RiffCreate(MDL_FILE_TYPE)};
};
