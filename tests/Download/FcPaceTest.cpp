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

// Such a server could keep the client from all others.
TEST(FcPatience, EndsWhenNextToNothingComes)
{
    const auto lasts = [](uint32_t size, bool endsFile)
    {
        FcPatience patience;
        TimeMs now = 0xFFFFF000;
        patience.Renew(now);
        for (int second = 0; second < 100; ++second, now += 1000)
        {
            if (patience.IsOver(now))
                return false;
            if (size)
                patience.AddData(size, endsFile, now);
        }
        return true;
    };
    EXPECT_FALSE(lasts(0, false));
    EXPECT_FALSE(lasts(10, false)) << "a file that never ends";
    EXPECT_TRUE(lasts(10, true)) << "many small files";
    EXPECT_TRUE(lasts(100, false)) << "a slow line";
}

// One that sends just enough not to be silent could keep it from them as well.
TEST(FcAllowance, EndsUnlessGenuineFilesCome)
{
    const struct
    {
        const char* what;
        uint32_t filesInSecond, size;
        uint32_t failures;
        int seconds;     // that it lasts; 1000 for good
    } cases[] = {
        {"nothing of use", 0, 0, 0, 120},          {"one that has failed gets twice as much", 0, 0, 1, 240},
        {"however often it has", 0, 0, 100, 1000}, {"a small file now and then", 1, 1000, 0, 136},
        {"many small ones", 10, 1000, 0, 1000},    {"large ones", 1, 80000, 0, 1000},
    };
    for (const auto& c : cases)
    {
        FcAllowance allowance;
        allowance.Renew(c.failures);
        int second = 0;
        for (; second < 1000 && !allowance.IsOver(); ++second)
        {
            for (uint32_t file = 0; file < c.filesInSecond; ++file)
                allowance.AddGenuineFile(c.size);
            allowance.Spend(1000);
        }
        EXPECT_EQ(second, c.seconds) << c.what;
    }
}

TEST(FcAllowance, IsLowOnceLittleHasComeForSomeSeconds)
{
    FcAllowance allowance;
    allowance.Renew(1);
    EXPECT_FALSE(allowance.IsLow());
    allowance.Spend(5000);
    EXPECT_TRUE(allowance.IsLow());
    allowance.AddGenuineFile(1);
    EXPECT_FALSE(allowance.IsLow());
}

TEST(FcAllowance, TellsOfALateFileWhateverCameAfterIt)
{
    FcAllowance allowance;
    allowance.Renew(0);
    allowance.Spend(10000);
    allowance.AddGenuineFile(1000000);
    EXPECT_FALSE(allowance.TakeLateness()) << "a large one takes its time";
    allowance.Spend(10000);
    allowance.AddGenuineFile(1000);
    allowance.AddGenuineFile(1000000);
    EXPECT_FALSE(allowance.IsLow());
    EXPECT_TRUE(allowance.TakeLateness());
    EXPECT_FALSE(allowance.TakeLateness());
}

TEST(FcAllowance, EnoughSoundFilesMakeUpForAFailure)
{
    FcAllowance allowance;
    const auto count = [&](uint32_t size)
    {
        uint32_t files = 1;
        while (!allowance.AddGenuineFile(size))
            ++files;
        return files;
    };
    EXPECT_EQ(count(0), 50u);
    EXPECT_EQ(count(0), 50u) << "for the next one";
    EXPECT_EQ(count(320000), 1u);
    allowance.AddGenuineFile(300000);
    allowance.Renew(0);
    EXPECT_EQ(count(0), 50u) << "another server has sent those";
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
