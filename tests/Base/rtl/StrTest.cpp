#include "Base/rtl/Str.h"

#include "Base/rtl/Array.h"

#include <gtest/gtest.h>

#include <cinttypes>
#include <cmath>
#include <cstdio>
#include <limits>
#include <string>

namespace
{
std::u16string Widen(const std::string& text)
{
    return {text.begin(), text.end()};
}

std::string Narrow(const std::u16string& text)
{
    return {text.begin(), text.end()};
}

// What both widths make of a format that they share; a difference between them shows as two results.
template <typename... Args>
std::string Format(const char* format, Args... args)
{
    char narrow[2000];
    char16_t wide[2000];
    const std::u16string wideFormat = Widen(format);
    const size_t length = StrPrintfA(narrow, 2000, format, args...);
    EXPECT_EQ(length, std::string(narrow).size());
    StrPrintfW(wide, 2000, wideFormat.c_str(), args...);
    const std::string other = Narrow(wide);
    return other == narrow ? narrow : narrow + (" | " + other);
}

template <typename Value>
void ExpectLikeTheCLibrary(const char* format, const char* libraryFormat, std::initializer_list<Value> values)
{
    for (const Value value : values)
    {
        char expected[2000];
        std::snprintf(expected, sizeof(expected), libraryFormat, value);
        EXPECT_EQ(Format(format, value), expected) << format << " of " << value;
    }
}
}

TEST(StrFormat, WritesNumbersLikeTheCLibrary)
{
    for (const char* format : {"%d", "%i", "%5d|", "%-5d|", "%05d", "%+d", "% d", "%.3d", "%8.3d", "%08.3d", "%.0d"})
        ExpectLikeTheCLibrary<int32_t>(format, format, {0, 1, -1, 42, -12345, INT32_MAX, INT32_MIN});
    for (const char* format :
         {"%u", "%x", "%X", "%#x", "%#X", "%08x", "%#08x", "%#10x|", "%-#10x|", "%o", "%#o", "%.0x"})
        ExpectLikeTheCLibrary<uint32_t>(format, format, {0, 1, 8, 0xBEEF, UINT32_MAX});
    ExpectLikeTheCLibrary<uint64_t>("%I64x", "%" PRIx64, {0, UINT64_MAX});
    ExpectLikeTheCLibrary<int64_t>("%lld", "%" PRId64, {INT64_MIN, INT64_MAX});
    ExpectLikeTheCLibrary<uint64_t>("%zu", "%zu", {UINT64_MAX});

    const double infinity = std::numeric_limits<double>::infinity();
    for (const char* format :
         {"%f", "%.0f", "%.2f", "%9.3f|", "%-9.1f|", "%09.1f", "%+f", "%e", "%.3E", "%g", "%G", "%.3g", "%.0g"})
        ExpectLikeTheCLibrary<double>(
            format, format, {0.0, -0.0, 0.5, 1.5, -2.675, 1e-5, 123456789.0, 1e300, 5e-324, infinity, -infinity});
}

TEST(StrFormat, TakesTextOfBothWidths)
{
    char narrow[64];
    char16_t wide[64];
    StrPrintfA(narrow, 64, "%s %S %hs %ls", "a", u"b", "c", u"d");
    EXPECT_STREQ(narrow, "a b c d");
    StrPrintfW(wide, 64, u"%s %S %hs %ls", u"a", "b", "c", u"d");
    EXPECT_EQ(std::u16string(wide), u"a b c d");

    StrPrintfW(wide, 64, u"%5.2s|%-4s|%.*s|%c", u"abc", u"\u20AC", 1, u"xyz", u'\u4E00');
    EXPECT_EQ(std::u16string(wide), u"   ab|\u20AC   |x|\u4E00");
    StrPrintfA(narrow, 64, "%S \xE9", u"\u00E9\u20AC");     // what has no byte of its own shows as a question mark
    EXPECT_STREQ(narrow, "\xE9? \xE9");

    EXPECT_EQ(Format("%*d|%-*d|%.*f", 4, 7, -4, 7, 1, 2.25), "   7|7   |2.2");
    EXPECT_EQ(Format("%p", reinterpret_cast<void*>(0xABCDE)), "00000000000ABCDE");
    EXPECT_EQ(Format("100%%"), "100%");
    EXPECT_EQ(Format("%d %y %s", 5), "5 %y %s");
}

