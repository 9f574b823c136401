#include "Text/Rules/GmChatText.h"
#include "Text/Rules/GmName.h"

#include <gtest/gtest.h>

#include <string>

namespace
{
using Check = GmNameResult (*)(std::span<char16_t>, const char16_t*, GmScript);

struct Seen
{
    std::u16string text;
    uint32_t broken;
    uint32_t remaining;
};

Seen See(Check check, const char16_t* name, GmScript script, size_t size = 33)
{
    std::u16string output(size, u'?');
    const GmNameResult result = check(output, name, script);
    return {output.c_str(), result.broken, result.remaining};
}
}

TEST(GmName, MarksWhatANameMayNotContain)
{
    const struct
    {
        Check check;
        GmScript script;
        const char16_t* name;
        const char16_t* shown;
        uint32_t broken;
        uint32_t remaining;
    } cases[] = {
        {GmNameValidateCharacter, GmScript::LATIN, u"Ann Hill", u"Ann Hill", 0, 11},
        {GmNameValidateCharacter, GmScript::LATIN, u"Annhill", u"Annhill", GM_NAME_ONE_WORD, 12},
        {GmNameValidateCharacter, GmScript::LATIN, u"Ann  Hill", u"Ann #Hill", GM_NAME_BAD_CHARACTER, 10},
        {GmNameValidateCharacter, GmScript::LATIN, u"Ann hill", u"Ann #ill", GM_NAME_BAD_CHARACTER, 11},
        {GmNameValidateCharacter, GmScript::LATIN, u"Ann Hill ", u"Ann Hill#", GM_NAME_BAD_CHARACTER, 10},
        {GmNameValidateCharacter, GmScript::LATIN, u"Ann Hill7", u"Ann Hill#", GM_NAME_DIGIT, 10},
        {GmNameValidateCharacter, GmScript::LATIN, u"", u"", GM_NAME_TOO_SHORT | GM_NAME_ONE_WORD, 19},
        {GmNameValidateCharacter, GmScript::LATIN, u"Ann Hillofthegreatwoods", u"Ann Hillofthegreatw####",
         GM_NAME_TOO_LONG, 0},
        {GmNameValidateGuild, GmScript::LATIN, u"Ann Hillofthegreatwoods", u"Ann Hillofthegreatwoods", 0, 8},
        {GmNameValidateTag, GmScript::LATIN, u"AB", u"AB", 0, 2},
        {GmNameValidateTag, GmScript::LATIN, u"A B", u"A#B", GM_NAME_SPACE, 1},
        {GmNameValidateTag, GmScript::LATIN, u"A1", u"A#", GM_NAME_DIGIT, 2},
        {GmNameValidateCharacter, GmScript::HAN_SIMPLIFIED, u"一一一一一一一一", u"一一一一一一一一", 0, 0},
        {GmNameValidateCharacter, GmScript::HAN_SIMPLIFIED, u"一一一一一一一一一", u"一一一一一一一一#",
         GM_NAME_TOO_LONG, 0},
        {GmNameValidateCharacter, GmScript::HAN_SIMPLIFIED, u"Annhill", u"Annhill", GM_NAME_NOT_NATIVE, 9},
        {GmNameValidateTag, GmScript::HAN_SIMPLIFIED, u"一一一一", u"一一一一", 0, 0},
        {GmNameValidateCharacter, GmScript::HANGUL, u"가나7", u"가나7", 0, 16},
        {GmNameValidateCharacter, GmScript::JAPANESE, u"カム・ムー", u"カム・ムー", 0, 6},
        {GmNameValidateCharacter, GmScript::JAPANESE, u"カム・", u"カム#", GM_NAME_BAD_CHARACTER, 10},
        {GmNameValidateCharacter, GmScript::JAPANESE, u"・カム", u"#カム", GM_NAME_BAD_CHARACTER, 10},
    };
    for (const auto& c : cases)
    {
        const Seen seen = See(c.check, c.name, c.script);
        const std::string name = testing::PrintToString(std::u16string(c.name));
        EXPECT_EQ(seen.text, c.shown) << name;
        EXPECT_EQ(seen.broken, c.broken) << name;
        EXPECT_EQ(seen.remaining, c.remaining) << name;
    }
}

