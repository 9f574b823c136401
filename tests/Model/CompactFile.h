// Compact model files for tests. The packed forms are written here anew, by their description.
#pragma once

#include "../../tools/models/KeyCodes.h"
#include "ModelFile.h"

#include <cmath>
#include <utility>

inline Bytes Joined(const std::vector<Bytes>& parts)
{
    Bytes all;
    for (const Bytes& part : parts)
        Append(all, part);
    return all;
}

// --- Chunks ---

// At first one bone without keys. Sections that are empty are left out.
struct CompactSkeleton
{
    explicit CompactSkeleton(const std::vector<MdlCompactSequence>& all = {{7, 0, MDL_SECOND}})
    {
        header.version = MDL_VERSION;
        header.sequenceCount = static_cast<uint32_t>(all.size());
        ByteWriter(sequences).WriteList(std::span<const MdlCompactSequence>(all));
    }

    Bytes Chunk() const
    {
        const std::pair<uint32_t, const Bytes*> sections[] = {
            {0, &cylinders},  {0x8, &locations},      {0x10, &bones},         {0x100, &events},  {0, &sequences},
            {0x200, &sounds}, {0x20, &textureTracks}, {0x8000, &attachments}, {0x80, &deformers}};
        MdlSkeletonHeader all = header;
        for (const auto& [flag, section] : sections)
            all.flags |= section->empty() ? 0 : flag;
        Bytes chunk = BytesOf(all);
        chunk.resize(MDL_COMPACT_SKELETON_HEADER_SIZE);
        for (const auto& [flag, section] : sections)
            Append(chunk, *section);
        return chunk;
    }

    MdlSkeletonHeader header = {};
    Bytes cylinders;
    Bytes locations;
    Bytes bones = BytesOf(uint32_t{1}, uint32_t{1}, MdlFileBone{}, std::array<uint16_t, 3>{});
    Bytes events;
    Bytes sequences;
    Bytes sounds;
    Bytes textureTracks;
    Bytes attachments;
    Bytes deformers;
};

// The chunk that names animation files.
inline Bytes References(const std::vector<std::u16string>& names)
{
    return names.empty() ? Bytes() : Joined({BytesOf(uint32_t{1}), NamesChunk(names)});
}

// A sheet of squares in a wave, textured from -1 to 1 each way. All its normals point up.
struct CompactSheet
{
    explicit CompactSheet(uint16_t edge)
    {
        const auto row = static_cast<uint16_t>(edge + 1);
        for (uint16_t y = 0; y <= edge; ++y)
            for (uint16_t x = 0; x <= edge; ++x)
            {
                const auto fx = static_cast<float>(x), fy = static_cast<float>(y), size = static_cast<float>(edge);
                positions.push_back({fx, fy, 2 * std::sin(fx / 2) * std::cos(fy / 3)});
                texCoords.push_back({2 * fx / size - 1, 2 * fy / size - 1});
                if (x < edge && y < edge)
                    for (const int corner : {0, 1, row + 1, 0, row + 1, +row})
                        indices.push_back(static_cast<uint16_t>(y * row + x + corner));
            }
    }

    Bytes Geoset() const
    {
        const auto count = static_cast<uint32_t>(positions.size());
        MdlCompactGeoset all = head;
        all.indexCount = static_cast<uint32_t>(indices.size());
        all.vertexCount = count;
        all.texCoordSets = 1;
        all.rangeCount = all.boneCount = 1;
        all.seamCount = static_cast<uint32_t>(seams.size());
        Bytes bytes = BytesOf(all);
        ByteWriter out(bytes);
        out.WriteList(std::span<const uint16_t>(indices));
        out.WriteList(std::span<const Vec3>(positions));
        for (uint32_t i = 0; i < count; ++i)
            out.Write(std::array<uint16_t, 2>{0x8000, 0x4000});
        WriteTexCoords(out);
        out.U16(static_cast<uint16_t>(count));
        out.U8(1);
        out.U8(0);
        out.WriteList(std::span<const MdlSeam>(seams));
        return bytes;
    }

    MdlCompactGeoset head = {};
    std::vector<uint16_t> indices;
    std::vector<Vec3> positions;
    std::vector<Vec2> texCoords;
    std::vector<MdlSeam> seams;

private:
    // A run for each coordinate: long ones are the same for the reader.
    void WriteTexCoords(ByteWriter& out) const
    {
        const auto count = static_cast<uint16_t>(texCoords.size());
        out.U16(count);
        out.U16(count);
        for (uint32_t i = 0; i < 2u * count; ++i)
            out.U16(1);
        for (const Vec2& uv : texCoords)
            out.Write(static_cast<int16_t>(std::floor(uv.x)));
        for (const Vec2& uv : texCoords)
            out.Write(static_cast<int16_t>(std::floor(uv.y)));
        for (const Vec2& uv : texCoords)
            for (const float part : {uv.x, uv.y})
                out.U16(static_cast<uint16_t>(std::lround((part - std::floor(part)) * 0xFFFF)));
    }
};

// A compact chunk's header is shorter, and its flags tell which sections there are.
inline Bytes CompactGeometry(MdlGeometryHeader header, uint32_t flags, const Bytes& sections)
{
    header.version = MDL_VERSION;
    header.flags |= flags;
    Bytes chunk = BytesOf(header);
    chunk.resize(MDL_COMPACT_GEOMETRY_HEADER_SIZE);
    Append(chunk, sections);
    return chunk;
}
