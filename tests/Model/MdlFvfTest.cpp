#include "Graphics/Core/GrFvf.h"
#include "Model/MdlInt.h"

#include <gtest/gtest.h>

TEST(MdlFvf, FormatsBecomeThoseOfTheCore)
{
    const ModelVertexLayout plain = ModelBuildVertexFormat(true, false, false, false, 0, 1);
    EXPECT_EQ(plain.modelFormat, 0x5u);
    EXPECT_EQ(plain.vertexSize, 24u);
    const ModelVertexLayout skinned = ModelBuildVertexFormat(true, false, false, true, 2, 1);
    EXPECT_EQ(skinned.modelFormat, 0x37u);
    EXPECT_EQ(ModelVertexFormatToGraphics(skinned.modelFormat), 0x307u);
    const uint32_t full = ModelBuildVertexFormat(true, true, true, false, 8, 3).modelFormat;
    EXPECT_EQ(ModelVertexFormatToGraphics(full),
              GrFvf{GR_FVF_POSITION | GR_FVF_MATRIX_INDEX | GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL | 0xFF00});
}

TEST(MdlFvf, InterleavesVertices)
{
    constexpr GrFvf FORMAT =
        GR_FVF_POSITION | GR_FVF_MATRIX_INDEX | GR_FVF_NORMAL | GR_FVF_TEXCOORD0 | GR_FVF_TEXCOORD0 << 1;
    struct Vertex
    {
        Vec3 position;
        uint32_t range;
        Vec3 normal;
        Vec2 first, second;
    };
    static_assert(sizeof(Vertex) == GrFvfGetSize(FORMAT));

    const std::vector<Vec3> positions = {{1, 0, 0}, {2, 0, 0}, {3, 0, 0}};
    const std::vector<Vec3> normals = {{0, 1, 0}, {0, 2, 0}, {0, 3, 0}};
    const std::vector<Vec2> texCoords = {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}, {6, 6}};
    const std::vector<uint16_t> ranges = {1, 0, 2};
    std::array<Vertex, 3> vertices;
    const std::span bytes(reinterpret_cast<uint8_t*>(vertices.data()), sizeof vertices);
    ModelVertexSources sources = {positions, normals, {}, {}, texCoords, ranges};
    ASSERT_TRUE(ModelInterleaveVertices(bytes, FORMAT, 3, sources));
    EXPECT_EQ(vertices[2].position, positions[2]);
    EXPECT_EQ(vertices[2].normal, normals[2]);
    EXPECT_EQ(vertices[1].first, texCoords[1]);
    EXPECT_EQ(vertices[1].second, texCoords[4]);
    EXPECT_EQ(vertices[0].range, 0u);
    EXPECT_EQ(vertices[1].range, 2u);

    // What a file holds may not be enough, or count the vertices of its ranges wrong.
    sources.texCoords = sources.texCoords.first(5);
    EXPECT_FALSE(ModelInterleaveVertices(bytes, FORMAT, 3, sources));
    sources.texCoords = texCoords;
    sources.rangeCounts = sources.rangeCounts.first(2);
    EXPECT_FALSE(ModelInterleaveVertices(bytes, FORMAT, 3, sources));
}

TEST(MdlFvf, ComparesTextureCoordinatesWithATolerance)
{
    constexpr GrFvf FORMAT = GR_FVF_POSITION | GR_FVF_TEXCOORD0;
    const float here[] = {0, 0, 0, 0.5f, 0.5f};
    const float near[] = {9, 9, 9, 0.5f, 0.5039f};
    const float far[] = {0, 0, 0, 0.504f, 0.5f};
    const auto bytes = [](const float* vertex) { return reinterpret_cast<const uint8_t*>(vertex); };
    EXPECT_TRUE(ModelTexCoordsEqual(FORMAT, bytes(here), bytes(near)));
    EXPECT_FALSE(ModelTexCoordsEqual(FORMAT, bytes(here), bytes(far)));
}
