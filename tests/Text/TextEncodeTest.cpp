#include "Support/CheckRecorder.h"
#include "Text/TextFixture.h"

#include <string>

using std::u16string;
using TextEncode = TextTest;

namespace
{
// Such numbers are never shown: TextMapParams puts texts in their place.
constexpr TextParam PLAYER = {13, TextParam::Form::NUMBER, 70000, nullptr};

// Neither kind of text passes for the other, nor a text's number for a count.
static_assert(!std::is_convertible_v<const char16_t*, CodedText> && !std::is_invocable_v<decltype(Str1), PlainText>);
static_assert(!std::is_invocable_v<decltype(Lit1), CodedText> && !std::is_invocable_v<decltype(Num1), TextId>);
}

TEST_F(TextEncode, WritesNumbersAndParametersAsWords)
{
    const struct
    {
        CodedText coded;
        u16string expected;
    } cases[] = {
        {Coded(0), u"\x100"},
        {Coded(32511), u"\x7FFF"},
        {Coded(32512), u"\x8101\x100"},
        {Coded(70000), u"\x8102\x1470"},
        {Coded(0xFFFFFFFF), u"\x8104\x8908\x8FF"},
        {Coded(5, {Num1(0), PLAYER}), u"\x105\x101\x100\x10D\x8102\x1470"},
        {Coded(5, {Lit1(u"a[b]\\"), Lit2(u"")}), u"\x105\x107"
                                                 u"a\\[b\\]\\\\\x1\x108\x1"},
        {Coded(5, {Str3(Coded(5))}), u"\x105\x10C\x105\x1"},
        {TextEncodeFromCoded(CodedText(u"\x8101\x100\x8101\x102\x103"), {Num1(2)}),
         u"\x8101\x100\x8101\x102\x101\x102"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(u16string(c.coded), c.expected);
}

TEST_F(TextEncode, PlayersTextNeverBreaksAString)
{
    const u16string coded(Coded(5, {Lit1(u"a\tb\nc\x1\x1F")}));
    EXPECT_EQ(coded, u"\x105\x107"
                     u"a b\nc  \x1");
    EXPECT_TRUE(TextIsCoded(coded.c_str()));
}

TEST_F(TextEncode, JoinsStrings)
{
    const CodedText five(u"\x105");
    const CodedText literal(u"\x3hi\x1");
    const struct
    {
        CodedText coded;
        u16string expected;
    } cases[] = {
        {TextEncodeAppend(five, TextId{6}), u"\x105\x2\x106"},
        {TextEncodeAppend(nullptr, TextId{6}), u"\x106"},
        {TextConcat(five, five), u"\x105\x2\x105"},
        {TextConcat(nullptr, five), u"\x105"},
        {TextConcat(five, literal), u"\x105\x3hi\x1"},
        {TextConcat(five, CodedText(u"\x2\x106")), u"\x105\x2\x106"},
        {TextJoin(five, TextId{6}, five), u"\x105\x2\x106\x2\x105"},
        {TextJoin(nullptr, TextId{6}, five), u"\x105"},
        {TextJoin(five, TextId{6}, nullptr), u"\x105"},
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(u16string(c.coded), c.expected);
        EXPECT_TRUE(TextIsCoded(c.coded));
    }

    TextBuffer buffer;
    TextBufferAppendCoded(buffer, five);
    TextBufferAppendString(buffer, TextId{6}, {Num1(1)});
    EXPECT_EQ(u16string(buffer.Data()), u"\x105\x2\x106\x101\x101");
    EXPECT_EQ(u16string(TextBufferSetString(buffer, TextId{7})), u"\x107");
    EXPECT_EQ(buffer.Count(), 2u);
}

TEST_F(TextEncode, NothingUnsoundIsLetOut)
{
    CheckRecorder checks;
    const CodedText unsound(u"\x105\x9");
    const CodedText results[] = {
        Coded(5, {Str1(unsound)}),
        TextEncodeAppend(unsound, TextId{0}),
        TextConcat(TextId{5}, CodedText(u"\x2\x2")),
        TextConcat(TextId{5}, nullptr),
        TextEncodeFromCoded(CodedText(u"\x8101"), {}),
    };
    EXPECT_EQ(checks.Take(), std::size(results));
    for (const CodedText result : results)
        EXPECT_EQ(u16string(result), u"\x100");

    EXPECT_EQ(u16string(Coded(5, {Lit1(nullptr)})), u"\x105\x107\x1");
    EXPECT_EQ(u16string(Coded(5, {Str1(nullptr)})), u"\x105\x10A\x1");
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
    const auto nameOf = [](uint32_t number) -> CodedText
    { return number == 7 ? Coded(8, {Lit1(u"Ann")}) : CodedText(number == 9 ? u"\x9" : nullptr); };

    // In nested strings too; other numbers and texts stay.
    EXPECT_EQ(u16string(TextMapParams(CodedText(u"\x105\x101\x107\x10E\x107\x10B\x106\x10D\x108\x1"), nameOf)),
              u"\x105\x101\x107\x10B\x108\x107"
              u"Ann\x1\x1\x10B\x106\x107\x1\x1");
    EXPECT_EQ(u16string(TextMapParams(CodedText(u"\x105\x10D\x109"), nameOf)),
              u"\x100");     // a name that is no string
}

TEST_F(TextEncode, NeverNamesATextThatIsStoredEnciphered)
{
    const uint32_t mask[] = {0, 1 << 3};
    TextSetEncryptedMask(36, mask);
    EXPECT_EQ(u16string(Coded(35)), u"\x100");
    EXPECT_EQ(u16string(Coded(34)), u"\x122");
    EXPECT_EQ(u16string(TextEncodeFromCoded(CodedText(u"\x123"), {})),
              u"\x123");     // what servers send is taken as it is

    CheckRecorder checks;
    TextSetEncryptedMask(35, mask);
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_EQ(u16string(Coded(35)), u"\x123");
}

TEST_F(TextEncode, StringsLastUntilTheScratchBuffersAreReleased)
{
    const char16_t* first = Coded(1);
    for (uint32_t text = 2; text < 30; ++text)
        Coded(text);
    EXPECT_EQ(u16string(first), u"\x101");
    TextReleaseScratch();
    EXPECT_EQ(Coded(77), first);     // the same buffer again
}
