#include "../../tools/Support/EnvWriter.h"
#include "Core/TestDevice.h"
#include "Engine/Env/EnvInt.h"
#include "Engine/Map/MapFormat.h"
#include "Engine/Map/MapWater.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace
{
using Bytes = std::vector<uint8_t>;
constexpr Rect WORLD = {-3072, -3072, 3072, 3072};

// Two rows of fog, and one of all else.
struct Chunk
{
    std::vector<EnvStoredPlaced> placed;
    std::vector<EnvStoredTag> tags;
    std::vector<EnvWriter::Polygon> polygons;
    EnvStoredWater water;

    Bytes Make() const
    {
        EnvWriter air;
        air.Add(EnvStoredClouds{.opacity = 128, .height = 1600});
        air.Add(EnvStoredFog{.start = 1000, .end = 2000});
        air.Add(EnvStoredFog{.start = 3000, .end = 4000});
        air.Add(EnvStoredLight{.sun = {10, 20, 30}, .sunIntensity = 128});
        air.Add(EnvStoredSky{.scrollSpeeds = {0, 0x8000}});
        air.Add(water);
        air.Add(EnvStoredWind{.elevation = 65});
        air.fallback.sunAngle = 64;
        air.placed = placed;
        air.tags = tags;
        air.polygons = polygons;
        Bytes bytes;
        ByteWriter out(bytes);
        air.Write(out);
        return bytes;
    }
};

EnvStoredPlaced Place(int32_t x, uint32_t inner, uint32_t outer, uint16_t fog = 1)
{
    EnvStoredPlaced placed = {.x = x, .innerRadius = inner, .outerRadius = outer};
    placed.rows.rows[2] = fog;
    return placed;
}

std::unique_ptr<EnvSet> Import(const Chunk& chunk)
{
    return EnvDataImport(chunk.Make(), {});
}

// What the fog's start is at a point: 1000 by default.
float FogAt(const Chunk& chunk, const Vec2& point)
{
    const TestDevice device;
    const OwnedEnv set = EnvImport(WORLD, chunk.Make(), {}, nullptr, nullptr);
    EnvApply(*set);
    const OwnedWater water = MapWaterCreate();
    EnvUpdate(*set, *water, 0.1f, {point.x, point.y, 0}, {0, 1, 0});
    return set->current[ENV_FOG_START];
}
}

TEST(EnvData, ReadsTablesAndWhoNamesTheirRows)
{
    const auto set = Import({.placed = {Place(7, 2, 3)}, .tags = {{9, 0, 1}}});
    ASSERT_TRUE(set);
    EXPECT_EQ(set->fallback.groups, ENV_GROUP_ALL);
    EXPECT_EQ(set->fallback.values[ENV_CLOUD_OPACITY], 0.5f);
    EXPECT_EQ(set->fallback.values.Color(ENV_SUN), 0xFF1E140Au);
    EXPECT_EQ(set->fallback.values[ENV_SKY_SCROLL], -1);
    EXPECT_FLOAT_EQ(set->fallback.values[ENV_WIND_ELEVATION], (65.0f / 128 - 2) * std::numbers::pi_v<float>);
    EXPECT_FLOAT_EQ(set->fallback.values[ENV_SUN_ANGLE], std::numbers::pi_v<float> / 2);
    const Environment& placed = set->placed.at(0);
    EXPECT_EQ(placed.groups, ENV_GROUP_FOG);
    EXPECT_EQ(placed.values[ENV_FOG_START], 3000);
    EXPECT_EQ(placed.outerSquared, 9);
    EXPECT_TRUE(placed.isOff);
}