TEST(StrFormat, CutsWhatIsTooLong)
{
    char buffer[] = "????????";
    EXPECT_EQ(StrPrintfA(buffer, 4, "%d", 12345), 3u);
    EXPECT_EQ(std::string(buffer, 8), std::string("123\0????", 8));
    EXPECT_EQ(StrPrintfA(buffer, 4, "%100d%s", 1, "x"), 3u);
    EXPECT_STREQ(buffer, "   ");
    EXPECT_EQ(StrPrintfA(buffer, 1, "%s", "x"), 0u);
    EXPECT_EQ(StrPrintfA(nullptr, 0, "%s", "x"), 0u);
}

TEST(StrFormat, AddsToGrowableStringsWhateverTheLength)
{
    const std::u16string longText(1000, u'x');
    Array<char16_t> text;
    StrArrayPrintfW(text, u"%s|", longText.c_str());
    StrArrayPrintfW(text, u"%d", 7);
    EXPECT_EQ(std::u16string(text.Data()), longText + u"|7");
    EXPECT_EQ(text.Count(), 1003u);

    Array<char> exact;     // as long as the first room that is tried, with and without the terminator
    for (const size_t length : {127u, 128u})
    {
        exact.Clear();
        StrArrayPrintfA(exact, "%s", std::string(length, 'y').c_str());
        EXPECT_EQ(std::string(exact.Data()), std::string(length, 'y'));
    }
}

TEST(Str, KeepsWithinBuffers)
{
    const struct
    {
        size_t n;
        std::u16string copied, appended;
    } cases[] = {{0, u"??????", u"??????"}, {1, u"", u""}, {4, u"abc", u"??a"}, {7, u"abcdef", u"??abcd"}};
    for (const auto& c : cases)
    {
        char16_t buffer[8] = u"??????";
        StrCopyW(buffer, u"abcdef", c.n);
        EXPECT_EQ(buffer, c.copied) << c.n;
    }

    char16_t text[8] = u"??";
    EXPECT_EQ(StrAppendW(text, u"abcdef", 7), text + 6);
    EXPECT_EQ(std::u16string(text), u"??abcd");
    char full[] = "abcdef";
    EXPECT_EQ(StrAppendA(full, "xyz", 4), full + 3);
    EXPECT_STREQ(full, "abc");
}

TEST(Str, ComparesAndFinds)
{
    EXPECT_EQ(StrCompareA("\x80", "a"), -1);
    EXPECT_EQ(StrCompareW(u"\u0080", u"a"), 1);
    EXPECT_EQ(StrCompareA("abc", "abd", 2), 0);
    EXPECT_EQ(StrCompareW(u"ab", u"abc"), -1);
    EXPECT_EQ(StrCompareIA("ABC", "abd"), -1);
    EXPECT_EQ(StrCompareIW(u"\u00C4B", u"\u00C4b"), 0);
    EXPECT_NE(StrCompareIW(u"\u00C4", u"\u00E4"), 0);     // only A-Z fold

    const char16_t* text = u"Hello, HELLO";
    EXPECT_EQ(StrFindIW(text, u"Lo"), text + 3);
    EXPECT_EQ(StrFindW(text, u"LO"), text + 10);
    EXPECT_EQ(StrFindW(text, u""), text);
    EXPECT_EQ(StrFindW(text, u"LOL"), nullptr);
    EXPECT_EQ(StrFindW(u"aab", u"ab")[0], u'a');
    EXPECT_EQ(StrFindCharW(text, 0), text + 12);
    EXPECT_EQ(StrFindCharW(text, u'o', 4), nullptr);
    EXPECT_EQ(StrFindLastCharW(text, u'l'), text + 3);
    EXPECT_EQ(StrFindLastCharW(text, 0), nullptr);
}

TEST(Str, HashesAsStoredDataExpects)
{
    EXPECT_EQ(StrHashA(""), 0x325D1EAEu);
    EXPECT_EQ(StrHashA("abc"), 0x34EA71C8u);
    EXPECT_EQ(StrHashW(u"abcd", 3), 0x34EA71C8u);
    EXPECT_EQ(StrHashIW(u"abc"), StrHashW(u"ABC"));
    EXPECT_NE(StrHashA("\xE9"), StrHashW(u"\u00E9"));
}

