#include "Support/CheckRecorder.h"
#include "Text/TextFixture.h"

#include <string>

using std::u16string;
using TextEncode = TextTest;

TEST_F(TextEncode, WritesNumbersAndParametersAsWords)
{
    const char16_t inner[] = {0x105, 0};
    const struct
    {
        u16string coded, expected;
    } cases[] = {
        {TextEncodeString(0), u"\x100"},
        {TextEncodeString(32511), u"\x7FFF"},
        {TextEncodeString(32512), u"\x8101\x100"},
        {TextEncodeString(70000), u"\x8102\x1470"},
        {TextEncodeString(0xFFFFFFFF), u"\x8104\x8908\x8FF"},
        {TextEncodeStringArgs(5, {TextNum(1, 0), TextNum(13, 70000)}), u"\x105\x101\x100\x10D\x8102\x1470"},
        {TextEncodeStringArgs(5, {TextLit(7, u"a[b]\\"), TextLit(8, u"")}), u"\x105\x107"
                                                                            u"a\\[b\\]\\\\\x1\x108\x1"},
        {TextEncodeStringArgs(5, {TextCoded(12, inner)}), u"\x105\x10C\x105\x1"},
        {TextEncodeFromCoded(u"\x8101\x100\x8101\x102\x103", {TextNum(1, 2)}), u"\x8101\x100\x8101\x102\x101\x102"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.coded, c.expected);
}

TEST_F(TextEncode, PlayersTextNeverBreaksAString)
{
    const u16string coded = TextEncodeStringArgs(5, {TextLit(7, u"a\tb\nc\x1")});
    EXPECT_EQ(coded, u"\x105\x107"
                     u"a b\nc \x1");
    EXPECT_TRUE(TextIsCoded(coded.c_str()));
}

TEST_F(TextEncode, JoinsStrings)
{
    const char16_t five[] = u"\x105";
    const char16_t literal[] = u"\x3hi\x1";
    const struct
    {
        u16string coded, expected;
    } cases[] = {
        {TextEncodeAppend(five, 6), u"\x105\x2\x106"}, {TextEncodeAppend(u"", 6), u"\x106"},
        {TextConcat(five, five), u"\x105\x2\x105"},    {TextConcat(u"", five), u"\x105"},
        {TextConcat(five, literal), u"\x105\x3hi\x1"}, {TextConcat(five, u"\x2\x106"), u"\x105\x2\x106"},
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(c.coded, c.expected);
        EXPECT_TRUE(TextIsCoded(c.coded.c_str()));
    }

    TextBuffer buffer;
    TextBufferAppendCoded(buffer, five);
    TextBufferAppendStringArgs(buffer, 6, {TextNum(1, 1)});
    EXPECT_EQ(u16string(buffer.Data()), u"\x105\x2\x106\x101\x101");
    EXPECT_EQ(u16string(TextBufferSetString(buffer, 7)), u"\x107");
    EXPECT_EQ(buffer.Count(), 2u);
}

TEST_F(TextEncode, NothingUnsoundIsLetOut)
{
    CheckRecorder checks;
    const char16_t* const results[] = {
        TextEncodeStringArgs(5, {TextCoded(10, u"\x105\x9")}),
        TextEncodeAppend(u"\x105\x9", 0),
        TextConcat(u"\x105", u"\x2\x2"),
        TextConcat(u"\x105", nullptr),
        TextEncodeFromCoded(u"\x8101", {}),
    };
    EXPECT_EQ(checks.Take(), std::size(results));
    for (const char16_t* result : results)
        EXPECT_EQ(u16string(result), u"\x100");

    EXPECT_EQ(u16string(TextEncodeStringArgs(5, {TextLit(7, nullptr)})), u"\x105\x107\x1");
    EXPECT_EQ(u16string(TextEncodeStringArgs(5, {TextNum(7, 1)})), u"\x105");     // a number where text belongs
    EXPECT_EQ(checks.Take(), 2u);
}

TEST_F(TextEncode, KnowsCodedStringsFromOthers)
{
    u16string deep;
    for (int i = 0; i < 1000; ++i)
        deep += u"\x105\x10A";
    deep += u"\x105" + u16string(1000, u'\x1');

    const struct
    {
        u16string text;
        bool isCoded;
    } cases[] = {
        {u"\x105", true},
        {u"\x105\x2\x106\x3text\n\x1\x107", true},
        {u"\x105\x8101\x100\x107two\x1\x10A\x105\x101\x8102\x103\x1", true},
        {u"", false},
        {u"\x2\x105", false},
        {u"\x3text\x1", false},
        {u"text", false},
        {u"\x105\x106", false},       // a second reference without the join word reads as a parameter
        {u"\x105\x3text", false},     // literal text without its end
        {u"\x105\x3\t\x1", false},
        {u"\x105\x1", false},            // ends too early
        {u"\x105\x10A\x105", false},     // a nested string without its end
        {u"\x105\x101", false},
        {u"\x105\x8001", false},
        {u"\x105\x110\x101", false},
        {u"\x105\x2", false},
        {deep, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(TextIsCoded(c.text.c_str()), c.isCoded) << testing::PrintToString(c.text.substr(0, 20));
    EXPECT_FALSE(TextIsCoded(nullptr));
}

TEST_F(TextEncode, ReplacesNumbersOfPlayersByTheirNames)
{
    const auto nameOf = [](uint32_t number) -> const char16_t* {
        return number == 7 ? TextEncodeStringArgs(8, {TextLit(7, u"Ann")}) : number == 9 ? u"\x9" : nullptr;
    };

    // In nested strings too; other numbers and texts stay.
    EXPECT_EQ(u16string(TextMapParams(u"\x105\x101\x107\x10E\x107\x10B\x106\x10D\x108\x1", 13, 15, nameOf)),
              u"\x105\x101\x107\x10B\x108\x107"
              u"Ann\x1\x1\x10B\x106\x107\x1\x1");
    EXPECT_EQ(u16string(TextMapParams(u"\x105\x10D\x109", 13, 15, nameOf)), u"\x100");     // a name that is no string
}

TEST_F(TextEncode, NeverNamesATextThatIsStoredEnciphered)
{
    const uint32_t mask[] = {0, 1 << 3};
    TextSetEncryptedMask(36, mask);
    EXPECT_EQ(u16string(TextEncodeString(35)), u"\x100");
    EXPECT_EQ(u16string(TextEncodeString(34)), u"\x122");
    EXPECT_EQ(u16string(TextEncodeFromCoded(u"\x123", {})), u"\x123");     // what servers send is taken as it is

    CheckRecorder checks;
    TextSetEncryptedMask(35, mask);
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_EQ(u16string(TextEncodeString(35)), u"\x123");
}

TEST_F(TextEncode, StringsLastUntilTheScratchBuffersAreReleased)
{
    const char16_t* first = TextEncodeString(1);
    for (TextId text = 2; text < 30; ++text)
        TextEncodeString(text);
    EXPECT_EQ(u16string(first), u"\x101");
    TextReleaseScratch();
    EXPECT_EQ(TextEncodeString(77), first);     // the same buffer again
}
