#include "Base/rtl/Random.h"

#include "Base/rtl/Prop.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

TEST(Random, MinimalStandardKeepsItsSequence)
{
    const struct
    {
        uint32_t state, next;
    } cases[] = {{1, 48271}, {0x7FFFFFFE, 2147435377}, {44488, 0x80000000u - 3399}};
    for (const auto& c : cases)
    {
        RandomMinStd random;
        RandomMinStdSeed(random, c.state);
        EXPECT_EQ(RandomMinStdNext(random), c.next);
    }

    RandomMinStd random;
    RandomMinStdSeed(random, 0);
    EXPECT_EQ(RandomMinStdRange(random, 5, 5), 5u);
    EXPECT_NE(RandomMinStdRange(random, 0, UINT32_MAX), 0u);
    for (int i = 0; i < 100000; ++i)
        ASSERT_LT(RandomMinStdNext(random) - 1, 0x7FFFFFFFu) << "draw " << i;
}

TEST(Random, GeneratorFollowsItsSeeds)
{
    RandomGen random;
    RandomGenInit(random, 1, 2);
    EXPECT_EQ(RandomGenNext(random), 18000u + ((2u * 36969u) << 16));
    const uint32_t second = RandomGenNext(random);
    RandomGenReset(random);
    RandomGenNext(random);
    EXPECT_EQ(RandomGenNext(random), second);

    // The largest word must still give less than 1.
    for (int i = 0; i < 100000; ++i)
    {
        const float value = RandomGenFloat(random);
        ASSERT_TRUE(value >= 0 && value < 1) << value;
    }
}

TEST(Random, EachContextDrawsItsOwnNumbers)
{
    RandomSeed(3, 4);
    const uint32_t first = RandomNext();
    PropContext* context = PropContextCreate(0);
    PropSetContext(context);
    RandomSeed(3, 4);
    EXPECT_EQ(RandomNext(), first);
    RandomNext();
    PropSetContext(nullptr);
    const uint32_t second = RandomNext();
    RandomSeed(3, 4);
    RandomNext();
    EXPECT_EQ(RandomNext(), second);
    PropContextDestroy(context);

    EXPECT_EQ(RandomRange(7, 7), 7u);
    for (int i = 0; i < 1000; ++i)
        ASSERT_LT(RandomRange(10, 13) - 10, 3u);
}

TEST(Random, EffectsDrawTheSameInEveryThread)
{
    std::thread(
        []
        {
            for (const uint32_t expected : {41u, 18467u, 6334u, 26500u})
                EXPECT_EQ(RandomEffectNext(), expected);
        })
        .join();
}

TEST(Random, VectorsKeepTheirLengthsAndSides)
{
    const Vec3 normal = {0, 2, 1};
    const struct
    {
        RandomVecRange range;
        float least, most;
    } cases[] = {{{0, 5}, 0, 5}, {{0, -5}, 0, 5}, {{3, 2}, 2.98f, 5}, {{4, 0}, 3.98f, 4}, {{-4, 0}, 3.98f, 4}};
    for (const auto& c : cases)
    {
        Vec3 sum;
        float shortest = c.most, longest = 0;
        constexpr int DRAWS = 4000;
        for (int i = 0; i < DRAWS; ++i)
        {
            const Vec3 v = RandomVecRangePick(c.range);
            const float length = std::sqrt(Vec3LengthSquared(v));
            ASSERT_LE(length, c.most * 1.00001f);
            ASSERT_GE(length, c.least);
            shortest = std::min(shortest, length);
            longest = std::max(longest, length);
            sum += v;
            ASSERT_GE(Vec3Dot(RandomVecRangePickFacing(c.range, normal), normal), 0);
        }
        // Everywhere in the range, and to all sides alike.
        EXPECT_LT(shortest, c.least + 0.2f * (c.most - c.least) + 0.02f);
        EXPECT_GT(longest, c.most - 0.05f * (c.most - c.least) - 0.02f);
        EXPECT_LT(std::sqrt(Vec3LengthSquared(sum)), 0.05f * DRAWS * c.most);
    }
}

TEST(Random, AVectorWithoutLengthDrawsNothing)
{
    std::thread(
        []
        {
            // Of the last ones no point lies within the radius, since its square is 0 or none.
            for (const float spread : {0.0f, 1e-30f, INFINITY, NAN})
            {
                EXPECT_EQ(RandomVecRangePick({0, spread}), Vec3());
                EXPECT_EQ(RandomVecRangePickFacing({0, spread}, {0, 0, 1}), Vec3());
            }
            EXPECT_EQ(RandomEffectNext(), 41u);
        })
        .join();
}
