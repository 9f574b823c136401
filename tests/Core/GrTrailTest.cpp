#include "TestGeometry.h"
#include "TestModel.h"

#include "Graphics/Core/GrLightning.h"
#include "Graphics/Core/GrStreak.h"

#include <random>

namespace
{
constexpr uint32_t ALL = ~0u;

Owned<HGrLightning> MakeLightning(float interval, uint32_t targets)
{
    GrLightningDesc desc;
    desc.lifetime = {10, 10};
    desc.segments = 4;
    desc.roughness = 0.2f;
    Owned<HGrLightning> lightning(GrLightningCreate(desc));
    GrLightningSource source;
    source.interval = interval;
    GrLightningAddSource(lightning.get(), source);
    for (uint32_t i = 0; i < targets; ++i)
    {
        GrLightningEnd target;
        target.position = {10, static_cast<float>(i), 0};
        EXPECT_EQ(GrLightningAddTarget(lightning.get(), target), static_cast<int32_t>(i));
    }
    return lightning;
}

// The ends of each bolt, which is 10 vertices long.
std::vector<Vec3> EndsOf(const DrawnEffect& drawn)
{
    std::vector<Vec3> ends;
    for (size_t i = 9; i < drawn.vertices.size(); i += 10)
        ends.push_back(drawn.vertices[i].position);
    return ends;
}
}

TEST(GrLightning, StrikesAsOftenAsItShouldAtAnyOfItsTargets)
{
    const TestDevice device;
    const auto lightning = MakeLightning(0.1f, 32);
    // Model files may hold more.
    EXPECT_EQ(GrLightningAddTarget(lightning.get(), {}), -1);
    GrLightningSetTarget(lightning.get(), 32, {});
    EXPECT_FALSE(GrLightningUpdate(lightning.get(), 0.35f, 0, ALL)) << "no source takes part";
    for (int i = 0; i < 40; ++i)
        GrLightningUpdate(lightning.get(), 1, 1, ALL);
    const DrawnEffect drawn = DrawEffect(lightning.get());
    ASSERT_TRUE(drawn.IsSound());
    EXPECT_EQ(drawn.indices.size() / 24, drawn.vertices.size() / 10);
    const std::vector<Vec3> ends = EndsOf(drawn);
    EXPECT_NEAR(static_cast<double>(ends.size()), 100, 11) << "those of the last ten seconds";
    std::vector<bool> struck(32);
    for (const Vec3& end : ends)
        struck[static_cast<size_t>(end.y)] = true;
    EXPECT_TRUE(struck[31] || struck[30] || struck[29]);
    EXPECT_GT(std::count(struck.begin(), struck.end(), true), 20);
}

TEST(GrLightning, IntervalsMayBeHugeAndChange)
{
    const TestDevice device;
    const auto lightning = MakeLightning(1e38f, 1);
    GrLightningUpdate(lightning.get(), 1, 1, ALL);
    EXPECT_EQ(DrawEffect(lightning.get()).vertices.size(), 0u);

    GrLightningSource source;
    source.interval = 1;
    GrLightningSetSource(lightning.get(), 0, source);
    GrLightningUpdate(lightning.get(), 0.5f, 1, ALL);
    EXPECT_EQ(EndsOf(DrawEffect(lightning.get())).size(), 1u) << "not one for each second that passed before";
}

TEST(GrLightning, BoltsMoveWithTheirEnds)
{
    const TestDevice device;
    const auto lightning = MakeLightning(0.1f, 2);
    GrLightningUpdate(lightning.get(), 0.5f, 1, 2);     // only the second target
    const auto before = EndsOf(DrawEffect(lightning.get()));
    ASSERT_GE(before.size(), 4u);
    GrLightningEnd target;
    target.position = {11, 1, 5};
    GrLightningSetTarget(lightning.get(), 1, target);
    for (const Vec3& end : EndsOf(DrawEffect(lightning.get())))
        EXPECT_EQ(end, target.position);
}

TEST(GrLightning, TakesWhatFilesMayHold)
{
    const TestDevice device;
    GrLightningDesc desc;
    desc.segments = 0;
    EXPECT_FALSE(GrLightningCreate(desc));
    desc.segments = 0x10000;
    EXPECT_FALSE(GrLightningCreate(desc));

    // Colours by age, for bolts that are gone before they come.
    const Owned<HGrLightning> fleeting(GrLightningCreate({.lifetime = {-2, -1}}));
    const GrColorKey keys[] = {{0, 0xFFFFFFFF}, {1, 0}};
    GrLightningSetColors(fleeting.get(), keys);
    EXPECT_FALSE(GrLightningUpdate(fleeting.get(), 1, ALL, ALL));

    // An interval of 0, and a bolt without length.
    const auto lightning = MakeLightning(0, 1);
    GrLightningSource source;
    source.interval = -1;
    source.position = {10, 0, 0};
    GrLightningSetSource(lightning.get(), 0, source);
    for (int i = 0; i < 100; ++i)
        GrLightningUpdate(lightning.get(), 1, 1, ALL);
    const DrawnEffect drawn = DrawEffect(lightning.get());
    EXPECT_LE(drawn.vertices.size(), GR_EFFECT_MOST_VERTICES);
    EXPECT_TRUE(drawn.IsSound());
}

