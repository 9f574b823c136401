#include "Ui/GameControls/UiCtlDlg.h"

#include "Events/ControlEvents.h"
#include "GameControls/SkinsFixture.h"

namespace
{
// A window that the test has dressed.
class Panel : public CtlInstance
{
public:
    void TellMove(const DialogMoved& in) { ControlsWindow::s_heard += in.frame == Frame() ? "moved " : "? "; }
};
constexpr FrRow<Panel> ROWS[] = {FrHear<DialogMoved, &Panel::TellMove>};
constinit const FrClass PANEL = {.rows = ROWS};

class UiCtlDlgTest : public SkinsTest
{
protected:
    static constexpr Rect PLACE = {100, 100, 500, 400};

    FrameId AddDressed(const FrClass& skin, uint32_t flags)
    {
        const FrameId frame = Add(PANEL, PLACE, FR_STYLE_WINDOW);
        FrHandlerPush(frame, &skin, flags);
        FrUpdateRect(frame);
        Show();
        TakeHeard();
        return frame;
    }

    // From the frame's lower left corner.
    static FrZone ZoneAt(FrameId frame, float x, float y)
    {
        return FrSendMessage(frame, FrEdgeHitMsg{{{400, 300}, x, y, FrZone::CLIENT}}).zone;
    }
};
}

TEST_F(UiCtlDlgTest, EscapeClosesWindowsUnlessThePlayerWantsOtherwise)
{
    struct Case
    {
        uint32_t flags;
        bool closes;
    };
    for (const Case& window : std::initializer_list<Case>{
             {0, false}, {UI_CTL_DLG_CLOSE, true}, {UI_CTL_DLG_CLOSE | UI_CTL_DLG_NO_ESCAPE, false}})
    {
        const FrameId frame = AddDressed(UiCtlDlgProc, window.flags);
        Press(KEY_ESCAPE);
        EXPECT_EQ(FrIsValid(frame), !window.closes) << window.flags;
        FrDestroy(frame);
    }

    const FrameId frame = AddDressed(UiCtlDlgProc, UI_CTL_DLG_CLOSE);
    PrStoreFlag(PR_FLAG_ESCAPE_KEEPS_WINDOWS, 1, PrSave::NO);
    Press(KEY_ESCAPE);
    EXPECT_TRUE(FrIsValid(frame));
    PrStoreFlag(PR_FLAG_ESCAPE_KEEPS_WINDOWS, 0, PrSave::NO);
    Press(KEY_ESCAPE);
    EXPECT_FALSE(FrIsValid(frame));
}

TEST_F(UiCtlDlgTest, TheMouseFindsWhatItCanDoWithAWindow)
{
    struct Case
    {
        const FrClass& skin;
        uint32_t flags;
        float x, y;
        FrZone zone;
    };
    constexpr uint32_t BOTH = UI_CTL_DLG_WIDTH | UI_CTL_DLG_HEIGHT;
    for (const Case& point : std::initializer_list<Case>{
             {UiCtlDlgProc, 0, 200, 295, FrZone::CLIENT},
             {UiCtlDlgProc, UI_CTL_DLG_CAPTION, 200, 295, FrZone::CAPTION},
             {UiCtlDlgProc, BOTH, 200, 295, FrZone::CAPTION},
             {UiCtlDlgProc, BOTH, 390, 10, FrZone::BOTTOM_RIGHT},
             {UiCtlDlgProc, UI_CTL_DLG_WIDTH, 390, 10, FrZone::RIGHT},
             {UiCtlDlgProc, UI_CTL_DLG_HEIGHT, 390, 10, FrZone::BOTTOM},
             {UiCtlDlgProc, UI_CTL_DLG_CAPTION | UI_CTL_DLG_CLOSE, 385, 290, FrZone::CLOSE},
             {UiCtlDlgProc, UI_CTL_DLG_CLOSE, 385, 290, FrZone::CLOSE},
             {UiCtlTipProc, 1, 385, 285, FrZone::CLOSE},
             {UiCtlTipProc, 0, 385, 285, FrZone::CLIENT},
             {UiCtlHintProc, UI_CTL_HINT_CLOSE, 390, 280, FrZone::CLOSE},
             {UiCtlHintProc, UI_CTL_HINT_CLOSE, 390, 295, FrZone::CLIENT},
         })
        EXPECT_EQ(ZoneAt(AddDressed(point.skin, point.flags), point.x, point.y), point.zone)
            << point.flags << " at " << point.x;
}

TEST_F(UiCtlDlgTest, AMoveIsToldOnceAtItsEnd)
{
    for (const bool isTold : {true, false})
    {
        const FrameId frame =
            AddDressed(UiCtlDlgProc, UI_CTL_DLG_CAPTION | (isTold ? 0 : uint32_t{UI_CTL_DLG_KEEPS_STILL}));
        Move(300, 390);
        Down();
        Move(320, 390);
        Move(330, 380);
        EXPECT_EQ(TakeHeard(), "");
        Up();
        EXPECT_EQ(TakeHeard(), isTold ? "moved " : "");
        FrDestroy(frame);
    }
}

TEST_F(UiCtlDlgTest, OfSeveralPanelsTheFirstOneCounts)
{
    EXPECT_EQ(FrGetMargins(AddDressed(UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER | UI_CTL_FRAME_ART_LIGHT)).y0, 0);
    EXPECT_EQ(FrGetMargins(AddDressed(UiCtlFrameArtProc, UI_CTL_FRAME_ART_LIGHT | UI_CTL_FRAME_ART_RAISED)).y0, 9);
    EXPECT_EQ(FrGetMargins(AddDressed(UiCtlFrameArtProc, 0)).y0, 4);
}

TEST_F(UiCtlDlgTest, OnlyTheWayInAndOutFades)
{
    Move(50, 50);
    const FrameId frame = AddDressed(UiCtlFadeHoverProc, 0);
    const FrameId inner = FrCreate(frame, {.proc = &PANEL});
    FrSetPlacement(inner, {0, 0, 100, 100});
    const auto settle = []
    {
        constexpr float LONG = 1;
        FrLayoutPending();
        FrContentUpdate(LONG);
    };
    settle();
    EXPECT_FLOAT_EQ(FrGetAlpha(frame), 0.7f);
    Move(400, 300);
    settle();
    EXPECT_FLOAT_EQ(FrGetAlpha(frame), 1);
    Move(150, 150);
    FrContentUpdate(0.01f);
    EXPECT_FLOAT_EQ(FrGetAlpha(frame), 1);
    Move(50, 50);
    settle();
    EXPECT_FLOAT_EQ(FrGetAlpha(frame), 0.7f);
}
