// The system's counter and calendar: file times, calendar fields and the packed dates that servers send.
#pragma once

#include "Base/rtl/Types.h"

struct OsTimeFields
{
    uint32_t year;
    uint32_t month;     // from 1
    uint32_t day;
    uint32_t dayOfWeek;     // 0 is Sunday
    uint32_t hour;
    uint32_t minute;
    uint32_t second;
};

uint64_t OsTimeGetCounter();     // of the high-resolution clock

// File times count 100 ns since 1601. Fields that are no date give 0; the day of the week is not read.
uint64_t OsTimeFieldsToFileTime(const OsTimeFields& fields);
void OsTimeFileTimeToFields(OsTimeFields* fields, uint64_t fileTime);
void OsTimeFileTimeToLocalFields(OsTimeFields* fields, uint64_t fileTime);

// Low half: days since 1 January 1900. High half: minutes of the day.
uint64_t OsPackedDateToFileTime(uint32_t packed);
