#include "DrawnGround.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>

namespace
{
using Point = std::pair<int, int>;       // in cells
using Ends = std::array<int16_t, 4>;     // of an edge: both points, the lower one first

struct Ground : DrawnGround
{
    using DrawnGround::DrawnGround;

    // Of the drawn blocks.
    template <typename Visit>
    void ForEachTriangle(Visit&& visit)
    {
        terrain.mesh->chunks.ForEach(
            [&](TrnChunk& chunk, int32_t column, int32_t row)
            {
                if (chunk.model)
                    TrnWalkMesh(
                        chunk.Drawn(), [](const auto&) { return true; },
                        [&](const TrnCorners& corners)
                        {
                            std::array<Point, 3> points;
                            for (size_t i = 0; i < 3; ++i)
                                points[i] = {column * 32 + corners[i].column, row * 32 + corners[i].row};
                            visit(points);
                        });
            });
    }
    bool IsDrawn(int column, int row)
    {
        const TrnChunk* chunk = terrain.mesh->chunks.Find(column, row);
        return chunk && chunk->model;
    }

    // Edges that don't belong to two triangles, though there is drawn ground on both sides.
    int CountCracks()
    {
        std::vector<uint64_t> edges;     // as plain numbers, since there are very many to sort
        ForEachTriangle(
            [&](const std::array<Point, 3>& points)
            {
                for (size_t i = 0; i < 3; ++i)
                {
                    const auto& [a, b] = std::minmax(points[i], points[(i + 1) % 3]);
                    edges.push_back(
                        std::bit_cast<uint64_t>(Ends{static_cast<int16_t>(a.first), static_cast<int16_t>(a.second),
                                                     static_cast<int16_t>(b.first), static_cast<int16_t>(b.second)}));
                }
            });
        std::sort(edges.begin(), edges.end());
        int cracks = 0;
        for (size_t first = 0, end = 0; first < edges.size(); first = end)
        {
            const auto [ax, ay, bx, by] = std::bit_cast<Ends>(edges[first]);
            while (end < edges.size() && edges[end] == edges[first])
                ++end;
            // The cells on both sides of its middle.
            const int x = ax + bx, y = ay + by;
            const bool isUpright = ax == bx, isLevel = ay == by;
            const auto blockOf = [](int twice) { return twice >> 6; };
            const bool isInner = IsDrawn(blockOf(x - isUpright), blockOf(y - isLevel)) &&
                                 IsDrawn(blockOf(x + isUpright), blockOf(y + isLevel));
            cracks += end - first != (isInner ? 2u : 1u);
        }
        return cracks;
    }
    size_t CountTriangles()
    {
        size_t count = 0;
        ForEachTriangle([&](const auto&) { ++count; });
        return count;
    }
};
}

TEST(TrnMesh, HasNoCracksAtAnySpeed)
{
    for (const uint32_t detail : {1, 2})
    {
        Ground ground(6, 5, detail);
        std::mt19937 random(detail);
        std::uniform_real_distribution<float> anywhere(-1, 6), step(-0.3f, 0.3f);
        Vec2 eye = {3, 2};
        for (int frame = 0; frame < 100; ++frame)
        {
            eye = frame % 50 == 49 ? Vec2{anywhere(random), anywhere(random)}
                                   : eye + Vec2{step(random), step(random)} * (frame % 30 < 20 ? 1.0f : 0.02f);
            ground.Update(ground.Eye(eye.x, eye.y, frame % 7 * 100.0f));
            ASSERT_EQ(ground.CountCracks(), 0) << "frame " << frame << " at " << eye.x << ", " << eye.y;
        }
        EXPECT_GT(ground.CountTriangles(), 1000u);
    }
}

TEST(TrnMesh, IsFineNearTheEyeAndCoarseWhereTheGroundIsLevel)
{
    Ground ground;
    Shape(ground.terrain, [](uint32_t, uint32_t) { return -50.0f; });
    ground.Finish(ground.Eye(0.5f, 0.5f));
    const TrnChunk* nearest = ground.terrain.mesh->chunks.Find(0, 0);
    const TrnChunk* far = ground.terrain.mesh->chunks.Find(3, 3);
    ASSERT_TRUE(nearest && far);
    EXPECT_EQ(nearest->Drawn().LeafCount(), 1024u);
    EXPECT_EQ(far->Drawn().LeafCount(), 1u);
    EXPECT_EQ(far->indices.size(), 6u);
    EXPECT_EQ(far->vertices, 4u);     // coarse vertices come first
}

