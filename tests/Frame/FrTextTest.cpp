#include "Frame/FrameFixture.h"

#include "Graphics/Core/GrFont.h"
#include "Text/LangApi.h"
#include "Text/TextFixture.h"

#include <vector>

namespace
{
// Frames and texts. English ones are there; German ones come with Arrive.
class FrText : public TextTest
{
protected:
    FrText()
    {
        FrCreateRoot();
        SetTexts(LANGUAGE_ENGLISH, {u"Bridge", u"Valley"});
        SetTexts(LANGUAGE_GERMAN, {});
    }
    ~FrText() override { FrDestroyRoot(); }

    static void Arrive(std::u16string_view text)
    {
        StoreFile(LANGUAGE_GERMAN, TextWriteRecord(text));
        TextUpdate(0);
    }
};

using FrTextSize = FrameFixture;

// Writes down its texts, and may ask for another one at once.
class Hearer : public CtlInstance
{
public:
    void Hear(const FrTextMsg& in)
    {
        s_heard.push_back(std::to_string(in.cookie) + std::string(in.text, in.text + StrLenW(in.text)));
        if (in.cookie == AGAIN)
            FrTextRequest(Frame(), TextEncodeString(TextId{1}), 0);
    }

    static constexpr uint32_t AGAIN = 7;
    static inline std::vector<std::string> s_heard;
};
constexpr FrRow<Hearer> ROWS[] = {FrOn<FrTextMsg, &Hearer::Hear>};
constinit const FrClass HEARER = {.rows = ROWS};

std::vector<std::string> TakeHeard()
{
    return std::exchange(Hearer::s_heard, {});
}
using Heard = std::vector<std::string>;
}

TEST_F(FrText, RequestsAreAnsweredOnce)
{
    const FrameId frame = FrCreate(FR_ROOT, {.proc = &HEARER}), other = FrCreate(FR_ROOT, {.proc = &HEARER});
    FrTextRequest(frame, TextEncodeString(TextId{0}), Hearer::AGAIN);
    EXPECT_EQ(TakeHeard(), (Heard{"7Bridge", "0Valley"})) << "what is there comes inside the call";

    // Two that replace each other, two of frames that end, and one that stays.
    TextSetLanguage(LANGUAGE_GERMAN);
    FrTextRequest(frame, TextEncodeString(TextId{0}), 1);
    FrTextRequest(frame, TextEncodeString(TextId{0}), 1);
    FrTextRequest(frame, TextEncodeString(TextId{0}), 2);
    FrTextRequest(other, TextEncodeString(TextId{0}), 1);
    FrTextRequest(other, TextEncodeString(TextId{0}), 2);
    FrDestroy(other);
    EXPECT_EQ(TakeHeard(), Heard{});
    Arrive(u"Brücke");
    Heard heard = TakeHeard();
    std::ranges::sort(heard);
    EXPECT_EQ(heard.size(), 2u);
    EXPECT_EQ(heard[0][0], '1');
    EXPECT_EQ(heard[1][0], '2');

    FrTextRequest(other, TextEncodeString(TextId{0}), 1);
    EXPECT_EQ(TakeHeard(), Heard{}) << "it has ended";
}

TEST_F(FrText, LabelsFollowTheLanguage)
{
    const FrameId frame = FrCreate(FR_ROOT, {});
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"");
    FrSetLabel(frame, TextEncodeString(TextId{0}));
    FrSetShortcutText(frame, TextEncodeString(TextId{1}));
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"Bridge");
    EXPECT_EQ(std::u16string_view(FrGetShortcutText(frame)), u"Valley");

    // A label that is set again before its text came shows only the last one.
    TextSetLanguage(LANGUAGE_GERMAN);
    FrSetLabel(frame, TextEncodeString(TextId{0}));
    FrSetFontTable(0, FR_FONT_TABLE_KEEP);
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"");
    EXPECT_EQ(std::u16string_view(FrGetShortcutText(frame)), u"") << "names of keys are others, too";
    TextSetLanguage(LANGUAGE_ENGLISH);
    FrSetLabel(frame, TextEncodeString(TextId{1}));
    Arrive(u"Tal");
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"Valley");

    FrDestroy(frame);
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"");
}

TEST_F(FrTextSize, FollowsTheStyleOfTheFrame)
{
    FrSetScreenSize({1024, 768});
    FrTextStyleDefine(0, {.font = 0, .name = u"small"});
    FrTextStyleDefine(1, {.font = 1, .name = u"large"});
    FrFontDefine(0, 0, 0, {0, 14, 14, {}});
    FrFontDefine(0, 0, 1, {0, 28, 28, {}});
    const FrameId frame = FrCreate(FR_ROOT, {});
    const FrTextLayoutRequest request = {.text = u"Hello", .rect = {10, 0, 400, 100}};
    const FrArea small = FrTextMeasure(frame, request);
    EXPECT_EQ(small.height, FrGetFontHeight(frame));

    FrSetFont(frame, 1);
    EXPECT_EQ(FrGetFontHeight(frame), 2 * small.height);
    EXPECT_FLOAT_EQ(FrTextMeasure(frame, request).width, 2 * small.width);
    const FrameId child = FrCreate(frame, {});
    EXPECT_EQ(FrGetFontHeight(child), 2 * small.height) << "as its parent has it";

    // An empty text has no size; what has no room is not consumed; a text ends with its terminator.
    EXPECT_EQ(FrTextMeasure(frame, {.text = u"", .rect = request.rect}), FrArea{});
    EXPECT_EQ(FrTextLayout(frame, {.text = u"one\ntwo\nthree", .rect = {0, 0, 400, 58}}, nullptr).consumed, 8u);
    EXPECT_EQ(FrTextLayout(frame, {.text = {u"one\0two", 7}, .rect = request.rect}, nullptr).consumed, 3u);

    GrFontWidths widths;
    EXPECT_EQ(FrTextMeasureWidths(frame, request, widths), 2 * small.width);
    EXPECT_EQ(widths.Of(2), FrTextMeasure(frame, {.text = u"He", .rect = request.rect}).width);
    FrFontRelease();
}
