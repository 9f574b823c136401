#include "Model/MeshReduce.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <vector>

namespace
{
constexpr float TOLERANCE = 0.1f;

struct Vertex
{
    Vec3 position;
    Vec2 uv;
};

struct Mesh
{
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;

    MeshView View(std::span<const uint16_t> others = {}) const
    {
        return {GR_FVF_POSITION | GR_FVF_TEXCOORD0,
                {reinterpret_cast<const uint8_t*>(vertices.data()), vertices.size() * sizeof(Vertex)},
                others.empty() ? indices : others};
    }
};

// A cloth of `width` x `depth` squares with a height for each place. From the column `seam` on it has another piece of
// the texture, so the vertices of that column are there twice.
template <typename Height>
Mesh MakeSheet(uint32_t width, uint32_t depth, uint32_t seam, Height&& height)
{
    Mesh mesh;
    const auto addColumn = [&](uint32_t column, float piece)
    {
        for (uint32_t row = 0; row <= depth; ++row)
        {
            const float x = static_cast<float>(column), y = static_cast<float>(row);
            mesh.vertices.push_back(
                {{x, y, height(x, y)}, {x / static_cast<float>(width) / 4 + piece, y / static_cast<float>(depth) / 4}});
        }
    };
    const auto addSquares = [&]
    {
        const auto start = static_cast<uint16_t>(mesh.vertices.size() - 2 * (depth + 1));
        for (uint32_t row = 0; row < depth; ++row)
        {
            const auto a = static_cast<uint16_t>(start + row), b = static_cast<uint16_t>(a + depth + 1);
            for (const int corner : {+a, +b, b + 1, +a, b + 1, a + 1})
                mesh.indices.push_back(static_cast<uint16_t>(corner));
        }
    };
    addColumn(0, 0);
    for (uint32_t column = 1; column <= width; ++column)
    {
        addColumn(column, column <= seam ? 0 : 0.5f);
        addSquares();
        if (column == seam)
            addColumn(column, 0.5f);
    }
    return mesh;
}

float Flat(float, float)
{
    return 0;
}
float Wavy(float x, float y)
{
    return 3 * std::sin(x / 3) * std::cos(y / 4);
}

Array<uint16_t> ByCost(const Mesh& mesh, float cost, std::span<const uint16_t> kept = {})
{
    MeshWork work;
    return MeshReduceByCost(mesh.View(), MeshReduceAdjBuild(mesh.View(), TOLERANCE), kept, cost, work);
}
Array<uint16_t> ByCount(const Mesh& mesh, uint32_t triangles, std::span<const uint16_t> kept = {})
{
    MeshWork work;
    return MeshReduceByCount(mesh.View(), MeshReduceAdjBuild(mesh.View(), TOLERANCE), kept, triangles, work);
}

// Of the sheet as seen from above; a triangle that turned over counts against it.
double AreaFromAbove(const Mesh& mesh, const Array<uint16_t>& indices)
{
    double area = 0;
    for (const uint16_t* i = indices.begin(); i != indices.end(); i += 3)
    {
        const Vec3 a = mesh.vertices[i[0]].position, b = mesh.vertices[i[1]].position - a;
        const Vec3 c = mesh.vertices[i[2]].position - a;
        area += (b.x * c.y - b.y * c.x) / 2;
    }
    return area;
}
}

TEST(MeshReduceAdj, TellsSeamsFromBorders)
{
    // Two squares side by side, with a seam between them.
    const Mesh mesh = MakeSheet(2, 1, 1, Flat);
    const MeshAdjacency found = MeshReduceAdjBuild(mesh.View(), TOLERANCE);
    EXPECT_EQ(found.byIndex, (Array<int32_t>{-1, -1, 1, 0, -1, -1, -1, -1, 3, 2, -1, -1}));
    EXPECT_EQ(found.byPlace, (Array<int32_t>{-1, 3, 1, 0, -1, -1, -1, -1, 3, 2, -1, 0}));
    EXPECT_EQ(found.place, (Array<uint16_t>{0, 1, 2, 3, 2, 3, 6, 7}));
    EXPECT_EQ(found.nextTwin, (Array<uint16_t>{0, 1, 4, 5, 2, 3, 6, 7}));
    EXPECT_FALSE(found.hasDoubles);

    Mesh twice = mesh;
    twice.indices.insert(twice.indices.end(), {0, 2, 3});
    EXPECT_TRUE(MeshReduceAdjBuild(twice.View(), TOLERANCE).hasDoubles);
}

TEST(MeshReduceAdj, JoinsWhatLiesWithinTheTolerance)
{
    const struct
    {
        Vec3 second;
        bool joined;
    } cases[] = {
        {{5.45f, 0, 0}, true},      // in the same cell, which is ten tolerances long
        {{5.65f, 0, 0}, false},     // too far
        {{5.5f, 0.05f, 0}, true}, {{-5.5f, 0, 0}, false}, {{NAN, 0, 0}, false}, {{3e38f, 3e38f, 0}, false},
    };
    for (const auto& c : cases)
    {
        const Mesh mesh = {{{{5.5f, 0, 0}, {}}, {c.second, {}}, {{0, 50, 0}, {}}}, {0, 1, 2}};
        EXPECT_EQ(MeshReduceAdjBuild(mesh.View(), TOLERANCE).place[1], c.joined ? 0 : 1) << c.second.x;
    }
}

TEST(MeshReduce, AFlatSheetNeedsFewTriangles)
{
    const Mesh mesh = MakeSheet(20, 20, 0, Flat);
    const Array<uint16_t> reduced = ByCost(mesh, 0.4f);
    EXPECT_LT(reduced.Count(), mesh.indices.size() / 4);
    EXPECT_NEAR(AreaFromAbove(mesh, reduced), 400, 4);
}