TEST(GrStreak, SamplesItsWayAndFades)
{
    const TestDevice device;
    const Owned<HGrStreak> set(GrStreakCreate(0));
    ASSERT_EQ(GrStreakAdd(set.get(), {.duration = 1, .interval = 0.05f}), 0);
    const auto update = [&](float seconds, float x) {
        GrStreakUpdate(set.get(), 0, seconds, {{x, 0, 0}, {}, {x, 1, 0}, {}});
    };
    update(0, 0);
    EXPECT_EQ(DrawEffect(set.get()).vertices.size(), 2u);
    EXPECT_TRUE(DrawEffect(set.get()).indices.empty());

    // Two samples on the way, at 5/12 and 10/12 of it, then the head.
    update(0.12f, 12);
    const DrawnEffect drawn = DrawEffect(set.get());
    ASSERT_TRUE(drawn.IsSound());
    ASSERT_EQ(drawn.vertices.size(), 8u);
    ASSERT_EQ(drawn.indices.size(), 18u);
    EXPECT_GT(drawn.vertices[2].position.x, 2);
    EXPECT_GT(drawn.vertices[4].position.x, drawn.vertices[2].position.x + 2);
    EXPECT_EQ(drawn.vertices[6].position.x, 12);
    EXPECT_EQ(drawn.vertices[6].color, 0xFFFFFFFF);
    EXPECT_NEAR(drawn.vertices[6].uv.x, 1, 1e-5f);
    EXPECT_LT(drawn.vertices[2].color >> 24, 0xFFu);
    EXPECT_LT(drawn.vertices[2].uv.x, drawn.vertices[4].uv.x);

    // Standing still, it shrinks to nothing that can be seen.
    for (int i = 0; i < 40; ++i)
        update(0.05f, 12);
    for (const GrEffectVertex& vertex : DrawEffect(set.get()).vertices)
        EXPECT_EQ(vertex.position.x, 12);
}

TEST(GrStreak, StaysWithinItsRingWhateverComes)
{
    const TestDevice device;
    const Owned<HGrStreak> set(GrStreakCreate(0));
    EXPECT_EQ(GrStreakAdd(set.get(), {.interval = 0}), -1);
    EXPECT_EQ(GrStreakAdd(set.get(), {.duration = 1, .interval = 1e-6f}), -1);
    GrStreakAdd(set.get(), {.duration = 1, .interval = 0.03f});
    GrStreakAdd(set.get(), {.flags = GR_STREAK_BY_DISTANCE, .duration = 10, .interval = 0.7f});
    std::mt19937 random(2);
    std::uniform_real_distribution<float> any(0, 1);
    for (int i = 0; i < 5000; ++i)
    {
        const float seconds = any(random) * (i % 50 ? 0.1f : 30);
        const Vec3 place = {any(random) * 3, any(random) * 3, any(random) * (i % 70 ? 3 : 1000)};
        for (const uint32_t streak : {0, 1})
            GrStreakUpdate(set.get(), streak, seconds, {place, place, place + Vec3{0, 0, 1}, place});
        ASSERT_TRUE(DrawEffect(set.get()).IsSound()) << i;
        ASSERT_LE(DrawEffect(set.get()).vertices.size(), 2 * (34 + 3 + 15 + 3)) << i;
    }
    GrStreakUpdateBound(set.get());
    EXPECT_FALSE(DynamicOf(set.get()).Bound().IsEmpty());

    // Nothing new while the edge stands still.
    const Vec3 still = {1, 1, 1};
    GrStreakUpdate(set.get(), 1, 1, {still, {}, still, {}});
    const size_t before = DrawEffect(set.get()).vertices.size();
    GrStreakUpdate(set.get(), 1, 100, {still, {}, still, {}});
    EXPECT_EQ(DrawEffect(set.get()).vertices.size(), before);
}

// With as many samples as it asks for, most of them would be made only to be dropped.
TEST(GrStreak, FindsLittleRoomAndIsAsLongAllTheSame)
{
    const TestDevice device;
    std::vector<Owned<HGrStreak>> sets;
    for (int i = 0; i < 6; ++i)
        GrStreakAdd(sets.emplace_back(GrStreakCreate(0)).get(), {.duration = 1, .interval = 1 / 30'000.0f});
    constexpr float SPEED = 10, STEP = 0.1f, LAST = 3;
    for (float time = 0; time < LAST; time += STEP)
        GrStreakUpdate(sets.back().get(), 0, STEP, {{SPEED * time, 0, 0}, {}, {SPEED * time, 1, 0}, {}});
    const DrawnEffect drawn = DrawEffect(sets.back().get());
    ASSERT_TRUE(drawn.IsSound());
    EXPECT_LT(drawn.vertices.size(), 20u);
    EXPECT_GT(drawn.vertices.back().position.x - drawn.vertices.front().position.x, SPEED / 2);
}
