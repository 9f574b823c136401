#include "Base/rtl/Time.h"

#include "Base/rtl/Prop.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>

TEST(Time, CountsFromTheClientsEpoch)
{
    constexpr int64_t EPOCH_UNIX = 978307200;     // 2001-01-01 00:00 UTC
    // Not std::time, whose clock lags by some milliseconds.
    const auto now = [] { return std::chrono::system_clock::to_time_t(std::chrono::system_clock::now()) - EPOCH_UNIX; };
    const int64_t before = now();
    const int64_t seconds = TimeGetSeconds();
    const int64_t after = now();
    EXPECT_TRUE(seconds >= before && seconds <= after) << seconds;
    EXPECT_EQ(TimeSecondsToFileTime(0), TIME_EPOCH_FILE_TIME);
}

TEST(Time, ContextsReadTheirOwnClocks)
{
    PropContext* context = PropContextCreate(0);
    PropSetContext(context);
    TimeUseContextClocks(true);
    TimeSetVirtual(0xFFFFFFF0, TimeSecondsToFileTime(86400));
    EXPECT_EQ(TimeGetSeconds(), 86400u);
    EXPECT_EQ(TimeGetMinutes(), 1440u);
    TimeAdvance(60000);
    EXPECT_EQ(TimeGetMs(), 0xFFFFFFF0 + 60000);
    EXPECT_EQ(TimeGetMinutes(), 1441u);
    {
        CheckRecorder checks;
        TimeSetVirtual(1, 1);     // set once only
        EXPECT_EQ(checks.Take(), 1u);
    }
    PropSetContext(nullptr);
    EXPECT_GT(TimeGetFileTime(), TimeSecondsToFileTime(700'000'000));     // no clock of its own: the real one
    TimeUseContextClocks(false);
    PropContextDestroy(context);
}

TEST(Time, NamesSpansByTheLargestUnit)
{
    const struct
    {
        uint32_t seconds;
        TimeUnit unit;
        uint32_t count;
    } cases[] = {
        {0, TimeUnit::SECONDS, 0},      {59, TimeUnit::SECONDS, 59},      {60, TimeUnit::MINUTES, 1},
        {3599, TimeUnit::MINUTES, 59},  {3600, TimeUnit::HOURS, 1},       {86399, TimeUnit::HOURS, 23},
        {86400, TimeUnit::DAYS, 1},     {604800, TimeUnit::WEEKS, 1},     {2629743, TimeUnit::WEEKS, 4},
        {2629744, TimeUnit::MONTHS, 1}, {31556925, TimeUnit::MONTHS, 11}, {31556926, TimeUnit::YEARS, 1},
    };
    for (const auto& c : cases)
    {
        const TimeSpan span = TimeSpanToUnit(c.seconds);
        EXPECT_EQ(span.unit, c.unit) << c.seconds;
        EXPECT_EQ(span.count, c.count) << c.seconds;
    }
}

TEST(FrameClock, EvensOutFramesWithoutLosingTime)
{
    FrameClock clock;
    float sum = 0, smoothSum = 0, last = 0;
    for (int i = 0; i < 2000; ++i)
    {
        const float seconds = i % 2 ? 0.010f : 0.022f;
        sum += seconds;
        last = clock.Smooth(seconds);
        smoothSum += last;
    }
    EXPECT_NEAR(last, 0.016f, 0.002f);
    EXPECT_NEAR(smoothSum, sum, 0.1f);
    EXPECT_NEAR(clock.Smooth(0.5f), 0.5f, 0.1f);
}

TEST(FrameClock, StaysWithTheTimeWhenFramesBecomeQuick)
{
    FrameClock clock;
    for (int i = 0; i < 100; ++i)
        clock.Smooth(0.1f);
    float ahead = 0;
    for (int i = 0; i < 200; ++i)
    {
        const float smooth = clock.Smooth(0.007f);
        EXPECT_GT(smooth, 0) << i;
        ahead += smooth - 0.007f;
        EXPECT_LT(std::abs(ahead), 0.015f) << i;
    }
}