TEST(EnvData, RefusesWhatIsDamaged)
{
    Chunk sound = {.placed = {Place(0, 1, 2)}, .tags = {{9, 0}}, .polygons = {{0, {{0, 0}, {1, 0}, {0, 1}}}}};
    const Bytes bytes = sound.Make();
    ASSERT_TRUE(EnvDataImport(bytes, {}));
    for (size_t length = 0; length < bytes.size(); ++length)
        EXPECT_FALSE(EnvDataImport(std::span(bytes).first(length), {})) << length;

    const Chunk damaged[] = {
        {.placed = {Place(0, 1, 2, 2)}},          // a row that isn't there
        {.placed = {Place(2'000'000, 1, 2)}},     // out of the world
        {.tags = {{9, 0}}},                       // of an environment that isn't there
        {.polygons = {{0, {{0, 0}}}}},            // of an environment that isn't there
        {.placed = {Place(0, 1, 2)}, .polygons = {{0, {{0, 1e30f}}}}},
        {.water = {.kind = 4}},
    };
    for (const Chunk& chunk : damaged)
        EXPECT_FALSE(Import(chunk));
}

// Its sky has a byte more, for the haze.
TEST(EnvData, ReadsTheLongerForm)
{
    Bytes bytes = Chunk().Make();
    const EnvStoredSky sky = {.scrollSpeeds = {0, 0x8000}};
    const auto* raw = reinterpret_cast<const uint8_t*>(&sky);
    const auto place = std::search(bytes.begin(), bytes.end(), raw, raw + sizeof sky);
    ASSERT_NE(place, bytes.end());
    bytes.insert(place + sizeof sky, 64);
    EXPECT_FALSE(EnvDataImport(bytes, {}));
    bytes[6] = 1;     // the high half of the version
    const auto set = EnvDataImport(bytes, {});
    ASSERT_TRUE(set);
    EXPECT_EQ(set->fallback.values[ENV_SKY_HAZE], 0.25f);
}

// One point is no outline, and none has no middle.
TEST(EnvData, EmptyPolygonsStayCircles)
{
    const auto set = Import({.placed = {Place(50, 1, 2)}, .polygons = {{0, {}}}});
    ASSERT_TRUE(set);
    EXPECT_EQ(set->placed[0].place.x, 50);
    EXPECT_EQ(EnvWeightAt(set->placed[0], {50, 0}), 1);
}

TEST(EnvWeight, FadesToTheRim)
{
    Environment circle;
    circle.innerSquared = 100 * 100;
    circle.outerSquared = 200 * 200;
    EXPECT_EQ(EnvWeightAt(circle, {100, 0}), 1);
    EXPECT_FLOAT_EQ(EnvWeightAt(circle, {0, 150}).value(), 17500.0f / 30000);
    EXPECT_EQ(EnvWeightAt(circle, {200, 0}), 0);
    EXPECT_EQ(EnvWeightAt(circle, {200.1f, 0}), std::nullopt);
    circle.innerSquared = circle.outerSquared;
    EXPECT_EQ(EnvWeightAt(circle, {200, 0}), 1);

    Environment square;
    square.polygon = {{0, 0}, {100, 0}, {100, 100}, {0, 100}};
    EXPECT_EQ(EnvWeightAt(square, {50, 10}), 1);
    square.innerSquared = 20 * 20;
    EXPECT_EQ(EnvWeightAt(square, {50, 50}), 1);
    EXPECT_FLOAT_EQ(EnvWeightAt(square, {50, 10}).value(), 0.25f);
    EXPECT_EQ(EnvWeightAt(square, {50, -10}), std::nullopt);
}

TEST(Env, BlendsWhatLiesOverAPoint)
{
    const auto at = [](std::vector<EnvStoredPlaced> placed, float x) {
        return FogAt({.placed = std::move(placed)}, {x, 0});
    };
    EXPECT_EQ(at({}, 0), 1000);
    EXPECT_EQ(at({Place(0, 100, 100)}, 0), 3000);
    EXPECT_EQ(at({Place(0, 100, 100)}, 200), 1000);
    EXPECT_NEAR(at({Place(0, 0, 200)}, 100), 1000 + 0.75f * 2000, 0.1f);
    EXPECT_NEAR(at({Place(0, 0, 200), Place(0, 0, 200)}, 100), 3000, 0.1f);     // 1.5 in all
    EXPECT_NEAR(at({Place(0, 0, 200), Place(0, 100, 200, 0)}, 100), 1000 + 0.75f / 1.75f * 2000, 0.1f);
}

