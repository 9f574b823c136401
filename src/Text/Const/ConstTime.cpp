#include "Text/Const/ConstTime.h"

#include "Base/rtl/Str.h"
#include "Platform/Os/OsTime.h"
#include "Text/Const/ConstTable.h"

namespace
{
// Names that follow each other in the order of what they name.
constexpr TextId SHORT_WEEKDAYS = 1592;
constexpr TextId LONG_WEEKDAYS = 1599;
constexpr TextId SHORT_MONTHS = 1606;
constexpr TextId LONG_MONTHS = 1618;
constexpr TextId UNITS = 1636;
constexpr uint32_t WEEKDAY_COUNT = 7;
constexpr uint32_t MONTH_COUNT = 12;
constexpr uint32_t UNIT_COUNT = 7;

constexpr TextId DATE = 1631;
constexpr TextId NUMERIC_DATES[] = {61774, 1630};
constexpr TextId CLOCK = 1634;
constexpr TextId HALVES_OF_DAY[] = {1632, 1633};
constexpr TextId HOURS_MINUTES_SECONDS = 31895;
constexpr TextId MINUTES_SECONDS = 31896;
constexpr TextId UNIT_AND_COUNT = 1635;
constexpr TextId HOURS_MINUTES = 59835;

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
    return (isLong ? LONG_WEEKDAYS : SHORT_WEEKDAYS) + weekday;
}

TextId ConstTimeGetMonthText(uint32_t month, bool isLong)
{
    if (!ED_CHECK(month) || !ConstHasRow(month - 1, MONTH_COUNT))
        return TEXT_NONE;
    return (isLong ? LONG_MONTHS : SHORT_MONTHS) + month - 1;
}

const char16_t* ConstTimeEncodeMonthName(uint32_t month, bool isLong)
{
    return TextEncodeString(ConstTimeGetMonthText(month, isLong));
}

const char16_t* ConstTimeFormatDate(uint64_t fileTime)
{
    const OsTimeFields time = LocalFields(fileTime);
    const char16_t* weekday = TextEncodeString(ConstTimeGetWeekdayText(time.dayOfWeek, false));
    const char16_t* month = ConstTimeEncodeMonthName(time.month, false);
    return TextEncodeStringArgs(
        DATE, {TextCoded(10, weekday), TextNum(2, time.day), TextCoded(12, month), TextNum(4, time.year)});
}

const char16_t* ConstTimeFormatFileTime(bool useFirstText, uint64_t fileTime)
{
    const OsTimeFields time = LocalFields(fileTime);
    return TextEncodeStringArgs(NUMERIC_DATES[useFirstText],
                                {TextNum(2, time.day), TextNum(3, time.month), TextNum(4, time.year)});
}

const char16_t* ConstTimeFormatClock(uint64_t fileTime)
{
    const OsTimeFields time = LocalFields(fileTime);
    const uint32_t onDial = time.hour % 12 ? time.hour % 12 : 12;
    const char16_t* half = TextEncodeString(HALVES_OF_DAY[time.hour >= 12]);
    return TextEncodeStringArgs(
        CLOCK, {TextNum(1, onDial), TextLit(7, Digits(time.minute).text), TextNum(3, time.hour), TextCoded(11, half)});
}

const char16_t* ConstTimeFormatDuration(uint32_t seconds)
{
    const Digits minutesShown(seconds % HOUR / MINUTE);
    const Digits secondsShown(seconds % MINUTE);
    if (seconds < HOUR)
        return TextEncodeStringArgs(MINUTES_SECONDS, {TextLit(8, minutesShown.text), TextLit(9, secondsShown.text)});
    return TextEncodeStringArgs(HOURS_MINUTES_SECONDS, {TextLit(7, Digits(seconds / HOUR).text),
                                                        TextLit(8, minutesShown.text), TextLit(9, secondsShown.text)});
}

const char16_t* ConstTimeFormatSpan(uint32_t seconds)
{
    const TimeSpan span = TimeSpanToUnit(seconds);
    return ConstTimeFormatUnitCount(span.unit, span.count);
}

const char16_t* ConstTimeFormatUnitCount(TimeUnit unit, uint32_t count)
{
    const auto index = static_cast<uint32_t>(unit);
    const char16_t* name = TextEncodeString(ConstHasRow(index, UNIT_COUNT) ? UNITS + index : TEXT_NONE);
    return TextEncodeStringArgs(UNIT_AND_COUNT, {TextNum(1, count), TextCoded(10, name)});
}

const char16_t* ConstTimeFormatHoursMinutes(uint32_t seconds)
{
    const char16_t* hours = TextEncodeString(UNITS + static_cast<uint32_t>(TimeUnit::HOURS));
    const char16_t* minutes = TextEncodeString(UNITS + static_cast<uint32_t>(TimeUnit::MINUTES));
    return TextEncodeStringArgs(HOURS_MINUTES, {TextNum(1, seconds / HOUR), TextCoded(10, hours),
                                                TextNum(2, seconds % HOUR / MINUTE), TextCoded(11, minutes)});
}