TEST(MeshReduce, LeavesAsManyTrianglesAsAsked)
{
    const Mesh mesh = MakeSheet(20, 20, 0, Wavy);
    Array<uint16_t> whole;
    whole.Append(mesh.indices);
    const Array<uint16_t> reduced = ByCount(mesh, 300);
    EXPECT_NEAR(static_cast<double>(reduced.Count()) / 3, 300, 40);
    EXPECT_NEAR(AreaFromAbove(mesh, reduced), 400, 8);

    for (const uint32_t enough : {800u, 801u, ~0u})
        EXPECT_EQ(ByCount(mesh, enough), whole);

    std::vector<uint16_t> all(mesh.vertices.size());
    for (size_t i = 0; i < all.size(); ++i)
        all[i] = static_cast<uint16_t>(i);
    EXPECT_EQ(ByCount(mesh, 1, all), whole);
}

TEST(MeshReduce, BothSidesOfASeamStayTogether)
{
    const Mesh mesh = MakeSheet(24, 24, 12, Wavy);
    const uint16_t kept[] = {12 * 25 + 7};     // on the seam; its twin on the other side isn't named
    const Array<uint16_t> reduced = ByCount(mesh, 200, kept);
    ASSERT_LT(reduced.Count(), mesh.indices.size() / 2);

    const MeshAdjacency found = MeshReduceAdjBuild(mesh.View(reduced), TOLERANCE);
    for (size_t edge = 0; edge < reduced.Count(); ++edge)
    {
        if (found.byPlace[edge] != -1)
            continue;
        const Vec3 a = mesh.vertices[reduced[edge]].position;
        const Vec3 b = mesh.vertices[reduced[edge % 3 == 2 ? edge - 2 : edge + 1]].position;
        const auto onBorder = [](float from, float to) { return from == to && (from == 0 || from == 24); };
        EXPECT_TRUE(onBorder(a.x, b.x) || onBorder(a.y, b.y)) << "a gap from " << a.x << ", " << a.y;
    }
    // No triangle reaches from one piece of the texture into the other.
    for (size_t i = 0; i < reduced.Count(); i += 3)
        for (size_t k = 1; k < 3; ++k)
            EXPECT_EQ(mesh.vertices[reduced[i]].uv.x < 0.4f, mesh.vertices[reduced[i + k]].uv.x < 0.4f);

    const std::set<uint16_t> left(reduced.begin(), reduced.end());
    EXPECT_TRUE(left.contains(kept[0]));
    EXPECT_TRUE(left.contains(kept[0] + 25));
}

TEST(MeshReduce, ALongSeamIsReducedToo)
{
    const Mesh mesh = MakeSheet(2, 4000, 1, Flat);
    EXPECT_LT(ByCost(mesh, 100).Count(), 3 * 1000u);
}

TEST(MeshReduce, BearsWhatDamagedFilesHold)
{
    Mesh mesh = MakeSheet(10, 10, 5, Wavy);
    mesh.indices.insert(mesh.indices.end(), {3, 3, 4, 7, 7, 7, 0, 1, 2, 0, 1, 2, 2, 1, 0});
    mesh.vertices[20].position.x = NAN;
    mesh.vertices[40].position = {INFINITY, -INFINITY, 1e38f};
    mesh.vertices[50].uv = {NAN, 1e38f};
    for (size_t i = 60; i < 70; ++i)
        mesh.vertices[i] = mesh.vertices[59];
    for (const Array<uint16_t>& reduced : {ByCost(mesh, 1), ByCount(mesh, 1)})
    {
        EXPECT_EQ(reduced.Count() % 3, 0u);
        EXPECT_TRUE(reduced.IsEmpty() || MeshIsSound(mesh.View(reduced)));
    }

    // All at one vertex, where each change would look at all others again.
    Mesh fan;
    fan.vertices = {{{0, 0, 5}, {}}};
    constexpr uint16_t RIM = 20000;
    for (uint16_t i = 1; i <= RIM; ++i)
    {
        fan.vertices.push_back({{100 * std::cos(i * 0.0003f), 100 * std::sin(i * 0.0003f), 0}, {}});
        fan.indices.insert(fan.indices.end(), {0, i, static_cast<uint16_t>(i % RIM + 1)});
    }
    EXPECT_LT(ByCount(fan, 1000).Count(), 3 * 15000u);

    for (const std::vector<uint16_t>& indices :
         std::vector<std::vector<uint16_t>>{{}, {0, 1}, {0, 1, static_cast<uint16_t>(mesh.vertices.size())}})
        EXPECT_FALSE(MeshIsSound({GR_FVF_POSITION | GR_FVF_TEXCOORD0, mesh.View().vertices, indices}));
}

// Each edge would look at all pairs of them: without an end this takes hours.
TEST(MeshReduce, ThousandsOfTrianglesAtOnePlaceTakeNoTime)
{
    Mesh mesh;
    for (uint16_t triangle = 0; triangle < 3000; ++triangle)
        for (const Vec3& corner : {Vec3{0, 0, 0}, Vec3{50, 0, 0}, Vec3{0, 50, 0}})
        {
            mesh.indices.push_back(static_cast<uint16_t>(mesh.vertices.size()));
            mesh.vertices.push_back({corner, {static_cast<float>(triangle) / 3000, 0}});
        }
    EXPECT_EQ(ByCost(mesh, 1e9f).Count() % 3, 0u);
}
