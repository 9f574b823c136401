// The client's notion of time: the real clocks, or a context's own clock, which a replay sets to what it recorded.
//
// File times count 100 ns since 1601. The client's epoch is 1 January 2001, 00:00 UTC.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint64_t TIME_FILE_TIME_PER_MS = 10'000;
constexpr uint64_t TIME_FILE_TIME_PER_SECOND = 10'000'000;
constexpr uint64_t TIME_EPOCH_FILE_TIME = 126'227'808'000'000'000;     // of the client's epoch

TimeMs TimeGetMs();
TimeMs TimeGetRealMs();     // never a replay's
uint64_t TimeGetFileTime();
uint32_t TimeGetSeconds();     // since the client's epoch
uint32_t TimeGetMinutes();
uint64_t TimeSecondsToFileTime(uint32_t seconds);     // of seconds since the client's epoch

// Context clocks, for the event system. While they are on, each context reads its own, which is set once and then
// only advanced.
void TimeUseContextClocks(bool on);
void TimeSetVirtual(TimeMs ms, uint64_t fileTime);
void TimeAdvance(uint32_t ms);

enum class TimeUnit : uint32_t
{
    SECONDS,
    MINUTES,
    HOURS,
    DAYS,
    WEEKS,
    MONTHS,
    YEARS
};

struct TimeSpan
{
    TimeUnit unit;
    uint32_t count;
};

// A span in the largest unit that it fills.
TimeSpan TimeSpanToUnit(uint32_t seconds);

// Evens out how long frames take. Long ones, as while a map loads, stand for themselves; of the others the average goes
// on, and what it leaves out is made up for little by little, so that the sum stays true.
class FrameClock
{
public:
    float Smooth(float seconds);

private:
    float m_average = 0.03f;
    float m_carry = 0;
};
