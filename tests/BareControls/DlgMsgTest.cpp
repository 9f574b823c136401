#include "Ui/BareControls/DlgMsg.h"

#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlBtn.h"

using DlgMsgTest = ControlsTest;

namespace
{
constexpr Rect PLACE = {0, 0, 400, 200};

// Knows what windows learn of a box.
std::string Describe(const FrNotifyMsg& in)
{
    if (const auto* note = in.As<DlgMsgAnswered>())
        return std::to_string(static_cast<uint32_t>(note->button));
    return "";
}
}

TEST_F(DlgMsgTest, EnterAndEscapeAnswerWhateverButtonsThereAre)
{
    constexpr uint32_t CANCEL = 7, NO = 9, OK = 10, YES = 11;
    struct Case
    {
        uint32_t style, enter, escape;
    };
    for (const Case& box : std::initializer_list<Case>{
             {DLG_MSG_OK | DLG_MSG_CANCEL, OK, CANCEL},
             {DLG_MSG_YES | DLG_MSG_NO | DLG_MSG_CANCEL, YES, CANCEL},
             {DLG_MSG_YES | DLG_MSG_NO, YES, NO},
             {DLG_MSG_OK, OK, OK},
             {DLG_MSG_YES, CANCEL, CANCEL},
             {0, CANCEL, CANCEL},
         })
        for (const uint32_t key : {KEY_ENTER, KEY_ESCAPE})
        {
            std::string answer;
            ControlsWindow::s_onNote = [&](const FrNotifyMsg& in) { answer += Describe(in); };
            const FrameId frame = Add(DlgMsgProc, PLACE, box.style);
            Press(key);
            EXPECT_EQ(answer, std::to_string(key == KEY_ENTER ? box.enter : box.escape)) << box.style;
            EXPECT_FALSE(FrIsValid(frame));
        }
}

TEST_F(DlgMsgTest, ItStaysWhenItIsTold)
{
    const FrameId box = Add(DlgMsgProc, PLACE, DLG_MSG_OK | DLG_MSG_CANCEL | DLG_MSG_STAYS);
    Press(KEY_ESCAPE);
    Press(KEY_ENTER);
    EXPECT_EQ(TakeHeard(), "0DlgMsgAnswered 0DlgMsgAnswered");
    EXPECT_TRUE(FrIsValid(box));
}

TEST_F(DlgMsgTest, ItsCheckBoxAndItsLinksAreNoAnswer)
{
    const FrameId box = Add(DlgMsgProc, PLACE, DLG_MSG_OK | DLG_MSG_CHECK_BOX);
    FrSendMessage(box, DlgMsgCheckMsg{true});
    EXPECT_TRUE(FrSendMessage(box, DlgMsgGetCheckedMsg{}).isChecked);
    EXPECT_EQ(TakeHeard(), "");
    constexpr uint32_t CHECK_BOX = 3;
    FrSendMessage(FrGetChild(box, CHECK_BOX), CtlBtnClickMsg{});
    EXPECT_EQ(TakeHeard(), "0CtlChecked-");
    constexpr uint32_t TEXT = 1;
    FrNotifyParent(FrGetChild(box, TEXT), CtlLinkClicked{7});
    EXPECT_EQ(TakeHeard(), "0CtlLinkClicked");
    EXPECT_TRUE(FrIsValid(box));
}

// Whoever owns the box may end it as soon as he has the answer.
TEST_F(DlgMsgTest, ItsParentMayEndItFirst)
{
    const FrameId box = Add(DlgMsgProc, PLACE, DLG_MSG_OK);
    ControlsWindow::s_onNote = [](const FrNotifyMsg& in) { FrDestroy(in.frame); };
    Press(KEY_ENTER);
    EXPECT_FALSE(FrIsValid(box));
}

TEST_F(DlgMsgTest, ItHasRoomForItsParts)
{
    const auto measure = [&](uint32_t style)
    {
        const FrameId box = Add(DlgMsgProc, PLACE, style);
        const FrArea size = FrMeasure(box);
        FrDestroy(box);
        return size;
    };
    EXPECT_EQ(measure(DLG_MSG_OK), (FrArea{330, 130}));
    constexpr float BUTTON = 120;
    EXPECT_GE(measure(DLG_MSG_YES | DLG_MSG_NO | DLG_MSG_CANCEL).width, 3 * BUTTON);
}
