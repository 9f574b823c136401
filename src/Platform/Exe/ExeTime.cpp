#include "Platform/Exe/ExeTime.h"

#include "Base/Error/Check.h"
#include "Platform/Os/OsTime.h"
#include "Win/Kernel.h"

#include <algorithm>
#include <atomic>

namespace
{
constexpr uint32_t MAX_DRIFT_MS = 100;
constexpr uint32_t REBASE_MS = 1000;

constinit std::atomic<uint32_t> s_offset = 0;     // 0 until the clock is first read
constinit uint32_t s_period = 0;

// A clock that starts within 65535 ms of its signed or its unsigned wrap. The offset is odd, so it is never 0.
uint32_t MakeOffset()
{
    const uint32_t system = timeGetTime();
    const uint32_t start = ((system << 24) ^ 0xFFFF0000) | (system & 0xFFFF) | 0x7FFF0000;
    return (start - system) | 1;
}
}

uint32_t ExeTimeGetOffset()
{
    uint32_t offset = s_offset.load(std::memory_order_relaxed);
    if (offset == 0)
    {
        const uint32_t made = MakeOffset();
        if (s_offset.compare_exchange_strong(offset, made))
            return made;
    }
    return offset;
}

TimeMs ExeTimeGetMs()
{
    return timeGetTime() + ExeTimeGetOffset();
}

void ExeTimeSetMs(TimeMs now)
{
    s_offset = (now - timeGetTime()) | 1;
}

uint64_t ExeTimeGetFileTime()
{
    FILETIME time;
    GetSystemTimeAsFileTime(&time);
    return uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime;
}

void ExeTimeStart(ExeTime* clock)
{
    LARGE_INTEGER frequency = {};
    ED_CHECK(QueryPerformanceFrequency(&frequency));
    clock->frequency = static_cast<uint64_t>(std::max<LONGLONG>(frequency.QuadPart, 1));
    clock->baseCount = OsTimeGetCounter();
    clock->baseMs = clock->lastMs = ExeTimeGetMs();
}

TimeMs ExeTimeNow(ExeTime* clock)
{
    const uint64_t count = OsTimeGetCounter();
    const TimeMs ms = ExeTimeGetMs();
    const uint64_t elapsed = (count - clock->baseCount) * 1000 / clock->frequency;
    const TimeMs fine = clock->baseMs + static_cast<uint32_t>(elapsed);

    if (ms - fine <= MAX_DRIFT_MS || fine - ms <= MAX_DRIFT_MS)
    {
        if (elapsed > REBASE_MS && ms - clock->baseMs > REBASE_MS)
        {
            clock->baseCount += clock->frequency;
            clock->baseMs += REBASE_MS;
        }
        return clock->lastMs = fine;
    }

    // The counter jumped: go on from the millisecond clock, but never back.
    clock->baseCount = count;
    return clock->baseMs = clock->lastMs = TimeDiff(clock->lastMs, ms) >= 0 ? clock->lastMs : ms;
}

void ExeTimePeriodBegin(uint32_t ms)
{
    TIMECAPS caps;
    s_period = 0;
    if (timeGetDevCaps(&caps, sizeof caps) != TIMERR_NOERROR)
        return;
    const uint32_t period = std::clamp(ms, caps.wPeriodMin, caps.wPeriodMax);
    if (timeBeginPeriod(period) == TIMERR_NOERROR)
        s_period = period;
}

void ExeTimePeriodEnd()
{
    if (s_period != 0)
        timeEndPeriod(s_period);
    s_period = 0;
}