TEST(TrnMesh, IsThereAtOnceAfterAJumpAndThenRests)
{
    Ground ground;
    ground.Update(ground.Eye(1, 1));
    std::vector<HGrModel> models;
    TrnRender(ground.terrain, 0, models);
    EXPECT_EQ(models.size(), 25u);                    // 3 blocks around the eye, as far as there are some
    ground.Update(ground.Eye(7.5f, 5.5f), false);     // even in a frame that has other work
    models.clear();
    TrnRender(ground.terrain, 0, models);
    EXPECT_EQ(models.size(), 25u);
    EXPECT_FALSE(ground.terrain.mesh->toCommit.First());

    const uint32_t stamp = ground.terrain.mesh->stamp;
    ground.Update(ground.Eye(7.6f, 5.6f));     // within the same half of a block
    EXPECT_EQ(ground.terrain.mesh->stamp, stamp);
    ground.Update(ground.Eye(20, 20));     // nothing is near
    models.clear();
    TrnRender(ground.terrain, 0, models);
    EXPECT_TRUE(models.empty());
}

// All of it in one frame would hold the game up whenever a border of blocks is crossed.
TEST(TrnMesh, TakesSomeFramesForNewGroundInPlay)
{
    Ground ground(41, 9);
    ground.terrain.viewDistance = 16 * MAP_BLOCK;
    ground.Finish(ground.Eye(20.4f, 4.5f));
    TrnSetBudgetMode(ground.terrain, TrnBudget::PLAY);
    const auto works = [&]
    { return std::ranges::any_of(ground.terrain.mesh->queues, [](const auto& queue) { return queue.First(); }); };
    uint32_t frames = 0;
    do
        ground.Update(ground.Eye(20.6f, 4.5f));
    while (works() && ++frames < 1000);
    EXPECT_GT(frames, 5u);
    EXPECT_LT(frames, 100u);
}

// Maps say how many blocks; some say none, and some more than could ever be drawn.
TEST(TrnMesh, ReachesAsFarAsItsMapSays)
{
    const struct
    {
        float told;
        uint32_t reach;
    } cases[] = {{0, 3}, {5, 5}, {63, 16}};
    for (const auto& [told, reach] : cases)
    {
        Ground ground(41, 1);
        ground.terrain.viewDistance = told * MAP_BLOCK;
        ground.Finish(ground.Eye(20.5f, 0.5f));
        std::vector<HGrModel> models;
        TrnRender(ground.terrain, 0, models);
        EXPECT_EQ(models.size(), 2 * reach + 1) << told;
    }
}

TEST(TrnMesh, WaitsWhileUpdatesAreOff)
{
    Ground ground;
    TrnEnableUpdates(ground.terrain, false);
    ground.Update(ground.Eye(1, 1));
    EXPECT_EQ(ground.CountTriangles(), 0u);
    TrnEnableUpdates(ground.terrain, true);
    ground.Update(ground.Eye(1, 1));
    TrnFlushTasks(ground.terrain);
    EXPECT_GT(ground.CountTriangles(), 0u);
}

TEST(TrnMesh, DrawsWhateverWasNotRefused)
{
    const TestDevice device;
    Terrain made(BlockRect(1, 1), 0);
    ShapeHills(made);
    made.groups = {0, 1, 2};
    made.surfaces = {1, 2, 3};
    made.shine = {.strength = 0.5f, .scale = 300, .normalScale = 2, .height = 20};
    const std::vector<uint8_t> compact = CompactOf(made), full = FullOf(made);
    std::mt19937 random(8);
    int drawn = 0;
    for (int round = 0; round < 300; ++round)
    {
        // Now the shipped form, now the expanded one.
        const bool isCompact = round % 2;
        std::vector<uint8_t> bytes = isCompact ? compact : full, expanded;
        for (int i = 0; i < 1 + round % 4; ++i)
            bytes[(random() % 3 ? random() % 60 : random()) % bytes.size()] = static_cast<uint8_t>(random());
        ByteWriter out(expanded);
        MsProgress progress;
        if (isCompact && !TrnBloat(made.rect, bytes, progress, out))
            continue;
        const OwnedTerrain terrain = ImportFrom(made.rect, isCompact ? expanded : bytes, MAP_SHINE_HAS_NORMALS);
        if (!terrain)
            continue;
        const Vec3 eye = {made.rect.x0 + 1500, made.rect.y0 + 1500, -200};
        TrnUpdateFrame(*terrain, eye, eye, true);
        TrnQueryAltitude(*terrain, {eye.x, eye.y}, 50);
        ++drawn;
    }
    EXPECT_GT(drawn, 50);
}
