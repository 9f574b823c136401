// Times and texts that follow the machine's time zone and language.

#include "CodedText.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Os/OsTime.h"
#include "Text/Const/ConstTime.h"
#include "Text/Const/ConstTxtEmb.h"
#include "Text/TextFixture.h"
#include "Text/TextNames.h"

#include <cstdlib>
#include <set>

class Locale : public TextTest
{
};

TEST_F(Locale, TellDatesInTheLocalTimeZone)
{
    setenv("TZ", "EST5", 1);
    tzset();
    const auto at = [](uint32_t hour, uint32_t minute)     // of Thursday, 2 March 2006, in New York
    {
        return OsTimeFieldsToFileTime({2006, 3, 2, 0, hour, minute, 0}) + 5 * 3600 * TIME_FILE_TIME_PER_SECOND;
    };
    EXPECT_EQ(Told(ConstTimeFormatClock(at(0, 5))),
              Told(TextEncodeString(TEXT_CLOCK, {Num1(12), Lit1(u"05"), Num3(0), Str2(TEXT_BEFORE_NOON)})));
    EXPECT_EQ(Told(ConstTimeFormatClock(at(12, 0))),
              Told(TextEncodeString(TEXT_CLOCK, {Num1(12), Lit1(u"00"), Num3(12), Str2(TEXT_AFTER_NOON)})));
    EXPECT_EQ(Told(ConstTimeFormatClock(at(23, 59))),
              Told(TextEncodeString(TEXT_CLOCK, {Num1(11), Lit1(u"59"), Num3(23), Str2(TEXT_AFTER_NOON)})));
    EXPECT_EQ(Told(ConstTimeFormatDate(at(22, 0))),
              Told({TEXT_DATE, Str1(TEXT_SHORT_SUNDAY + 4), Num2(2), Str3(TEXT_SHORT_JANUARY + 2), Num4(2006)}));
    EXPECT_EQ(Told(ConstTimeFormatFileTime(true, at(22, 0))), Told({TEXT_NUMERIC_DATE, Num2(2), Num3(3), Num4(2006)}));
    EXPECT_EQ(Told(ConstTimeFormatFileTime(false, at(22, 0))),
              Told({TEXT_NUMERIC_DATE_2, Num2(2), Num3(3), Num4(2006)}));
    unsetenv("TZ");
    tzset();
}

TEST(ConstTxtEmb, SpeaksTheUsersLanguage)
{
    const auto shown = [](const char* text)     // by a plain window
    {
        char16_t wide[1024];
        char back[3 * std::size(wide)];
        OsStrFromShown(wide, text, std::size(wide));
        OsStrToShown(back, wide, std::size(back));
        return std::string(back);
    };
    const char* before = getenv("LC_ALL");
    const std::string kept = before ? before : "";
    std::set<std::string> yes;
    for (const char* locale :
         {"en_US", "ko_KR", "fr_FR", "de_DE", "it_IT", "es_ES", "zh_TW", "zh_CN", "ja_JP", "pl_PL", "ru_RU"})
    {
        setenv("LC_ALL", locale, 1);
        yes.insert(ConstTxtEmbGet(56));
        for (uint32_t text = 0; text < EMBEDDED_TEXTS; ++text)
        {
            ASSERT_GT(strlen(ConstTxtEmbGet(text)), 0u) << locale << ", text " << text;
            ASSERT_EQ(shown(ConstTxtEmbGet(text)), ConstTxtEmbGet(text)) << locale;
        }
    }
    EXPECT_EQ(yes.size(), 11u) << "each language asks in its own words whether to go on";
    before ? setenv("LC_ALL", kept.c_str(), 1) : unsetenv("LC_ALL");
}
