// Tables that answer with texts: times, keys, countries, tournaments, and the texts built into the program.

#include "CodedText.h"
#include "Platform/Os/OsTime.h"
#include "Platform/Pref/PrApi.h"
#include "Support/CheckRecorder.h"
#include "Text/Const/ConstCountry.h"
#include "Text/Const/ConstKey.h"
#include "Text/Const/ConstText.h"
#include "Text/Const/ConstTime.h"
#include "Text/Const/ConstTournament.h"
#include "Text/Const/ConstTxtEmb.h"
#include "Text/TextFixture.h"

#include <cstdlib>
#include <set>

class CodedTables : public TextTest
{
};

TEST_F(CodedTables, TellSpansInTheLargestUnit)
{
    const struct
    {
        uint32_t seconds;
        const char* text;
    } cases[] = {
        {0, "1635 (1: 0, 10: 1636)"},       {59, "1635 (1: 59, 10: 1636)"},       {60, "1635 (1: 1, 10: 1637)"},
        {3599, "1635 (1: 59, 10: 1637)"},   {3600, "1635 (1: 1, 10: 1638)"},      {86399, "1635 (1: 23, 10: 1638)"},
        {86400, "1635 (1: 1, 10: 1639)"},   {604800, "1635 (1: 1, 10: 1640)"},    {2629743, "1635 (1: 4, 10: 1640)"},
        {2629744, "1635 (1: 1, 10: 1641)"}, {31556925, "1635 (1: 11, 10: 1641)"}, {31556926, "1635 (1: 1, 10: 1642)"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Told(ConstTimeFormatSpan(c.seconds)), c.text) << c.seconds;
}

TEST_F(CodedTables, TellDurationsWithAllTheirHours)
{
    EXPECT_EQ(Told(ConstTimeFormatDuration(59)), "31896 (8: 00, 9: 59)");
    EXPECT_EQ(Told(ConstTimeFormatDuration(3661)), "31895 (7: 01, 8: 01, 9: 01)");
    EXPECT_EQ(Told(ConstTimeFormatDuration(3600000)), "31895 (7: 1000, 8: 00, 9: 00)");
    EXPECT_EQ(Told(ConstTimeFormatDuration(0xFFFFFFFF)), "31895 (7: 1193046, 8: 28, 9: 15)");
    EXPECT_EQ(Told(ConstTimeFormatHoursMinutes(7384)), "59835 (1: 2, 10: 1638, 2: 3, 11: 1637)");
}

TEST_F(CodedTables, TellDatesInTheLocalTimeZone)
{
    setenv("TZ", "EST5", 1);
    tzset();
    const auto at = [](uint32_t hour, uint32_t minute)     // of Thursday, 2 March 2006, in New York
    {
        return OsTimeFieldsToFileTime({2006, 3, 2, 0, hour, minute, 0}) + 5 * 3600 * TIME_FILE_TIME_PER_SECOND;
    };
    EXPECT_EQ(Told(ConstTimeFormatClock(at(0, 5))), "1634 (1: 12, 7: 05, 3: 0, 11: 1632)");
    EXPECT_EQ(Told(ConstTimeFormatClock(at(12, 0))), "1634 (1: 12, 7: 00, 3: 12, 11: 1633)");
    EXPECT_EQ(Told(ConstTimeFormatClock(at(23, 59))), "1634 (1: 11, 7: 59, 3: 23, 11: 1633)");
    EXPECT_EQ(Told(ConstTimeFormatDate(at(22, 0))), "1631 (10: 1596, 2: 2, 12: 1608, 4: 2006)");
    EXPECT_EQ(Told(ConstTimeFormatFileTime(true, at(22, 0))), "1630 (2: 2, 3: 3, 4: 2006)");
    EXPECT_EQ(Told(ConstTimeFormatFileTime(false, at(22, 0))), "61774 (2: 2, 3: 3, 4: 2006)");
    unsetenv("TZ");
    tzset();
}

TEST_F(CodedTables, NameKeysAndActions)
{
    const struct
    {
        uint32_t code;
        const char* name;
    } cases[] = {
        {21, "1542"},         {33, "1553 (1: 2)"},  {92, "1581"},      {95, "1584 (1: 0)"},
        {104, "1584 (1: 9)"}, {107, "1587 (1: 1)"}, {'A', "8 (7: A)"}, {116, "1"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Told(ConstKeyGetName(c.code)), c.name) << "code " << c.code;

    // Numbers of actions, after the id that the run shares.
    const auto parameters = [](const std::string& told) { return told.substr(told.find(' ') + 1); };
    const std::pair<uint32_t, const char*> runs[] = {{129, "(1: 1)"},      {157, "(1: 8)"},       {198, "(1: 9)"},
                                                     {181, "(1: 2)"},      {229, "(1: 1, 2: 1)"}, {237, "(1: 1, 2: 2)"},
                                                     {252, "(1: 8, 2: 3)"}};
    for (const auto& [code, numbers] : runs)
    {
        EXPECT_EQ(parameters(Told(ConstKeyGetName(code))), numbers) << "code " << code;
        EXPECT_EQ(parameters(Told(ConstKeyGetActionDescription(code))), numbers) << "code " << code;
    }
    EXPECT_EQ(Told(ConstKeyGetName(157)).substr(0, 5), Told(ConstKeyGetName(198)).substr(0, 5));

    CheckRecorder checks;
    ConstKeyGetName(117);
    ConstKeyGetName(262);
    ConstKeyGetActionDescription(127);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST_F(CodedTables, NameCountriesUpToTheLast)
{
    EXPECT_EQ(std::u16string_view(ConstCountryGetCode(195)), u"ZW");
    EXPECT_EQ(Told(ConstCountryGetName(195)), "40206");
    EXPECT_EQ(ConstCountryGetCode(196), nullptr);
    EXPECT_EQ(ConstCountryGetName(196), nullptr);
    EXPECT_EQ(std::u16string_view(ConstStateGetCode(60)), u"Ot");
    EXPECT_EQ(Told(ConstStateGetName(60)), "40460");
    EXPECT_EQ(ConstStateGetName(61), nullptr);
}

TEST_F(CodedTables, TellHowATournamentStands)
{
    EXPECT_EQ(Told(ConstTournamentFormatState({0, 4, 5})), "73504 (1: 4, 2: 5)");
    EXPECT_EQ(Told(ConstTournamentFormatState({3, 4, 5})), "73501 (1: 4, 2: 5)");
    EXPECT_EQ(Told(ConstTournamentFormatState({4000000000, 4, 5})), "73496 (1: 4, 2: 5)");
}

// The text layer finds its files and the preferences their keys without anyone's help.
TEST_F(CodedTables, ServeTheLayersBelow)
{
    ASSERT_TRUE(g_prServices.defaultKeyMap);
    EXPECT_EQ(g_prServices.defaultKeyMap()[0], 137u);

    std::set<std::u16string_view> names;
    size_t files = 0;
    for (uint32_t language = 0; language < LANGUAGE_IDS; ++language)
        for (const char16_t* name : ConstTextGetLanguageFiles(language))
            if (name)
            {
                names.insert(name);
                ++files;
            }
    EXPECT_EQ(files, 12 * 99u);
    EXPECT_EQ(names.size(), files) << "no two of them are one file";
}

TEST(ConstTxtEmb, SpeaksTheUsersLanguage)
{
    const char* before = getenv("LC_ALL");
    const std::string kept = before ? before : "";
    std::set<std::string> yes;
    for (const char* locale :
         {"en_US", "ko_KR", "fr_FR", "de_DE", "it_IT", "es_ES", "zh_TW", "zh_CN", "ja_JP", "pl_PL", "ru_RU"})
    {
        setenv("LC_ALL", locale, 1);
        yes.insert(ConstTxtEmbGet(56));
        for (uint32_t text = 0; text < EMBEDDED_TEXTS; ++text)
            ASSERT_GT(strlen(ConstTxtEmbGet(text)), 0u) << locale << ", text " << text;
    }
    EXPECT_EQ(yes.size(), 11u) << "each language asks in its own words whether to go on";
    before ? setenv("LC_ALL", kept.c_str(), 1) : unsetenv("LC_ALL");
}
