#include "Ui/GameControls/UiTip.h"

#include "Events/ControlEvents.h"
#include "GameControls/SkinsFixture.h"

using UiTipTest = SkinsTest;

namespace
{
struct Place
{
    uint32_t text = 0;
};
uint32_t s_next;     // besides the place's own
CodedText GetText(const Place& place)
{
    return TextEncodeString(TextId{place.text + s_next});
}
CodedText GetTextOfNumber(const uint32_t& place)
{
    return GetText({place});
}
}

TEST_F(UiTipTest, ALongTextIsBrokenByTheWidthOfItsKind)
{
    std::u16string words;
    for (int i = 0; i < 200; ++i)
        words += u"word ";
    const CodedText text = Coded(8, {Lit1(words.c_str())});
    struct Case
    {
        uint32_t style;
        float most;
    };
    constexpr Case CASES[] = {{UI_TIP_NARROW, 200}, {0, 400}, {UI_TIP_WIDE, 500}};
    for (const Case& test : CASES)
    {
        const FrameId tip = Add(UiTipTextProc, {}, test.style, text);
        const Rect margins = FrGetMargins(tip);
        const float width = FrMeasure(tip, {500, 1000}).width;
        EXPECT_LE(width, test.most + margins.x0 + margins.x1);
        EXPECT_GT(width, test.most - 50);
    }
}

TEST_F(UiTipTest, ALivingTextIsAskedForAgain)
{
    for (const bool isNumber : {false, true})
    {
        s_next = 0;
        const FrameId frame = Add(CtlDefProc, {0, 0, 100, 100});
        if (isNumber)
            UiTipSetLive<&GetTextOfNumber, QueueShown>(frame, uint32_t{1});
        else
            UiTipSetLive<&GetText, QueueShown>(frame, Place{1});
        Move(50, 50);
        for (int i = 0; i < 100; ++i)
            FrTimerAdvance(0.1f);
        Show();
        const auto shown = []
        {
            const FrameId tip = FrGetChild(FR_ROOT, FR_TIP_WINDOW);
            return std::u16string(CtlTextMlGetLastPart(FrGetChild(tip, 0)));
        };
        EXPECT_EQ(shown(), u"Valley");
        s_next = 1;
        GamePost(QueueShown{true});
        EXPECT_EQ(shown(), u"Castle");
        FrDestroy(frame);
        Move(300, 300);
    }
}
