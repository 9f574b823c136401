#include "Ui/BareControls/CtlBtn.h"
#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlTextBtn.h"

using CtlBtnTest = ControlsTest;

namespace
{
// A button from (0, 0) to (100, 100), and free room beside it.
constexpr Rect PLACE = {0, 0, 100, 100};
constexpr float IN = 50, OUT = 150;

FrKeyDownMsg KeyDown(uint32_t key, bool isBound = false)
{
    return {{key, false, 0, isBound}};
}
}

TEST_F(CtlBtnTest, AClickIsAPressAndAReleaseOnTheButton)
{
    for (const FrClass* proc : {&CtlBtnProc, &CtlTextBtnProc})
    {
        const FrameId button = Add(*proc, PLACE);
        const std::string clicked = std::to_string(FrGetChildId(button)) + "CtlClicked";
        const auto clicks = [&]
        {
            const std::string heard = TakeHeard();
            return heard.find(clicked) != std::string::npos;
        };
        Click(IN, IN);
        EXPECT_TRUE(clicks());
        Move(IN, IN);
        Down();
        Move(OUT, IN);
        Up();
        EXPECT_FALSE(clicks());
        Move(IN, IN);
        Down();
        Move(OUT, IN);
        Move(IN, IN);
        EXPECT_FALSE(clicks());
        Up();
        EXPECT_TRUE(clicks());

        FrEnable(button, 0);
        Click(IN, IN);
        EXPECT_FALSE(clicks());
        FrDestroy(button);
    }
}

TEST_F(CtlBtnTest, SomeClickWithThePress)
{
    Add(CtlBtnProc, PLACE, CTL_BTN_ON_PRESS);
    Move(IN, IN);
    Down();
    EXPECT_EQ(TakeHeard(), "0CtlClicked");
    Up();
    EXPECT_EQ(TakeHeard(), "");
}

TEST_F(CtlBtnTest, OnlyTheUserTellsThatAButtonIsChecked)
{
    const FrameId button = Add(CtlBtnProc, PLACE, CTL_BTN_CHECK);
    FrEnable(button, 0);
    CtlBtnSetChecked(button, true);
    EXPECT_TRUE(CtlBtnIsChecked(button));
    EXPECT_EQ(TakeHeard(), "");
    FrEnable(button, 1);
    Click(IN, IN);
    EXPECT_FALSE(CtlBtnIsChecked(button));
    EXPECT_EQ(TakeHeard(), "0CtlChecked- 0CtlClicked");

    Move(IN, IN);
    Down();
    FrSendMessage(button, CtlBtnClickMsg{});
    EXPECT_EQ(TakeHeard(), "") << "it is held down";
    EXPECT_TRUE(CtlBtnIsPressed(button));
}

TEST_F(CtlBtnTest, OfEachGroupOneRadioButtonIsChecked)
{
    constexpr uint32_t FIRST = CTL_BTN_RADIO | CTL_BTN_FIRST;
    FrameId buttons[5];
    for (uint32_t i = 0; i < std::size(buttons); ++i)
    {
        const float x = static_cast<float>(i) * 100;
        buttons[i] = Add(CtlBtnProc, {x, 0, x + 100, 100}, i % 3 == 0 ? FIRST : uint32_t{CTL_BTN_RADIO});
    }
    const auto checked = [&]
    {
        std::string text;
        for (const FrameId button : buttons)
            text += CtlBtnIsChecked(button) ? '1' : '0';
        return text;
    };
    for (const FrameId button : buttons)
        CtlBtnSetChecked(button, true);
    Click(250, 50);
    EXPECT_EQ(checked(), "00111");
    Click(50, 50);
    EXPECT_EQ(checked(), "10011");
    Click(450, 50);
    EXPECT_EQ(checked(), "10001");
}

// The focus brings a button every key, but Tab and Shift must not click it.
TEST_F(CtlBtnTest, FewKeysClickAFocusedButtonAndBoundOnesAlways)
{
    const FrameId button = Add(CtlBtnProc, PLACE);
    for (const uint32_t key : {KEY_ENTER, KEY_PAD_ENTER, KEY_SPACE})
    {
        FrSendMessage(button, KeyDown(key));
        EXPECT_EQ(TakeHeard(), "0CtlClicked") << key;
    }
    for (const uint32_t key : {KEY_TAB, KEY_SHIFT, KEY_A})
    {
        FrSendMessage(button, KeyDown(key));
        EXPECT_EQ(TakeHeard(), "") << key;
        FrSendMessage(button, KeyDown(key, true));
        EXPECT_EQ(TakeHeard(), "0CtlClicked") << key;
    }
}

TEST_F(CtlBtnTest, KeysOfStyleAndLabelClickAButtonWithAndWithoutTheFocus)
{
    constexpr uint32_t ALT = 1, NONE = 0;
    const FrameId button = Add(CtlBtnProc, PLACE, CTL_BTN_CANCEL | FR_STYLE_TAB_STOP);
    const auto clicks = [](uint32_t key, uint32_t modifiers)
    {
        Press(key, modifiers);
        return TakeHeard() == "0CtlClicked";
    };
    CtlBtnSetPlainText(button, u"a__b _save");
    for (const FrameId focus : {FrameId{}, button})
    {
        FrSetKeyFocus(focus);
        EXPECT_TRUE(clicks(KEY_ESCAPE, NONE));
        EXPECT_TRUE(clicks('S', NONE));
        EXPECT_TRUE(clicks('S', ALT));
        EXPECT_FALSE(clicks('B', NONE));
    }
    CtlBtnSetText(button, Coded(0));
    TakeHeard();
    EXPECT_FALSE(clicks('S', ALT));
    CtlBtnSetPlainText(button, u"_Ö");
    EXPECT_FALSE(clicks('S', ALT));
}

TEST_F(CtlBtnTest, AFlashingButtonDimsAndStopsInFullLight)
{
    const FrameId button = Add(CtlBtnProc, PLACE);
    const auto isDim = [&] { return (CtlGetState(button) & CTL_FLASHING) != 0; };
    FrSendMessage(button, CtlBtnFlashMsg{0.5f});
    EXPECT_TRUE(isDim());
    FrTimerAdvance(0.6f);
    EXPECT_FALSE(isDim());
    FrTimerAdvance(0.6f);
    EXPECT_TRUE(isDim());
    FrSendMessage(button, CtlBtnFlashMsg{0});
    FrTimerAdvance(0.6f);
    EXPECT_FALSE(isDim());
}

TEST_F(CtlBtnTest, AButtonMayEndInEachOfItsNotes)
{
    for (const uint32_t style : {CTL_BTN_CHECK, CTL_BTN_RADIO})
        for (const bool isAtOnce : {true, false})
        {
            const FrameId button = Add(CtlBtnProc, PLACE, style);
            Add(CtlBtnProc, {200, 0, 300, 100}, style);
            ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
            {
                if (isAtOnce || in.As<CtlClicked>())
                    FrDestroyChildren(m_window);
            };
            Click(IN, IN);
            EXPECT_FALSE(FrIsValid(button));
            ControlsWindow::s_onNote = nullptr;
        }
}