TEST(Str, LowersLatinLetters)
{
    for (const auto& [upper, lower] : {std::pair{u'A', u'a'},
                                       {u'[', u'['},
                                       {u'\u00C0', u'\u00E0'},
                                       {u'\u00D7', u'\u00D7'},
                                       {u'\u00D8', u'\u00D8'},
                                       {u'\u00DD', u'\u00FD'},
                                       {u'\u00DE', u'\u00DE'}})
        EXPECT_EQ(StrCharToLowerW(upper), lower) << std::hex << int(upper);
}

TEST(Str, ReadsWholeNumbers)
{
    const struct
    {
        const char16_t* text;
        int32_t value;
        uint32_t unsignedValue;
        size_t used;
    } cases[] = {
        {u"42x", 42, 42, 2},
        {u" \t-7", -7, 0u - 7, 4},
        {u"0x1Fg", 31, 31, 4},
        {u"010", 8, 8, 3},
        {u"0x", 0, 0, 1},
        {u"08", 0, 0, 1},
        {u"", 0, 0, 0},
        {u"-", 0, 0, 0},
        {u"2147483648", INT32_MAX, 0x80000000u, 10},
        {u"-2147483649", INT32_MIN, 0x7FFFFFFFu, 11},
        {u"99999999999999999999999", INT32_MAX, UINT32_MAX, 23},
    };
    for (const auto& c : cases)
    {
        const char16_t* end;
        EXPECT_EQ(StrToIntW(c.text, &end), c.value) << Narrow(c.text);
        EXPECT_EQ(end, c.text + c.used) << Narrow(c.text);
        EXPECT_EQ(StrToUintW(c.text, &end), c.unsignedValue) << Narrow(c.text);
    }
    EXPECT_EQ(StrToUintA("ff", nullptr, 16), 255u);
    EXPECT_EQ(StrToUintA("010", nullptr, 10), 10u);
}

TEST(Str, ReadsFloats)
{
    const double huge = std::numeric_limits<double>::infinity();
    const struct
    {
        std::u16string text;
        double value;
        size_t used;
    } cases[] = {
        {u" +1.5e3x", 1500, 7},
        {u"-.25", -0.25, 4},
        {u"5.", 5, 2},
        {u"1e", 1, 1},
        {u"1e+", 1, 1},
        {u".", 0, 0},
        {u"nan", 0, 0},     // only digits are numbers, whoever typed them
        {u"inf", 0, 0},
        {u"1e999", huge, 5},
        {u"-1e999", -huge, 6},
        {u"1e-999", 0, 6},
        {u"1e99999999999999999999", huge, 22},
        {u"0." + std::u16string(400, u'0') + u"1", 0, 403},
        {u"1" + std::u16string(400, u'0'), huge, 401},
        {u"0e999", 0, 5},
    };
    for (const auto& c : cases)
    {
        const char16_t* end;
        EXPECT_EQ(StrToFloatW(c.text.c_str(), &end), c.value) << Narrow(c.text);
        EXPECT_EQ(end - c.text.c_str(), static_cast<ptrdiff_t>(c.used)) << Narrow(c.text);
    }
}

TEST(Str, SplitsTokens)
{
    const char16_t* cursor = uR"( "a b" c"" "open end)";
    const char16_t* expected[] = {u"a b", u"c", u"", u"open end"};
    char16_t token[16];
    for (const char16_t* text : expected)
    {
        ASSERT_TRUE(StrTokenW(&cursor, token, 16, u" \""));
        EXPECT_EQ(std::u16string(token), text);
    }
    EXPECT_FALSE(StrTokenW(&cursor, token, 16, u" \""));

    cursor = u"abcdef,\"x";
    EXPECT_TRUE(StrTokenW(&cursor, token, 4, u","));
    EXPECT_EQ(std::u16string(token), u"abc");
    EXPECT_TRUE(StrTokenW(&cursor, token, 4, u","));
    EXPECT_EQ(std::u16string(token), u"\"x");
}

TEST(Str, EncodesUtf8WholeCharactersOnly)
{
    const struct
    {
        size_t n;
        std::string bytes;
    } cases[] = {
        {1, ""}, {3, ""}, {4, "\xE2\x82\xAC"}, {6, "\xE2\x82\xAC\xC3\xBC"}, {20, "\xE2\x82\xAC\xC3\xBC!\xED\xA0\xBD"}};
    for (const auto& c : cases)
    {
        char buffer[20];
        EXPECT_EQ(StrToUtf8(buffer, u"\u20AC\u00FC!\xD83D", c.n), c.bytes.size());
        EXPECT_EQ(buffer, c.bytes) << c.n;
    }
}
