#include "Platform/Os/OsStr.h"

#include "Platform/Os/OsAnsi.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <string>

// No code page has all of them.
TEST(OsStr, PlainWindowsShowAllLetters)
{
    constexpr const char16_t* PATH = u"C:\\\u0141\u00F3d\u017A\\\uAC00\\\u3042";
    char shown[64];
    char16_t wide[64];
    OsStrToShown(shown, PATH, std::size(shown));
    OsStrFromShown(wide, shown, std::size(wide));
    EXPECT_EQ(std::u16string(wide), PATH);
}

TEST(OsStr, ConvertsAndCutsWholeCharacters)
{
    constexpr uint32_t WESTERN = 1252, KOREAN = 949, JAPANESE = 932;
    const struct
    {
        uint32_t codePage;
        const char16_t* wide;
        std::string bytes;
    } cases[] = {
        {WESTERN, u"a\u20AC\u00FC", "a\x80\xFC"},
        {KOREAN, u"\uAC00a",
         "\xB0\xA1"
         "a"},
        {JAPANESE, u"\u3042\uFF71", "\x82\xA0\xB1"},
    };
    for (const auto& c : cases)
    {
        char narrow[16];
        char16_t wide[16];
        EXPECT_EQ(OsStrWideToMulti(narrow, c.wide, 16, c.codePage), c.bytes.size());
        EXPECT_EQ(narrow, c.bytes);
        EXPECT_EQ(OsStrMultiToWide(wide, c.bytes.c_str(), 16, c.codePage), std::u16string(c.wide).size());
        EXPECT_EQ(std::u16string(wide), c.wide);
    }

    char narrow[4];
    EXPECT_EQ(OsStrToAnsi(narrow, u"abcdefghij", 4), 3u);
    EXPECT_STREQ(narrow, "abc");
    EXPECT_EQ(OsStrWideToMulti(narrow, u"\uAC00\uAC00", 4, KOREAN), 2u);
    char16_t wide[4] = u"xxx";
    EXPECT_EQ(OsStrToWide(wide, "abcdefghij", 4), 3u);
    EXPECT_EQ(std::u16string(wide), u"abc");
    EXPECT_EQ(OsStrToWide(wide, "z", 0), 0u);
    EXPECT_EQ(wide[0], u'a');

    CheckRecorder checks;
    OsStrToWide(nullptr, "a", 4);
    OsStrToAnsi(narrow, u"a", SIZE_MAX);
    EXPECT_EQ(checks.Take(), 2u);
}

TEST(OsAnsi, GivesSystemMessagesOnOneLine)
{
    constexpr uint32_t FILE_NOT_FOUND = 2;
    char16_t message[200];
    EXPECT_GT(OsAnsiFormatSystemMessage(FILE_NOT_FOUND, 200, message), 5u);
    EXPECT_EQ(std::u16string(message).find_first_of(u"\r\n"), std::u16string::npos);
    EXPECT_EQ(OsAnsiFormatSystemMessage(FILE_NOT_FOUND, 5, message), 4u);
}
