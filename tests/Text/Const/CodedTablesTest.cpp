// Tables that answer with texts: times, keys, countries, tournaments, and the texts built into the program.

#include "CodedText.h"
#include "Platform/Pref/PrApi.h"
#include "Support/CheckRecorder.h"
#include "Text/Const/ConstCountry.h"
#include "Text/Const/ConstKey.h"
#include "Text/Const/ConstText.h"
#include "Text/Const/ConstTime.h"
#include "Text/Const/ConstTournament.h"
#include "Text/TextFixture.h"
#include "Text/TextNames.h"

#include <set>

class CodedTables : public TextTest
{
};

TEST_F(CodedTables, TellSpansInTheLargestUnit)
{
    const struct
    {
        uint32_t seconds;
        CodedText text;
    } cases[] = {
        {0, {TEXT_COUNT_OF_UNIT, Num1(0), Str1(TEXT_SECONDS)}},
        {59, {TEXT_COUNT_OF_UNIT, Num1(59), Str1(TEXT_SECONDS)}},
        {60, {TEXT_COUNT_OF_UNIT, Num1(1), Str1(TEXT_MINUTES)}},
        {3599, {TEXT_COUNT_OF_UNIT, Num1(59), Str1(TEXT_MINUTES)}},
        {3600, {TEXT_COUNT_OF_UNIT, Num1(1), Str1(TEXT_HOURS)}},
        {86399, {TEXT_COUNT_OF_UNIT, Num1(23), Str1(TEXT_HOURS)}},
        {86400, {TEXT_COUNT_OF_UNIT, Num1(1), Str1(TEXT_DAYS)}},
        {604800, {TEXT_COUNT_OF_UNIT, Num1(1), Str1(TEXT_WEEKS)}},
        {2629743, {TEXT_COUNT_OF_UNIT, Num1(4), Str1(TEXT_WEEKS)}},
        {2629744, {TEXT_COUNT_OF_UNIT, Num1(1), Str1(TEXT_MONTHS)}},
        {31556925, {TEXT_COUNT_OF_UNIT, Num1(11), Str1(TEXT_MONTHS)}},
        {31556926, {TEXT_COUNT_OF_UNIT, Num1(1), Str1(TEXT_YEARS)}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Told(ConstTimeFormatSpan(c.seconds)), Told(c.text)) << c.seconds;
}

TEST_F(CodedTables, TellDurationsWithAllTheirHours)
{
    EXPECT_EQ(Told(ConstTimeFormatDuration(59)), Told({TEXT_MINUTES_SECONDS, Lit2(u"00"), Lit3(u"59")}));
    EXPECT_EQ(Told(ConstTimeFormatDuration(3661)),
              Told({TEXT_HOURS_MINUTES_SECONDS, Lit1(u"01"), Lit2(u"01"), Lit3(u"01")}));
    EXPECT_EQ(Told(ConstTimeFormatDuration(3600000)),
              Told({TEXT_HOURS_MINUTES_SECONDS, Lit1(u"1000"), Lit2(u"00"), Lit3(u"00")}));
    EXPECT_EQ(Told(ConstTimeFormatDuration(0xFFFFFFFF)),
              Told({TEXT_HOURS_MINUTES_SECONDS, Lit1(u"1193046"), Lit2(u"28"), Lit3(u"15")}));
    EXPECT_EQ(Told(ConstTimeFormatHoursMinutes(7384)),
              Told({TEXT_HOURS_AND_MINUTES, Num1(2), Str1(TEXT_HOURS), Num2(3), Str2(TEXT_MINUTES)}));
}

TEST_F(CodedTables, NameKeysAndActions)
{
    const struct
    {
        uint32_t code;
        CodedText name;
    } cases[] = {
        {21, TEXT_KEY_SPACE},
        {33, {TEXT_KEY_FUNCTION, Num1(2)}},
        {92, TEXT_KEY_PAD_DOT},
        {95, {TEXT_KEY_PAD_DIGIT, Num1(0)}},
        {104, {TEXT_KEY_PAD_DIGIT, Num1(9)}},
        {107, {TEXT_MOUSE_BUTTON, Num1(1)}},
        {'A', {TEXT_STRING, Lit1(u"A")}},
        {116, TEXT_EMPTY},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Told(ConstKeyGetName(c.code)), Told(c.name)) << "code " << c.code;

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
    ConstKeyGetName(ACTION_END);
    ConstKeyGetActionDescription(127);
    EXPECT_EQ(checks.Take(), 3u);
}

TEST_F(CodedTables, NameCountriesUpToTheLast)
{
    EXPECT_EQ(std::u16string_view(ConstCountryGetCode(195)), u"ZW");
    EXPECT_EQ(Told(ConstCountryGetName(195)), Told(TEXT_ZIMBABWE));
    EXPECT_EQ(ConstCountryGetCode(196), nullptr);
    EXPECT_EQ(ConstCountryGetName(196), nullptr);
    EXPECT_EQ(std::u16string_view(ConstStateGetCode(60)), u"Ot");
    EXPECT_EQ(Told(ConstStateGetName(60)), Told(TEXT_OTHER_STATE));
    EXPECT_EQ(ConstStateGetName(61), nullptr);
}

TEST_F(CodedTables, TellHowATournamentStands)
{
    EXPECT_EQ(Told(ConstTournamentFormatState({0, 4, 5})),
              Told(TextEncodeString(TEXT_TOURNAMENT_BEGINS_SOON, {Num1(4), Num2(5)})));
    EXPECT_EQ(Told(ConstTournamentFormatState({3, 4, 5})), Told({TEXT_TOURNAMENT_ROUND, Num1(4), Num2(5)}));
    EXPECT_EQ(Told(ConstTournamentFormatState({4000000000, 4, 5})),
              Told(TextEncodeString(TEXT_TOURNAMENT_IS_OVER, {Num1(4), Num2(5)})));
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
