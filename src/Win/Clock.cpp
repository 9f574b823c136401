// Clocks and calendar times.
#include "Win/KernelInt.h"

#include <chrono>
#include <ctime>

namespace
{
using namespace std::chrono;

constexpr int64_t TICKS_PER_SECOND = 10'000'000;      // of a file time
constexpr int64_t EPOCH_SECONDS = 11'644'473'600;     // from 1601 to 1970

int64_t Ticks(const FILETIME& time)
{
    return static_cast<int64_t>(uint64_t{time.dwHighDateTime} << 32 | time.dwLowDateTime);
}

FILETIME FromTicks(int64_t ticks)
{
    return {static_cast<DWORD>(ticks), static_cast<DWORD>(ticks >> 32)};
}

// How far local time was ahead of UTC at a time given in UTC.
int64_t LocalOffsetTicks(int64_t utcTicks)
{
    const time_t seconds = utcTicks / TICKS_PER_SECOND - EPOCH_SECONDS;
    tm local = {};
    localtime_r(&seconds, &local);
    return local.tm_gmtoff * TICKS_PER_SECOND;
}
}

FILETIME FileTimeFromHost(const timespec& time)
{
    return FromTicks((time.tv_sec + EPOCH_SECONDS) * TICKS_PER_SECOND + time.tv_nsec / 100);
}

timespec FileTimeToHost(const FILETIME& time)
{
    const int64_t ticks = Ticks(time);
    return {ticks / TICKS_PER_SECOND - EPOCH_SECONDS, ticks % TICKS_PER_SECOND * 100};
}

DWORD timeGetTime()
{
    return static_cast<DWORD>(MonotonicNs() / 1'000'000);
}

DWORD GetTickCount()
{
    return timeGetTime();
}

// The system's timers are finer than a millisecond without being asked.
UINT timeGetDevCaps(TIMECAPS* caps, UINT)
{
    *caps = {1, 1'000'000};
    return TIMERR_NOERROR;
}

UINT timeBeginPeriod(UINT)
{
    return TIMERR_NOERROR;
}

UINT timeEndPeriod(UINT)
{
    return TIMERR_NOERROR;
}

BOOL QueryPerformanceCounter(LARGE_INTEGER* count)
{
    count->QuadPart = MonotonicNs();
    return TRUE;
}

BOOL QueryPerformanceFrequency(LARGE_INTEGER* perSecond)
{
    perSecond->QuadPart = 1'000'000'000;
    return TRUE;
}

void GetSystemTimeAsFileTime(FILETIME* time)
{
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    *time = FileTimeFromHost(now);
}

void GetLocalTime(SYSTEMTIME* time)
{
    FILETIME now;
    GetSystemTimeAsFileTime(&now);
    FileTimeToSystemTime(&now, time);
    SystemTimeToTzSpecificLocalTime(nullptr, time, time);
}

BOOL FileTimeToSystemTime(const FILETIME* from, SYSTEMTIME* to)
{
    const int64_t ticks = Ticks(*from);
    if (ticks < 0)
        return FailWith(ERROR_INVALID_PARAMETER);
    const milliseconds sinceEpoch{ticks / (TICKS_PER_SECOND / 1000) - EPOCH_SECONDS * 1000};
    const sys_days day = floor<days>(sys_time<milliseconds>(sinceEpoch));
    const year_month_day date{day};
    const hh_mm_ss clock{sinceEpoch - day.time_since_epoch()};
    *to = {static_cast<WORD>(static_cast<int>(date.year())), static_cast<WORD>(static_cast<unsigned>(date.month())),
           static_cast<WORD>(weekday{day}.c_encoding()),     static_cast<WORD>(static_cast<unsigned>(date.day())),
           static_cast<WORD>(clock.hours().count()),         static_cast<WORD>(clock.minutes().count()),
           static_cast<WORD>(clock.seconds().count()),       static_cast<WORD>(clock.subseconds().count())};
    return TRUE;
}

BOOL SystemTimeToFileTime(const SYSTEMTIME* from, FILETIME* to)
{
    const year_month_day date{year{from->wYear}, month{from->wMonth}, day{from->wDay}};
    if (!date.ok() || from->wYear < 1601 || from->wYear > 30827 || from->wHour > 23 || from->wMinute > 59 ||
        from->wSecond > 59 || from->wMilliseconds > 999)
        return FailWith(ERROR_INVALID_PARAMETER);
    const int64_t days = sys_days{date}.time_since_epoch().count();
    const int64_t seconds = ((days * 24 + from->wHour) * 60 + from->wMinute) * 60 + from->wSecond + EPOCH_SECONDS;
    *to = FromTicks(seconds * TICKS_PER_SECOND + from->wMilliseconds * (TICKS_PER_SECOND / 1000));
    return TRUE;
}

BOOL SystemTimeToTzSpecificLocalTime(const TIME_ZONE_INFORMATION*, const SYSTEMTIME* utc, SYSTEMTIME* local)
{
    FILETIME time;
    if (!SystemTimeToFileTime(utc, &time))
        return FALSE;
    const int64_t ticks = Ticks(time);
    time = FromTicks(ticks + LocalOffsetTicks(ticks));
    return FileTimeToSystemTime(&time, local);
}
