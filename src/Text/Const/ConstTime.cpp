#include "Text/Const/ConstTime.h"

#include "Base/rtl/Str.h"
#include "Platform/Os/OsTime.h"
#include "Text/Const/ConstTable.h"
#include "Text/TextNames.h"

namespace
{
constexpr uint32_t WEEKDAY_COUNT = 7;
constexpr uint32_t MONTH_COUNT = 12;
constexpr uint32_t UNIT_COUNT = 7;

constexpr uint32_t MINUTE = 60;
constexpr uint32_t HOUR = 60 * MINUTE;

struct Digits
{
    char16_t text[12];

    explicit Digits(uint32_t number) { StrPrintfW(text, std::size(text), u"%02u", number); }
};

OsTimeFields LocalFields(uint64_t fileTime)
{
    OsTimeFields fields;
    OsTimeFileTimeToLocalFields(&fields, fileTime);
    return fields;
}
}

TextId ConstTimeGetWeekdayText(uint32_t weekday, bool isLong)
{
    if (!ConstHasRow(weekday, WEEKDAY_COUNT))
        return TEXT_NONE;
    return (isLong ? TEXT_SUNDAY : TEXT_SHORT_SUNDAY) + weekday;
}

TextId ConstTimeGetMonthText(uint32_t month, bool isLong)
{
    if (!ED_CHECK(month) || !ConstHasRow(month - 1, MONTH_COUNT))
        return TEXT_NONE;
    return (isLong ? TEXT_JANUARY : TEXT_SHORT_JANUARY) + (month - 1);
}

CodedText ConstTimeEncodeMonthName(uint32_t month, bool isLong)
{
    return ConstTimeGetMonthText(month, isLong);
}

CodedText ConstTimeFormatDate(uint64_t fileTime)
{
    const OsTimeFields time = LocalFields(fileTime);
    return {TEXT_DATE, Str1(ConstTimeGetWeekdayText(time.dayOfWeek, false)), Num2(time.day),
            Str3(ConstTimeGetMonthText(time.month, false)), Num4(time.year)};
}

CodedText ConstTimeFormatFileTime(bool useFirstText, uint64_t fileTime)
{
    const OsTimeFields time = LocalFields(fileTime);
    return {useFirstText ? TEXT_NUMERIC_DATE : TEXT_NUMERIC_DATE_2, Num2(time.day), Num3(time.month), Num4(time.year)};
}

CodedText ConstTimeFormatClock(uint64_t fileTime)
{
    const OsTimeFields time = LocalFields(fileTime);
    const uint32_t onDial = time.hour % 12 ? time.hour % 12 : 12;
    const TextId half = time.hour < 12 ? TEXT_BEFORE_NOON : TEXT_AFTER_NOON;
    // Each language has placeholders for the hour that it shows, of 12 or of 24.
    return TextEncodeString(TEXT_CLOCK, {Num1(onDial), Lit1(Digits(time.minute).text), Num3(time.hour), Str2(half)});
}

CodedText ConstTimeFormatDuration(uint32_t seconds)
{
    const Digits minutesShown(seconds % HOUR / MINUTE);
    const Digits secondsShown(seconds % MINUTE);
    if (seconds < HOUR)
        return {TEXT_MINUTES_SECONDS, Lit2(minutesShown.text), Lit3(secondsShown.text)};
    return {TEXT_HOURS_MINUTES_SECONDS, Lit1(Digits(seconds / HOUR).text), Lit2(minutesShown.text),
            Lit3(secondsShown.text)};
}

CodedText ConstTimeFormatSpan(uint32_t seconds)
{
    const TimeSpan span = TimeSpanToUnit(seconds);
    return ConstTimeFormatUnitCount(span.unit, span.count);
}

CodedText ConstTimeFormatUnitCount(TimeUnit unit, uint32_t count)
{
    const auto index = static_cast<uint32_t>(unit);
    return {TEXT_COUNT_OF_UNIT, Num1(count), Str1(ConstHasRow(index, UNIT_COUNT) ? TEXT_SECONDS + index : TEXT_NONE)};
}

CodedText ConstTimeFormatHoursMinutes(uint32_t seconds)
{
    return {TEXT_HOURS_AND_MINUTES, Num1(seconds / HOUR), Str1(TEXT_HOURS), Num2(seconds % HOUR / MINUTE),
            Str2(TEXT_MINUTES)};
}
