// Times and durations as texts. How a language writes them stands in its texts; here are the numbers for them.
//
// File times count 100 ns since 1601, UTC; they are shown in the local time zone. What the formatting functions answer
// is a coded string in a scratch buffer.
#pragma once

#include "Base/rtl/Time.h"
#include "Text/TextApi.h"

TextId ConstTimeGetWeekdayText(uint32_t weekday, bool isLong);     // from 0, Sunday
TextId ConstTimeGetMonthText(uint32_t month, bool isLong);         // from 1
const char16_t* ConstTimeEncodeMonthName(uint32_t month, bool isLong);

const char16_t* ConstTimeFormatDate(uint64_t fileTime);     // with the names of weekday and month
const char16_t* ConstTimeFormatFileTime(bool useFirstText, uint64_t fileTime);     // numbers only; two layouts
const char16_t* ConstTimeFormatClock(uint64_t fileTime);

const char16_t* ConstTimeFormatDuration(uint32_t seconds);     // hours, if any, minutes and seconds
const char16_t* ConstTimeFormatSpan(uint32_t seconds);         // in the largest unit that it fills
const char16_t* ConstTimeFormatUnitCount(TimeUnit unit, uint32_t count);
const char16_t* ConstTimeFormatHoursMinutes(uint32_t seconds);
