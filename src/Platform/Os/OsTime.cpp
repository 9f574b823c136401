#include "Platform/Os/OsTime.h"

#include "Base/Error/Check.h"
#include "Win/Kernel.h"

namespace
{
constexpr uint64_t TICKS_PER_MINUTE = 600'000'000;
constexpr uint64_t MINUTES_PER_DAY = 1440;
constexpr uint64_t DAYS_FROM_1601_TO_1900 = 109'207;

SYSTEMTIME CalendarOf(uint64_t fileTime)
{
    const FILETIME ticks = {static_cast<DWORD>(fileTime), static_cast<DWORD>(fileTime >> 32)};
    SYSTEMTIME time = {};
    FileTimeToSystemTime(&ticks, &time);
    return time;
}

OsTimeFields FieldsOf(const SYSTEMTIME& time)
{
    return {time.wYear, time.wMonth, time.wDay, time.wDayOfWeek, time.wHour, time.wMinute, time.wSecond};
}
}     // namespace

uint64_t OsTimeGetCounter()
{
    LARGE_INTEGER count = {};
    ED_CHECK(QueryPerformanceCounter(&count));
    return static_cast<uint64_t>(count.QuadPart);
}

uint64_t OsTimeFieldsToFileTime(const OsTimeFields& fields)
{
    const uint32_t largest = fields.year | fields.month | fields.day | fields.hour | fields.minute | fields.second;
    if (largest > 0xFFFF)
        return 0;
    const auto word = [](uint32_t value) { return static_cast<WORD>(value); };
    const SYSTEMTIME time = {word(fields.year),   word(fields.month),  0, word(fields.day), word(fields.hour),
                             word(fields.minute), word(fields.second), 0};
    FILETIME fileTime;
    if (!SystemTimeToFileTime(&time, &fileTime))
        return 0;
    return uint64_t{fileTime.dwHighDateTime} << 32 | fileTime.dwLowDateTime;
}

void OsTimeFileTimeToFields(OsTimeFields* fields, uint64_t fileTime)
{
    if (ED_CHECK(fields))
        *fields = FieldsOf(CalendarOf(fileTime));
}

void OsTimeFileTimeToLocalFields(OsTimeFields* fields, uint64_t fileTime)
{
    if (!ED_CHECK(fields))
        return;
    const SYSTEMTIME time = CalendarOf(fileTime);
    SYSTEMTIME local = {};
    *fields = FieldsOf(SystemTimeToTzSpecificLocalTime(nullptr, &time, &local) ? local : time);
}

uint64_t OsPackedDateToFileTime(uint32_t packed)
{
    const uint64_t days = packed & 0xFFFF;
    const uint64_t minutes = packed >> 16;
    return ((days + DAYS_FROM_1601_TO_1900) * MINUTES_PER_DAY + minutes) * TICKS_PER_MINUTE;
}
