#include "Download/Client/FcPace.h"

#include <gtest/gtest.h>

#include <vector>

namespace
{
// One round after the other, each as long as it says; answers the window's size as the server knows it afterwards.
uint32_t SizeAfter(FcPace& pace, FcWindow window, uint32_t known, const std::vector<uint32_t>& rounds)
{
    TimeMs now = 0xFFFFF000;     // the clock wraps on the way
    for (const uint32_t elapsed : rounds)
    {
        pace.OpenRound(now);
        now += elapsed;
        EXPECT_TRUE(pace.TakeSequence(pace.Sequence(), window, now));
        if (const uint32_t size = pace.TakeNewSize(window))
            known = size;
    }
    return known;
}
}

TEST(FcPace, WindowFollowsFourRoundsInARow)
{
    const struct
    {
        const char* what;
        FcWindow window;
        std::vector<uint32_t> rounds;
        uint32_t size;
    } cases[] = {
        {"three quick ones", FcWindow::WIDE, {1, 1, 10000}, 16384},
        {"four quick ones", FcWindow::WIDE, {1, 1, 1, 10000}, 32768},
        {"the largest stays", FcWindow::WIDE, {1, 1, 1, 1, 1, 1, 1, 1}, 32768},
        {"four slow ones", FcWindow::WIDE, {20000, 20000, 30000, 20000}, 8192},
        {"one between breaks the row", FcWindow::WIDE, {1, 1, 1, 15000, 1, 1, 1}, 16384},
        {"the other kind breaks it, and doesn't count", FcWindow::WIDE, {1, 1, 1, 20000, 20000, 20000, 20000}, 16384},
        {"and then it takes four", FcWindow::WIDE, {1, 20000, 20000, 20000, 20000, 20000}, 8192},
        {"the narrow one is smaller and stricter", FcWindow::NARROW, {500, 500, 500, 500}, 1024},
        {"the smallest stays", FcWindow::NARROW, {1000, 1000, 1000, 1000}, 512},
    };
    for (const auto& c : cases)
    {
        FcPace pace;
        EXPECT_EQ(SizeAfter(pace, c.window, c.window == FcWindow::WIDE ? 16384 : 512, c.rounds), c.size) << c.what;
    }
}

TEST(FcPace, OnlyTheNextSequenceClosesARound)
{
    FcPace pace;
    EXPECT_FALSE(pace.TakeSequence(FC_FIRST_SEQUENCE + 2, FcWindow::WIDE, 0));
    EXPECT_FALSE(pace.TakeSequence(FC_FIRST_SEQUENCE - 1, FcWindow::WIDE, 0));
    for (uint32_t round = 1; round <= 300; ++round)
    {
        pace.OpenRound(0);
        pace.OpenRound(0);     // it is open already
        EXPECT_EQ(pace.Sequence(), static_cast<uint8_t>(FC_FIRST_SEQUENCE + round));
        EXPECT_TRUE(pace.TakeSequence(pace.Sequence() - 1, FcWindow::WIDE, 0));
        EXPECT_TRUE(pace.TakeSequence(pace.Sequence(), FcWindow::WIDE, 0));
    }
}

TEST(FcPace, TellsTheServerEachSizeOnce)
{
    FcPace pace;
    EXPECT_EQ(pace.TakeNewSize(FcWindow::WIDE), 0u);     // servers begin with it
    EXPECT_EQ(pace.TakeNewSize(FcWindow::NARROW), 512u);
    EXPECT_EQ(pace.TakeNewSize(FcWindow::NARROW), 0u);
    EXPECT_EQ(pace.TakeNewSize(FcWindow::WIDE), 16384u);

    pace.AddData(511);
    EXPECT_FALSE(pace.IsFull(FcWindow::NARROW));
    pace.AddData(1);
    EXPECT_TRUE(pace.IsFull(FcWindow::NARROW));
    EXPECT_FALSE(pace.IsFull(FcWindow::WIDE));
    EXPECT_EQ(pace.TakeUnacknowledged(), 512u);
    EXPECT_FALSE(pace.IsFull(FcWindow::NARROW));
}
