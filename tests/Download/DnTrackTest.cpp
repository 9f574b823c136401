#include "Download/Dn/DnTrack.h"

#include "Download/Dn/DnInt.h"

#include <gtest/gtest.h>

#include <cmath>

// Files of very different sizes arrive, however quickly: the bar never falls, never jumps, keeps near the truth and ends full.
TEST(DnProgressEstimator, MovesEvenly)
{
    constexpr uint32_t FILES = 200, CHUNK = 2000;
    const auto sizeOf = [](uint32_t file) { return 4000 + file * 7919 % 40000; };
    uint32_t all = 0;
    for (uint32_t file = 0; file < FILES; ++file)
        all += sizeOf(file);

    // Something was there before.
    FcProgress now = {.itemsDone = 7, .itemsDestroyed = 7, .itemsCreated = 7, .bytes = 5000, .isGrowing = false};
    DnProgressEstimator estimator(now);
    now.itemsCreated += FILES;
    uint32_t fraction = 0;
    for (uint32_t file = 0; file < FILES; ++file)
    {
        now.fileBytes = sizeOf(file);
        for (now.fileBytesDone = 0; now.fileBytesDone < now.fileBytes;)
        {
            const uint32_t part = std::min(CHUNK, now.fileBytes - now.fileBytesDone);
            now.fileBytesDone += part;
            now.bytes += part;
            const uint32_t next = estimator.Estimate(now);
            ASSERT_GE(next, fraction);
            ASSERT_LE(next - fraction, DN_WHOLE / 50);
            fraction = next;
        }
        const double truth = (now.bytes - 5000.0) / all;
        ASSERT_NEAR(static_cast<double>(fraction) / DN_WHOLE, truth, 0.2) << "file " << file;
        if (file > FILES / 4)
        {
            const double left = static_cast<double>(estimator.EstimateBytesLeft(now)) / all;
            ASSERT_NEAR(left, 1 - truth, 0.1) << "file " << file;
        }
        now.fileBytes = now.fileBytesDone = 0;
        ++now.itemsDone;
        ++now.itemsDestroyed;
    }
    EXPECT_LT(fraction, DN_WHOLE);     // before it is told that all is there
    EXPECT_EQ(estimator.Estimate(now), DN_WHOLE);
}

TEST(DnProgressEstimator, IsWholeWhenNothingWasAsked)
{
    DnProgressEstimator estimator;
    EXPECT_EQ(estimator.Estimate({.isGrowing = false}), DN_WHOLE);
}

// Files that were there already say nothing about those that have to travel.
TEST(DnProgressEstimator, DoesntRunAheadOfManyFilesAtOnce)
{
    DnProgressEstimator estimator;
    const FcProgress now = {.itemsDone = 90, .itemsDoneBefore = 90, .itemsDestroyed = 90, .itemsCreated = 100};
    EXPECT_LT(estimator.Estimate(now), DN_WHOLE / 8);
}

// Some may have come before, and turn out damaged now.
TEST(DnProgressEstimator, DoesntRunAheadWhenAFileHasToComeAgain)
{
    FcProgress now = {.itemsDone = 1, .itemsCreated = 100};
    DnProgressEstimator estimator(now);
    const int64_t left = estimator.EstimateBytesLeft(now);
    now.itemsDone = 0;
    EXPECT_GT(estimator.EstimateBytesLeft(now), left);
}

TEST(DnRateMeter, FollowsTheLineAndItsStalls)
{
    DnRateMeter meter;
    EXPECT_EQ(meter.Measure(0, 0), 0u);
    EXPECT_EQ(meter.Measure(1000, 100), 0u);     // one arrival has no interval
    TimeMs time = 100;
    uint32_t bytes = 1000;
    for (int i = 0; i < 20; ++i)
        meter.Measure(bytes += 1000, time += 100);
    EXPECT_EQ(meter.Measure(bytes, time), 10000u);
    EXPECT_EQ(meter.Measure(bytes, time + 200), 10000u);     // twice the usual interval is no stall yet
    const uint32_t stalled = meter.Measure(bytes, time + 1000);
    EXPECT_LT(stalled, 5000u);
    EXPECT_LT(meter.Measure(bytes, time + 10000), stalled / 4);
    for (int i = 0; i < 20; ++i)
        meter.Measure(bytes += 100, time += 100);
    EXPECT_EQ(meter.Measure(bytes, time), 1000u);     // what was long ago no longer counts
}

// No server: whoever asks is answered at once, and windows show a full bar.
TEST(DnApi, NeedsNoServer)
{
    static int s_calls;
    s_calls = 0;
    const auto done = [] { ++s_calls; };
    DnInitialize(false);
    DnSetMode(DnMode::PREGAME);
    DnRequestFiles(std::array{FileId{5000}}, DN_TRACKED | DN_HIGH);
    DnAddCallback(done, DnWait::ARRIVED);
    DnAddCallback(done, DnWait::EVERYTHING);
    EXPECT_EQ(s_calls, 2);
    EXPECT_FALSE(DnIsBusy());
    DnTrackBegin(true, true);
    EXPECT_EQ(DnGetProgressInfo().percent, 0u);
    DnRequestFiles({}, DN_RELEASE_HOLD);
    EXPECT_EQ(DnGetProgressInfo(), DnProgress());
    DnTrackEnd();
    DnSetSuspended(true);
    DnSetSuspended(false);
    DnReleaseRequests();
    EXPECT_FALSE(DnUpdate());
}
