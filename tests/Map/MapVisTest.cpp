#include "../../tools/Support/MapWriter.h"
#include "Core/TestDevice.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/GrTrans.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace
{
constexpr uint32_t BLOCKS = 6;
constexpr uint32_t CELLS = BLOCKS * MAP_BLOCK_CELLS;
constexpr int32_t COLUMNS = BLOCKS * 16;

// A loaded map of 6 x 6 blocks with ground of that height.
template <typename Height>
class Ground
{
public:
    explicit Ground(Height&& height)
    {
        MsProgress progress;
        OwnedMap map = MapDataCreate({BLOCKS * MAP_BLOCK, BLOCKS * MAP_BLOCK}, progress);
        Terrain& terrain = *map->terrain;
        terrain.columns = terrain.rows = CELLS;
        terrain.heights = MsGrid<float>(CELLS, CELLS);
        for (uint32_t y = 0; y < CELLS; ++y)
            for (uint32_t x = 0; x < CELLS; ++x)
                terrain.heights.At(x, y) = height(static_cast<float>(x), static_cast<float>(y));
        terrain.heights.RepeatEdges();
        MapSetCurrent(std::move(map));

        // From high above all of it is in view.
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 1.5f, 60000);
        GrTransLookAt(GR_TRANS_VIEW, {0, 0, -40000}, {0, 0, 0}, {0, 1, 0});
    }
    ~Ground() { MapSetCurrent(nullptr); }

    // The middle of a column, above the ground.
    static Vec3 EyeAt(int32_t column, int32_t row, float z)
    {
        const Rect& rect = MapGetCurrent()->params.rect;
        return {rect.x0 + (static_cast<float>(column) + 0.5f) * MAP_COLUMN,
                rect.y1 - (static_cast<float>(row) + 0.5f) * MAP_COLUMN, z};
    }

private:
    TestDevice m_device;
};

float Hills(float x, float y)
{
    return -900 * (std::sin(x / 17) * std::cos(y / 23) + 1) - 300 * (std::sin(x / 5 + y / 7) + 1);
}

// By steps along the line of sight.
bool CanSee(const Vec3& eye, const Vec3& point)
{
    const Map& map = *MapGetCurrent();
    const Vec3 way = point - eye;
    const auto steps = static_cast<int>(std::sqrt(Vec3LengthSquared(way)) / 24);
    for (int i = 1; i < steps; ++i)
    {
        const Vec3 at = eye + way * (static_cast<float>(i) / static_cast<float>(steps));
        const float x = (at.x - map.params.rect.x0) / MAP_CELL, y = (map.params.rect.y1 - at.y) / MAP_CELL;
        const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
        const float u = x - std::floor(x), v = y - std::floor(y);
        const auto h = [&](uint32_t dx, uint32_t dy) { return map.terrain->heights.At(column + dx, row + dy); };
        const float ground = std::lerp(std::lerp(h(0, 0), h(1, 0), u), std::lerp(h(0, 1), h(1, 1), u), v);
        if (at.z > ground + 1)
            return false;
    }
    return true;
}
}

TEST(MapVis, AllIsVisibleUntilSomebodyLooks)
{
    const Ground ground([](float, float) { return 0.0f; });
    EXPECT_EQ(MapVisViews(0, 3, 3), 3u);
    EXPECT_EQ(MapVisViews(4, -1, 700), 3u);
}

TEST(MapVis, HidesNothingThatCanBeSeen)
{
    const Ground ground(Hills);
    std::mt19937 random(5);
    std::uniform_int_distribution<int32_t> place(2, COLUMNS - 3);
    uint32_t hidden = 0;
    for (int look = 0; look < 20; ++look)
    {
        const int32_t column = place(random), row = place(random);
        const float z = MapGetCurrent()->terrain->heights.At(static_cast<uint32_t>(2 * column + 1),
                                                             static_cast<uint32_t>(2 * row + 1));
        const Vec3 eye = ground.EyeAt(column, row, z - 80);
        MapVisUpdate(eye, 1e6f);
        for (int i = 0; i < 400; ++i)
        {
            const int32_t x = place(random), y = place(random);
            if (MapVisViews(0, x, y) & 1)
                continue;
            ++hidden;
            const float top = MapGetCurrent()->terrain->heights.At(static_cast<uint32_t>(2 * x + 1),
                                                                   static_cast<uint32_t>(2 * y + 1));
            EXPECT_FALSE(CanSee(eye, ground.EyeAt(x, y, top - 40)))
                << "from " << column << ", " << row << " to " << x << ", " << y;
        }
    }
    EXPECT_GT(hidden, 100u) << "hills hide something";
}

