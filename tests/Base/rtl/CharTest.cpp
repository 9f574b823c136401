#include "Base/rtl/Char.h"
#include "Base/rtl/Color.h"
#include "Base/rtl/TokenTable.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>

TEST(Char, TellsScriptsAndLettersApart)
{
    const struct
    {
        char16_t character;
        CharScript script;
        bool letter;
    } cases[] = {
        {0x0000, CharScript::CONTROL, false},
        {u'0', CharScript::ASCII, false},
        {u'z', CharScript::ASCII, true},
        {0x007F, CharScript::NONE, false},
        {0x00A0, CharScript::NONE, false},
        {0x00A1, CharScript::LATIN, false},
        {0x00D7, CharScript::LATIN, true},
        {0x017F, CharScript::LATIN, true},
        {0x0180, CharScript::NONE, false},
        {0x9FA5, CharScript::IDEOGRAPHS, true},
        {0x9FA6, CharScript::NONE, false},
        {0xFF21, CharScript::FULL_WIDTH, true},
        {0xFFE6, CharScript::FULL_WIDTH_SIGNS, false},
        {0xFFFF, CharScript::NONE, false},
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(CharGetScript(c.character), c.script) << std::hex << int(c.character);
        EXPECT_EQ(CharIsLetter(c.character), c.letter) << std::hex << int(c.character);
    }
}

TEST(Char, KnowsTheCharacterSetsOfIdeographs)
{
    // Names that players have were accepted by these.
    const uint8_t first[] = {85, 85, 128, 85, 128, 128, 128, 85, 85, 85, 85, 85, 64, 85, 84, 128};
    for (size_t i = 0; i < std::size(first); ++i)
        EXPECT_EQ(CharGetCjkFlags(static_cast<char16_t>(0x4E00 + i)), first[i]) << i;
    EXPECT_EQ(CharGetCjkFlags(u'\u7535'), CHAR_CJK_SIMPLIFIED);     // simplified form of the next
    EXPECT_EQ(CharGetCjkFlags(u'\u96FB'),
              CHAR_CJK_KOREAN | CHAR_CJK_JAPANESE | CHAR_CJK_TRADITIONAL | CHAR_CJK_SIMPLIFIED_EXTENDED);
    EXPECT_EQ(CharGetCjkFlags(0x4DFF), 0);
    EXPECT_EQ(CharGetCjkFlags(0x9FA6), 0);
}

TEST(TokenTable, FindsNamesWhateverTheirCase)
{
    static const TokenName names[] = {{u"b", 1}, {u"bold", 2}, {u"Color", 3}, {u"end", 4}};
    TokenTable table;
    EXPECT_EQ(TokenTableFind(table, u"b"), TOKEN_NONE);
    TokenTableInit(table, names);
    EXPECT_EQ(TokenTableFind(table, u"BOLD"), 2);
    EXPECT_EQ(TokenTableFind(table, u"cOLOR"), 3);
    EXPECT_EQ(TokenTableFind(table, u"bol"), TOKEN_NONE);
    EXPECT_EQ(TokenTableFind(table, u""), TOKEN_NONE);

    const char16_t* text = u"ENDbold?";
    EXPECT_EQ(TokenTableMatch(table, &text), 4);
    EXPECT_EQ(TokenTableMatch(table, &text), 1);     // listed before "bold"
    EXPECT_EQ(std::u16string(text), u"old?");
    EXPECT_EQ(TokenTableMatch(table, &text), TOKEN_NONE);
    EXPECT_EQ(std::u16string(text), u"old?");

    CheckRecorder checks;
    static const TokenName nameless[] = {{u"", 1}};
    TokenTableInit(table, nameless);
    TokenTableInit(table, {});
    EXPECT_EQ(checks.Take(), 2u);
}

TEST(Color, ConvertsThereAndBack)
{
    const ColorRgb red = ColorHslToRgb({0, 1, 0.5f});
    EXPECT_FLOAT_EQ(red.red, 1);
    EXPECT_NEAR(red.green, 0, 1e-5);
    EXPECT_NEAR(red.blue, 0, 1e-5);

    for (int step = 0; step < 9 * 9 * 9; ++step)
    {
        const ColorRgb color = {float(step / 81) / 8, float(step / 9 % 9) / 8, float(step % 9) / 8};
        const ColorRgb back = ColorHslToRgb(ColorRgbToHsl(color));
        EXPECT_NEAR(back.red, color.red, 1e-5) << step;
        EXPECT_NEAR(back.green, color.green, 1e-5) << step;
        EXPECT_NEAR(back.blue, color.blue, 1e-5) << step;
    }
}

TEST(Color, AveragesUpwards)
{
    const ColorBytes colors[] = {{0, 255, 10}, {1, 255, 20}};
    EXPECT_EQ(ColorAverageRgb(colors), (ColorBytes{1, 255, 15}));
}
