#include "Ui/Frame/FrInt.h"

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

// Writes down its texts, and may ask for another one at once.
class Hearer : public CtlInstance
{
public:
    void Hear(const FrTextMsg& in)
    {
        s_heard.push_back(std::to_string(in.cookie) + std::string(in.text, in.text + StrLenW(in.text)));
        if (in.cookie == AGAIN)
            FrTextRequest(Frame(), TextEncodeString(1), 0);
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
    FrTextRequest(frame, TextEncodeString(0), Hearer::AGAIN);
    EXPECT_EQ(TakeHeard(), (Heard{"7Bridge", "0Valley"})) << "what is there comes inside the call";

    // Two that replace each other, two of frames that end, and one that stays.
    TextSetLanguage(LANGUAGE_GERMAN);
    FrTextRequest(frame, TextEncodeString(0), 1);
    FrTextRequest(frame, TextEncodeString(0), 1);
    FrTextRequest(frame, TextEncodeString(0), 2);
    FrTextRequest(other, TextEncodeString(0), 1);
    FrTextRequest(other, TextEncodeString(0), 2);
    FrDestroy(other);
    EXPECT_EQ(TakeHeard(), Heard{});
    Arrive(u"Brücke");
    Heard heard = TakeHeard();
    std::ranges::sort(heard);
    EXPECT_EQ(heard.size(), 2u);
    EXPECT_EQ(heard[0][0], '1');
    EXPECT_EQ(heard[1][0], '2');

    FrTextRequest(other, TextEncodeString(0), 1);
    EXPECT_EQ(TakeHeard(), Heard{}) << "it has ended";
}

TEST_F(FrText, LabelsFollowTheLanguage)
{
    const FrameId frame = FrCreate(FR_ROOT, {});
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"");
    FrSetLabel(frame, TextEncodeString(0));
    FrSetShortcutText(frame, TextEncodeString(1));
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"Bridge");
    EXPECT_EQ(std::u16string_view(FrGetShortcutText(frame)), u"Valley");

    // A label that is set again before its text came shows only the last one.
    TextSetLanguage(LANGUAGE_GERMAN);
    FrSetLabel(frame, TextEncodeString(0));
    FrSetFontTable(0, FR_FONT_TABLE_KEEP);
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"");
    TextSetLanguage(LANGUAGE_ENGLISH);
    FrSetLabel(frame, TextEncodeString(1));
    Arrive(u"Tal");
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"Valley");

    FrDestroy(frame);
    EXPECT_EQ(std::u16string_view(FrGetLabel(frame)), u"");
}
