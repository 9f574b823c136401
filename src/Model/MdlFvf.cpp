#include "Graphics/Core/GrFvf.h"
#include "Model/MdlInt.h"

#include <cstring>
#include <numeric>

// Model files count their vertex attributes otherwise than the graphics core.
namespace
{
enum ModelVertexFormat : uint32_t
{
    MODEL_VERTEX_POSITION = 0x1,
    MODEL_VERTEX_RANGE = 0x2,
    MODEL_VERTEX_NORMAL = 0x4,
    MODEL_VERTEX_TEXCOORD0 = 0x10,
    MODEL_VERTEX_TANGENT = 0x1000,
    MODEL_VERTEX_BINORMAL = 0x2000
};
constexpr uint32_t SAME_ATTRIBUTES = 0xF;
constexpr uint32_t TEXCOORD_ATTRIBUTES = 0xFF0;
constexpr uint32_t TEXCOORD_MOVES = 4;
constexpr uint32_t FRAME_ATTRIBUTES = MODEL_VERTEX_TANGENT | MODEL_VERTEX_BINORMAL;
constexpr uint32_t FRAME_MOVES = 8;

constexpr float TEXCOORD_TOLERANCE = 1.0f / 256;

// One attribute of all vertices. False when the source is too short.
template <typename Value>
bool Scatter(std::span<uint8_t> vertices, size_t vertexSize, size_t offset, std::span<const Value> source, size_t count)
{
    if (source.size() < count)
        return false;
    uint8_t* to = vertices.data() + offset;
    for (const Value& value : source.first(count))
    {
        std::memcpy(to, &value, sizeof value);
        to += vertexSize;
    }
    return true;
}
}

ModelVertexLayout ModelBuildVertexFormat(bool withNormal, bool withTangent, bool withBinormal, bool withRange,
                                         uint32_t texCoordSets, uint32_t rangeCount)
{
    if (!ED_CHECK(texCoordSets <= GR_FVF_TEXCOORD_SETS))
        return {};
    uint32_t format = MODEL_VERTEX_POSITION | ((1u << texCoordSets) - 1) * MODEL_VERTEX_TEXCOORD0;
    if (withNormal)
        format |= MODEL_VERTEX_NORMAL;
    if (withTangent)
        format |= MODEL_VERTEX_TANGENT;
    if (withBinormal)
        format |= MODEL_VERTEX_BINORMAL;
    if (withRange || rangeCount > 1)
        format |= MODEL_VERTEX_RANGE;
    return {format, GrFvfGetSize(ModelVertexFormatToGraphics(format))};
}

GrFvf ModelVertexFormatToGraphics(uint32_t modelFormat)
{
    return (modelFormat & SAME_ATTRIBUTES) | (modelFormat & TEXCOORD_ATTRIBUTES) << TEXCOORD_MOVES |
           (modelFormat & FRAME_ATTRIBUTES) >> FRAME_MOVES;
}

uint32_t ModelVertexAttrOffset(GrFvf format, GrFvf attribute)
{
    return GrFvfGetSize(format & (attribute - 1));
}

bool ModelInterleaveVertices(std::span<uint8_t> vertices, GrFvf format, uint32_t vertexCount,
                             const ModelVertexSources& sources)
{
    const size_t vertexSize = GrFvfGetSize(format);
    if (!ED_CHECK(vertices.size() == vertexSize * vertexCount))
        return false;

    const auto scatter = [&](GrFvf attribute, auto source)
    {
        return !(format & attribute) ||
               Scatter(vertices, vertexSize, ModelVertexAttrOffset(format, attribute), source, vertexCount);
    };
    if (!scatter(GR_FVF_POSITION, sources.positions) || !scatter(GR_FVF_NORMAL, sources.normals) ||
        !scatter(GR_FVF_TANGENT, sources.tangents) || !scatter(GR_FVF_BINORMAL, sources.binormals))
        return false;

    std::span<const Vec2> texCoords = sources.texCoords;
    for (uint32_t set = 0; set < GR_FVF_TEXCOORD_SETS; ++set)
        if (const GrFvf attribute = GR_FVF_TEXCOORD0 << set; format & attribute)
        {
            if (!scatter(attribute, texCoords))
                return false;
            texCoords = texCoords.subspan(vertexCount);
        }

    if (!(format & GR_FVF_MATRIX_INDEX))
        return true;
    if (std::accumulate(sources.rangeCounts.begin(), sources.rangeCounts.end(), uint64_t{0}) != vertexCount)
        return false;
    uint8_t* to = vertices.data() + ModelVertexAttrOffset(format, GR_FVF_MATRIX_INDEX);
    for (uint32_t range = 0; range < sources.rangeCounts.size(); ++range)
        for (uint32_t i = 0; i < sources.rangeCounts[range]; ++i, to += vertexSize)
            std::memcpy(to, &range, sizeof range);
    return true;
}

bool ModelTexCoordsEqual(GrFvf format, const uint8_t* a, const uint8_t* b)
{
    const uint32_t offset = GrFvfGetSize(format & (GR_FVF_TEXCOORD0 - 1));
    const uint32_t count = (GrFvfGetSize(format) - offset) / sizeof(float);
    if (!ED_CHECK(count > 0))
        return false;
    for (uint32_t i = 0; i < count; ++i)
    {
        float coordinates[2];
        std::memcpy(&coordinates[0], a + offset + i * sizeof(float), sizeof(float));
        std::memcpy(&coordinates[1], b + offset + i * sizeof(float), sizeof(float));
        if (!(std::abs(coordinates[0] - coordinates[1]) <= TEXCOORD_TOLERANCE))
            return false;
    }
    return true;
}
