#include "Download/Client/FcWait.h"

#include <gtest/gtest.h>

#include <iterator>

TEST(FcWait, IsLongWhereFilesComeSlowly)
{
    const struct
    {
        const char* what;
        uint32_t size;     // that comes in each second
        bool isGenuine;
        uint32_t seconds;
        bool isLong;
    } cases[] = {
        {"nothing comes, but not for long", 0, false, 4, false},
        {"nothing comes", 0, false, 5, true},
        {"a trickle", 100, false, 6, true},
        {"a small file in each second", 100, true, 6, true},
        {"one on a quick line", 100000, true, 1000, false},
        {"one on a slow line", 32000, true, 12, true},
        {"a large one that has yet to show what it is worth", 32000, false, 60, true},
    };
    for (const auto& c : cases)
    {
        FcWait wait;
        for (uint32_t second = 0; second < c.seconds; ++second)
        {
            wait.Pass(1000);
            wait.AddData(c.size);
            if (c.isGenuine)
                wait.OnGenuineFile();
        }
        EXPECT_EQ(wait.LevelIfToBlame() != 0, c.isLong) << c.what;
        EXPECT_EQ(wait.Ms(), 0u) << "another server may be no better: " << c.what;
    }
}

TEST(FcWait, CountsAllThatWasOfNoUse)
{
    FcWait wait(3000);
    wait.Pass(20000);
    wait.OnGenuineFile();
    wait.Pass(50000);
    wait.AddData(10000000);
    wait.AddUseless();
    EXPECT_EQ(wait.Ms(), 53000u);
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
