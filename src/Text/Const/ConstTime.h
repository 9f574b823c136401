// Times and durations as texts. How a language writes them stands in its texts; here are the numbers for them.
//
// File times count 100 ns since 1601, UTC; they are shown in the local time zone.
#pragma once

#include "Base/rtl/Time.h"
#include "Text/TextApi.h"

TextId ConstTimeGetWeekdayText(uint32_t weekday, bool isLong);     // from 0, Sunday
TextId ConstTimeGetMonthText(uint32_t month, bool isLong);         // from 1
CodedText ConstTimeEncodeMonthName(uint32_t month, bool isLong);

CodedText ConstTimeFormatDate(uint64_t fileTime);                            // with the names of weekday and month
CodedText ConstTimeFormatFileTime(bool useFirstText, uint64_t fileTime);     // numbers only; two layouts
CodedText ConstTimeFormatClock(uint64_t fileTime);

CodedText ConstTimeFormatDuration(uint32_t seconds);     // hours, if any, minutes and seconds
CodedText ConstTimeFormatSpan(uint32_t seconds);         // in the largest unit that it fills
CodedText ConstTimeFormatUnitCount(TimeUnit unit, uint32_t count);
CodedText ConstTimeFormatHoursMinutes(uint32_t seconds);