// All of them in each frame would take seconds.
TEST(Env, BlendsSoManyAtOnce)
{
    std::vector<EnvStoredPlaced> placed(64, Place(0, 100, 100));
    placed.resize(1000, Place(0, 100, 100, 0));
    EXPECT_EQ(FogAt({.placed = std::move(placed)}, {}), 3000);
}

// Maps may have any number of borders: only those around a point are limited there.
TEST(Env, PassesOverBordersThatAreTooLong)
{
    std::vector<Vec2> around;
    for (int i = 0; i < 63; ++i)
        around.insert(around.end(), {{-100, -100}, {100, -100}, {100, 100}, {-100, 100}});
    const auto fogWith = [&](size_t parts, float x)
    {
        Chunk chunk = {.placed = {Place(0, 0, 0), Place(500, 100, 100)}};
        chunk.polygons.assign(parts, {0, around});
        return FogAt(chunk, {x, 0});
    };
    EXPECT_EQ(fogWith(200, 0), 3000);
    EXPECT_EQ(fogWith(300, 0), 1000);
    EXPECT_EQ(fogWith(300, 500), 3000);
}

TEST(Env, WeightsOfTheSkySumUp)
{
    EnvWeights weights;
    weights.Add(4, 0.2f);
    weights.Add(ENV_DEFAULT, 0.3f);
    weights.Add(7, 0.25f);
    weights.Add(7, 0.25f);
    weights.KeepHeaviest(2);
    ASSERT_EQ(weights.Count(), 2u);
    EXPECT_EQ(weights[0].environment, 7);
    EXPECT_FLOAT_EQ(weights[0].weight, 0.625f);
    EXPECT_FLOAT_EQ(weights[1].weight, 0.375f);
}

TEST(Env, FadesByTags)
{
    const Chunk chunk = {.placed = {Place(0, 10, 20)}, .tags = {{5, 0, 1}, {6, ENV_TAG_DEFAULT}}};
    const OwnedEnv set = EnvImport(WORLD, chunk.Make(), {}, nullptr, nullptr);
    const auto start = [&] { return set->fallback.values[ENV_FOG_START]; };
    for (const uint32_t tag : {6u, 77u})
    {
        EnvFade(*set, 77, tag, 1);
        EXPECT_EQ(start(), 1000) << "there is nothing to fade to";
    }
    EnvFade(*set, 77, 5, 1);
    EXPECT_EQ(start(), 3000);
}

TEST(Env, FireworksGiveBackWhatTheyChanged)
{
    const OwnedEnv set = EnvCreate(WORLD);
    const EnvValues before = set->fallback.values;
    EnvFireworksStop(*set);
    EnvFireworksStart(*set, {}, false);
    EnvFireworksStart(*set, {}, false);
    EXPECT_EQ(set->fallback.values[ENV_SKY_HAZE_DISTANCE], 1);
    const float night = set->fallback.values[ENV_SUN_INTENSITY];
    EnvFireworksStop(*set);
    EnvFireworksStart(*set, {}, true);
    EXPECT_FLOAT_EQ(set->fallback.values[ENV_SUN_INTENSITY], night / 2) << "it counts twice there";
    EnvFireworksStop(*set);
    EXPECT_EQ(set->fallback.values.numbers, before.numbers);
}

// Whoever looks north is lit from the north, and from above.
TEST(Env, FillLightComesWithTheCamera)
{
    const Vec3 light = EnvFillLightDirection({0, 1, 0});
    EXPECT_NEAR(light.x, 0, 1e-6);
    EXPECT_NEAR(light.y, -0.5f, 1e-6);
    EXPECT_NEAR(light.z, std::sqrt(0.75f), 1e-6);
}
