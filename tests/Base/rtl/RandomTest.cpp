#include "Base/rtl/Random.h"

#include "Base/rtl/Prop.h"

#include <gtest/gtest.h>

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