TEST(GmName, CutsWhatTheBufferCanNotHold)
{
    const Seen seen = See(GmNameValidateCharacter, u"Ann Hill", GmScript::LATIN, 5);
    EXPECT_EQ(seen.text, u"Ann ");
    EXPECT_EQ(seen.broken, uint32_t{GM_NAME_TOO_LONG});
}

TEST(GmName, NormalizesTypedNames)
{
    char16_t name[] = u"  ann \t hILL ";
    EXPECT_EQ(GmNameNormalize(name), GM_TEXT_OK);
    EXPECT_EQ(std::u16string(name), u"Ann Hill");
    char16_t letter[] = u" a ";
    EXPECT_EQ(GmNameNormalize(letter), GM_TEXT_NOT_WHOLE);
}

TEST(GmName, ChecksEmailAddresses)
{
    const struct
    {
        const char16_t* address;
        uint32_t options;
        GmTextError error;
        const char16_t* shown;
    } cases[] = {
        {u"Ann@Hill.org", 0, GM_TEXT_OK, u"ann@hill.org"},
        {u"ann@hill", 0, GM_TEXT_NOT_WHOLE, u"ann@hill"},
        {u"ann@hill", GM_EMAIL_NO_DOT, GM_TEXT_OK, u"ann@hill"},
        {u"a@b@c.d", 0, GM_TEXT_BAD_CHARACTER, u"a@b#c.d"},
        {u"@hill.org", 0, GM_TEXT_NOT_WHOLE, u"@hill.org"},
        {u"a+b@c.d", 0, GM_TEXT_OK, u"a+b@c.d"},
        {u"a@b+c.d", 0, GM_TEXT_BAD_CHARACTER, u"a@b#c.d"},
        {u"a@b.c.", 0, GM_TEXT_BAD_CHARACTER, u"a@b.c#"},
        {u"a..b@c.d", 0, GM_TEXT_BAD_CHARACTER, u"a.#b@c.d"},
        {u"aé@c.d", 0, GM_TEXT_BAD_CHARACTER, u"a#@c.d"},
        {u"corp\\ann", GM_EMAIL_NO_DOT | GM_EMAIL_BACKSLASH, GM_TEXT_OK, u"corp\\ann"},
        {u"ann@averylonghill.org", 0, GM_TEXT_TOO_LONG, u"ann@averylonghi"},
        {u"", 0, GM_TEXT_NOT_WHOLE, u""},
    };
    for (const auto& c : cases)
    {
        char16_t output[16];
        EXPECT_EQ(GmNameCheckEmail(output, c.address, c.options), c.error)
            << testing::PrintToString(std::u16string(c.address));
        EXPECT_EQ(std::u16string(output), c.shown);
    }
    EXPECT_FALSE(GmPasswordIsLongEnough(u"123456"));
    EXPECT_TRUE(GmPasswordIsLongEnough(u"1234567"));
}

TEST(GmChatText, RefusesScriptsThatARegionCanNotShow)
{
    const struct
    {
        const char16_t* line;
        uint32_t region;
        bool allowAll;
        const char16_t* shown;
        uint32_t problems;
    } cases[] = {
        {u"hi かな", 0, false, u"hi ##", GM_CHAT_OTHER_SCRIPT},
        {u"hi かな", 0, true, u"hi かな", 0},
        {u"hi かな", 4, false, u"hi かな", 0},
        {u"a\u0001b", 7, false, u"a#b", GM_CHAT_NO_TEXT},
        {u"一", 5, false, u"一", 0},
        {u"一", 99, false, u"#", GM_CHAT_OTHER_SCRIPT},
        {u"123456789", 0, false, u"1234567", GM_CHAT_TOO_LONG},
    };
    for (const auto& c : cases)
    {
        char16_t output[8];
        const GmChatResult result = GmChatTextFilter(output, c.line, c.region, c.allowAll);
        EXPECT_EQ(std::u16string(output), c.shown);
        EXPECT_EQ(result.problems, c.problems);
        EXPECT_EQ(result.error, c.problems ? GM_TEXT_CHAT_REFUSED : GM_TEXT_OK);
    }
}
