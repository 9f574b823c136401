#include "Base/rtl/Time.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Prop.h"
#include "Platform/Exe/ExeTime.h"

#include <algorithm>
#include <utility>

namespace
{
// A context's own clock. A file time of 0 means that it was never set.
struct TimeClock
{
    uint64_t fileTime;
    TimeMs ms;
};

void* Create()
{
    return new TimeClock{};
}

void Destroy(void* state)
{
    delete static_cast<TimeClock*>(state);
}

const PropModule s_module(PropSlot::CLOCK, Create, Destroy);

constinit bool s_usesContextClocks = false;

// The clock that the current context reads; null when that is the real one.
const TimeClock* ContextClock()
{
    return s_usesContextClocks ? PropGet<TimeClock>(PropSlot::CLOCK) : nullptr;
}

constexpr uint32_t SECONDS_PER_MINUTE = 60;
constexpr uint64_t EPOCH_SECONDS = TIME_EPOCH_FILE_TIME / TIME_FILE_TIME_PER_SECOND;

// Longest first. Months and years are the mean ones of the calendar.
constexpr struct
{
    TimeUnit unit;
    uint32_t seconds;
} UNITS[] = {
    {TimeUnit::YEARS, 31556926}, {TimeUnit::MONTHS, 2629744}, {TimeUnit::WEEKS, 604800},
    {TimeUnit::DAYS, 86400},     {TimeUnit::HOURS, 3600},     {TimeUnit::MINUTES, 60},
};
}

TimeMs TimeGetMs()
{
    const TimeClock* clock = ContextClock();
    if (!clock)
        return ExeTimeGetMs();
    ED_CHECK(clock->fileTime != 0);
    return clock->ms;
}

TimeMs TimeGetRealMs()
{
    return ExeTimeGetMs();
}

uint64_t TimeGetFileTime()
{
    const TimeClock* clock = ContextClock();
    if (!clock)
        return ExeTimeGetFileTime();
    ED_CHECK(clock->fileTime != 0);
    return clock->fileTime;
}

uint32_t TimeGetSeconds()
{
    return static_cast<uint32_t>((TimeGetFileTime() - TIME_EPOCH_FILE_TIME) / TIME_FILE_TIME_PER_SECOND);
}

uint32_t TimeGetMinutes()
{
    constexpr uint64_t PER_MINUTE = SECONDS_PER_MINUTE * TIME_FILE_TIME_PER_SECOND;
    return static_cast<uint32_t>(TimeGetFileTime() / PER_MINUTE - TIME_EPOCH_FILE_TIME / PER_MINUTE);
}

uint64_t TimeSecondsToFileTime(uint32_t seconds)
{
    return (seconds + EPOCH_SECONDS) * TIME_FILE_TIME_PER_SECOND;
}

void TimeUseContextClocks(bool on)
{
    s_usesContextClocks = on;
}

void TimeSetVirtual(TimeMs ms, uint64_t fileTime)
{
    TimeClock* clock = PropGet<TimeClock>(PropSlot::CLOCK);
    if (ED_CHECK(clock) && ED_CHECK(fileTime != 0) && ED_CHECK(clock->fileTime == 0))
        *clock = {fileTime, ms};
}

void TimeAdvance(uint32_t ms)
{
    TimeClock* clock = PropGet<TimeClock>(PropSlot::CLOCK);
    if (!ED_CHECK(clock) || !ED_CHECK(clock->fileTime != 0))
        return;
    clock->fileTime += ms * TIME_FILE_TIME_PER_MS;
    clock->ms += ms;
}

TimeSpan TimeSpanToUnit(uint32_t seconds)
{
    for (const auto& row : UNITS)
        if (seconds >= row.seconds)
            return {row.unit, seconds / row.seconds};
    return {TimeUnit::SECONDS, seconds};
}

float FrameClock::Smooth(float seconds)
{
    constexpr float LONG_FRAME = 0.25f;
    constexpr float WEIGHT = 0.125f;
    if (seconds >= LONG_FRAME)
        return seconds + std::exchange(m_carry, 0.0f);
    m_average += (seconds - m_average) * WEIGHT;
    // When frames become quick all at once, the average of the slow ones would run ahead of the clock, and then stand still.
    constexpr float FASTEST = 2, SLOWEST = 0.25f;
    const float smooth =
        std::max(std::min(m_average + m_carry * WEIGHT, m_carry + FASTEST * seconds), SLOWEST * seconds);
    m_carry += seconds - smooth;
    return smooth;
}