TEST(MapVis, CoarseCellsShowWhatFineOnesDo)
{
    const Ground ground(Hills);
    MapVisUpdate(ground.EyeAt(50, 50, -2500), 1e6f);
    for (uint32_t level = 1; level < MAP_VIS_LEVELS; ++level)
        for (int32_t row = 0; row < COLUMNS >> level; ++row)
            for (int32_t column = 0; column < COLUMNS >> level; ++column)
            {
                uint32_t finer = 0;
                for (int32_t i = 0; i < 4; ++i)
                    finer |= MapVisViews(level - 1, 2 * column + i % 2, 2 * row + i / 2);
                ASSERT_EQ(MapVisViews(level, column, row), finer) << level << ": " << column << ", " << row;
            }
}

TEST(MapVis, LooksAnewOnlyWhenItMust)
{
    const Ground ground([](float, float) { return 0.0f; });
    const auto look = [&](int32_t column, float z, float waterZ = 100)
    { return MapVisUpdate(ground.EyeAt(column, 40, z), waterZ).isNew; };
    EXPECT_TRUE(look(40, -100));
    EXPECT_FALSE(look(40, -100));
    EXPECT_FALSE(look(40, -20)) << "lower";
    EXPECT_FALSE(look(40, -149)) << "a little higher";
    EXPECT_TRUE(look(40, -151));
    EXPECT_TRUE(look(41, -151));
    EXPECT_TRUE(look(41, -151, 90));
}

TEST(MapVis, WaterIsSeenWhereTheGroundIsLow)
{
    const Ground ground([](float x, float) { return x < 96 ? -200.0f : 0.0f; });
    const MapVisUpdated dry = MapVisUpdate(ground.EyeAt(30, 40, -300), 50);
    EXPECT_FALSE(dry.showsWater);
    const MapVisUpdated wet = MapVisUpdate(ground.EyeAt(30, 40, -300), -10);
    EXPECT_TRUE(wet.showsWater);
    EXPECT_EQ(MapVisViews(0, 31, 40), 1u);
    EXPECT_EQ(MapVisViews(0, 60, 40), 3u);
}

// Behind a ridge one sees what is high enough, and the file may say that all things there are.
TEST(MapVis, KnowsFromTheFileHowHighThingsAre)
{
    const Ground ground([](float x, float) { return x >= 90 && x <= 96 ? -600.0f : 0.0f; });
    const auto sees = [&](float height)
    {
        constexpr uint32_t blocks = BLOCKS * BLOCKS;
        MapBytes bytes = MapJoin(MapStoredVisibility{.bias = height, .size = blocks * sizeof(int32_t)});
        ByteWriter(bytes).WriteList(std::vector<int32_t>(blocks, -1));
        Map& map = *MapGetCurrent();
        map.visibility = MapVisDataImport(map.params, bytes);
        EXPECT_TRUE(map.visibility);
        MapVisReset();     // as the first frame of a map does
        MapVisUpdate(ground.EyeAt(30, 40, -100), 1e6f);
        return MapVisViews(0, 60, 40) & 1;
    };
    EXPECT_FALSE(sees(0));
    EXPECT_TRUE(sees(2000));
}

TEST(MapVisData, IsDecodedOrRefused)
{
    const MapParams params = MapParamsCreate({2 * MAP_BLOCK, MAP_BLOCK});
    const auto chunk = [](std::initializer_list<uint8_t> runs, int32_t offset = 8)
    {
        MapBytes data = MapJoin(offset, int32_t{-1}, MapStoredColumns{.base = -100.0f, .scale = -10.0f});
        data.insert(data.end(), runs);
        MapBytes bytes = MapJoin(MapStoredVisibility{.size = static_cast<uint32_t>(data.size())});
        bytes.insert(bytes.end(), data.begin(), data.end());
        return bytes;
    };
    EXPECT_TRUE(MapVisDataImport(params, chunk({7, 7, 253, 1})));
    EXPECT_TRUE(MapVisDataImport(params, chunk({}, -1)));
    EXPECT_FALSE(MapVisDataImport(params, chunk({7, 7, 253})));
    EXPECT_FALSE(MapVisDataImport(params, chunk({7, 7, 255, 1})));
    EXPECT_FALSE(MapVisDataImport(params, chunk({7, 7, 253, 1}, 5000)));
    EXPECT_FALSE(MapVisDataImport(params, chunk({7, 7, 253, 1}, -2)));
}
