#include "Download/Client/FcWait.h"

#include <gtest/gtest.h>

TEST(FcWait, CountsWhatFilesDontNeed)
{
    const struct
    {
        const char* what;
        uint32_t size;     // that comes in each second
        bool isGenuine;
        uint32_t seconds;
        uint32_t waited;     // ms
    } cases[] = {
        {"nothing comes", 0, false, 10, 9000},
        {"a trickle", 100, false, 10, 8938},
        {"a small file in each second", 100, true, 10, 8091},
        {"one on a quick line", 100000, true, 1000, 0},
        {"one on a slow line", 32000, true, 10, 3600},
        {"one on a slow line that has yet to show what it is worth", 32000, false, 10, 0},
        {"a large one that has yet to show what it is worth", 100000, false, 60, 0},
        {"and takes for ever", 100000, false, 300, 99000},
    };
    for (const auto& c : cases)
    {
        FcWait wait;
        wait.Begin();
        for (uint32_t second = 0; second < c.seconds; ++second)
        {
            wait.Pass(1000);
            wait.AddData(c.size);
            if (c.isGenuine)
                wait.OnGenuineFile(0);
        }
        EXPECT_EQ(wait.Ms(), c.waited) << c.what;
    }
}

TEST(FcWait, CountsAllThatWasOfNoUse)
{
    FcWait wait(3000);
    wait.Begin();
    wait.Pass(50000);
    wait.AddData(10000000);
    EXPECT_EQ(wait.Ms(), 3000u);
    wait.Add(2000);
    EXPECT_EQ(wait.Ms(), 55000u);
}

// Else a far one would cost more with each file, or anyone could let icons come one per half minute.
TEST(FcWait, CountsInPlayWhatTheWayToTheServerDoesntNeed)
{
    constexpr uint32_t WAY_MS = 100;
    FcWait wait;
    wait.Begin();
    wait.Pass(4000);
    wait.AddData(15000);
    wait.OnGenuineFile(WAY_MS);
    EXPECT_EQ(wait.Ms(), 0u);
    wait.Pass(4000);
    wait.AddData(640);
    wait.OnGenuineFile(WAY_MS);
    EXPECT_EQ(wait.Ms(), 3690u);
}

// As when a map has come slowly, and in turn there was only something that nobody waits for.
TEST(FcWait, CountsWhatNoGenuineFileHasShownOnceItBeginsAnew)
{
    FcWait wait;
    wait.Begin();
    wait.Pass(10000);
    wait.AddData(192000);
    EXPECT_EQ(wait.Ms(), 0u);
    wait.Begin();
    EXPECT_EQ(wait.Ms(), 6000u);
}

TEST(FcWait, TakesTwiceAsLongForEachLevel)
{
    constexpr uint32_t FIRST_OF_LEVEL[] = {0, 5000, 15000, 35000, 75000};
    for (uint32_t level = 1; level < std::size(FIRST_OF_LEVEL); ++level)
    {
        EXPECT_EQ(FcWait(FIRST_OF_LEVEL[level]).Level(), level);
        EXPECT_EQ(FcWait(FIRST_OF_LEVEL[level] - 1).Level(), level - 1);
    }
}
