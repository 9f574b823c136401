#include "Ui/GameControls/UiCtlBtn.h"

#include "GameControls/SkinsFixture.h"

using UiCtlBtnTest = SkinsTest;

namespace
{
constexpr Rect PLACE = {0, 0, 100, 100};
}

TEST_F(UiCtlBtnTest, OnlyButtonsWithABackgroundHaveABorder)
{
    struct Case
    {
        uint32_t style, flags;
        Rect still, pressed;
    };
    for (const Case& look : std::initializer_list<Case>{
             {0, 0, {}, {}},
             {CTL_BTN_ART, 0, {10, 11, 10, 9}, {11, 10, 9, 10}},
             {CTL_BTN_ART, UI_CTL_BTN_COMPACT, {6, 5, 8, 6}, {6, 4, 8, 7}},
         })
    {
        const FrameId button = Add(UiCtlBtnProc, PLACE, look.style);
        FrHandlerSetFlags(button, &UiCtlBtnProc, look.flags);
        EXPECT_EQ(FrGetMargins(button), look.still);
        Move(50, 50);
        Down();
        EXPECT_EQ(FrGetMargins(button), look.pressed);
        Up();
        FrDestroy(button);
    }
}

TEST_F(UiCtlBtnTest, SomeAreNeverNarrow)
{
    const FrameId button = Add(UiCtlBtnProc, PLACE, CTL_BTN_ART);
    CtlBtnSetPlainText(button, u"a");
    const float narrow = FrMeasure(button).width;
    FrHandlerSetFlags(button, &UiCtlBtnProc, UI_CTL_BTN_120);
    EXPECT_LT(narrow, 120);
    EXPECT_GE(FrMeasure(button).width, 120);
}

TEST_F(UiCtlBtnTest, AnExpanderChangesWithThePress)
{
    Add(UiCtlBtnExpandProc, PLACE);
    Move(50, 50);
    Down();
    EXPECT_EQ(TakeHeard(), "0CtlChecked+ 0CtlClicked");
    Up();
    EXPECT_EQ(TakeHeard(), "");
}

// What it is told goes to the button in it, and what that one tells to the parent.
TEST_F(UiCtlBtnTest, AButtonInAFrameSpeaksForItself)
{
    const FrameId frame = Add(UiCtlTipButtonProc, PLACE, CTL_BTN_CHECK);
    CtlBtnSetChecked(frame, true);
    EXPECT_TRUE(CtlBtnIsChecked(frame));
    EXPECT_EQ(TakeHeard(), "");
    Click(50, 50);
    EXPECT_EQ(TakeHeard(), "0CtlChecked- 0CtlClicked");
    FrEnable(frame, 0);
    Click(50, 50);
    EXPECT_EQ(TakeHeard(), "");
}
