#include "Ui/GameControls/UiOptions.h"

#include "Events/ControlEvents.h"
#include "GameControls/PlayFixture.h"
#include "Ui/BareControls/CtlPage.h"
#include "Ui/GameControls/UiCtlPlace.h"

#include <cmath>

namespace
{
std::string s_told;     // 1 for the page of the interface

class Hearer : public CtlInstance
{
public:
    void Hear(const OptionsPageShown& in) { s_told += in.isCustomising ? '1' : '0'; }
};
constexpr FrRow<Hearer> ROWS[] = {FrHear<OptionsPageShown, &Hearer::Hear>};
constinit const FrClass HEARER = {.rows = ROWS};

class UiOptionsTest : public PlayTest
{
protected:
    UiOptionsTest()
    {
        for (const FrClass*& page : g_uiServices.optionsPages)
            page = &SIZED_FRAME;
        FrCreate(FR_ROOT, {.proc = &HEARER});
        PrResetWindowPlacement(PR_WINDOW_OPTIONS);
    }
    ~UiOptionsTest() override { g_uiServices = {}; }

    static FrameId Open(uint32_t style)
    {
        s_told.clear();
        const FrameId window = FrCreate(FR_ROOT, {.proc = &UiOptionsProc, .style = style | FR_STYLE_WINDOW});
        FrSetPlacement(window, {100, 100, 600, 640});
        Show();
        return window;
    }
    static FrameId GetPages(FrameId window) { return FrGetChild(window, 1); }
    static void Choose(FrameId window, uint32_t page)
    {
        FrNotifyParent(FrGetChild(GetPages(window), ~page), CtlClicked{});
    }
};
}

TEST_F(UiOptionsTest, ThePageThatThePlayerChoseComesAgain)
{
    struct Case
    {
        uint32_t style;
        int32_t page;     // that it opens with
        const char* told;
        uint32_t chosen;     // then
    };
    constexpr Case CASES[] = {
        {0, 0, "0", 2},
        {0, 2, "0", 2},
        {UI_OPTIONS_CUSTOMISES, 4, "1", 1},
        {0, 2, "0", 4},
        {0, 4, "1", 3},
        {UI_OPTIONS_REDUCED, 0, "", 0},     // lacks that page
        {UI_OPTIONS_REDUCED, 0, "", 1},
        {UI_OPTIONS_REDUCED, 1, "0", 0},
    };
    for (const Case& test : CASES)
    {
        const FrameId window = Open(test.style);
        EXPECT_EQ(CtlPageGetShown(GetPages(window)), test.page) << &test - CASES;
        EXPECT_EQ(s_told, test.told) << &test - CASES;
        Choose(window, test.chosen);
        FrDestroy(window);
    }
}

TEST_F(UiOptionsTest, ItsPlaceIsKept)
{
    const FrameId window = Open(0);
    FrSetPositionFromTop(window, {40, 60});     // as the mouse moves it
    Show();
    const FrMetrics before = FrGetMetrics(window);
    FrSendMessage(window, FrMoveEndMsg{});
    FrDestroy(window);

    const FrameId next = FrCreate(FR_ROOT, {.proc = &UiOptionsProc, .style = FR_STYLE_WINDOW});
    Show();
    const FrMetrics now = FrGetMetrics(next);
    EXPECT_EQ(now.position.x, before.position.x);
    EXPECT_EQ(now.position.y, before.position.y);
    EXPECT_EQ(now.size, before.size);
}

TEST_F(UiOptionsTest, TooSmallOnesGrowAgain)
{
    const FrameId window = Open(0);
    FrSetPlacement(window, {100, 500, 110, 510});
    FrSendMessage(window, FrResizeEndMsg{});
    FrDestroy(window);

    const FrameId next = FrCreate(FR_ROOT, {.proc = &UiOptionsProc, .style = FR_STYLE_WINDOW});
    Show();
    const FrArea size = FrGetSize(next);
    EXPECT_GT(size.width, 400);
    EXPECT_GT(size.height, 400);
}

// --- The handles of its last page ---

namespace
{
class UiCtlPlaceTest : public PlayTest
{
protected:
    static constexpr PrWindow ROW = PR_WINDOW_PARTY;

    UiCtlPlaceTest()
    {
        PrResetWindowPlacement(ROW);
        m_target = Add(SIZED_FRAME, {100, 100, 300, 200});
        m_handle = FrCreate(
            m_window, {.id = 99, .proc = &UiCtlPlaceProc, .parameter = UiCtlPlaceTarget{FrGetChildId(m_target), ROW}});
        Show();
    }
    static Rect GetRect(FrameId frame)
    {
        const FrMetrics metrics = FrGetMetrics(frame);
        const Vec2 end = metrics.position + Vec2{metrics.size.width, metrics.size.height};
        return {std::round(metrics.position.x), std::round(metrics.position.y), std::round(end.x), std::round(end.y)};
    }
    void Drag(Vec2 from, Vec2 to)
    {
        Move(from.x, from.y);
        Down();
        Move(to.x, to.y);
        Show();
        Up();
        NextFrame();
    }
    static void NextFrame()
    {
        Show();
        FrBroadcast(FrTickMsg{0.1f, 0.1f});
        Show();
    }

    FrameId m_target{}, m_handle{};
};
}

TEST_F(UiCtlPlaceTest, AHandleMovesAndResizesItsWindow)
{
    struct Case
    {
        Vec2 from, to;
        Rect rect;
    };
    constexpr Case CASES[] = {
        {{200, 150}, {250, 170}, {150, 120, 350, 220}},     // moved
        {{150, 220}, {130, 250}, {130, 120, 350, 250}},     // by its upper left corner
        {{350, 185}, {400, 185}, {130, 120, 400, 250}},     // by its right edge
        {{265, 120}, {265, 100}, {130, 100, 400, 250}},
    };
    for (const Case& test : CASES)
    {
        Drag(test.from, test.to);
        EXPECT_EQ(GetRect(m_target), test.rect) << &test - CASES;
        EXPECT_EQ(GetRect(m_handle), test.rect) << &test - CASES;
        PrWindowPlacement placement;
        PrGetWindowPlacement(ROW, &placement);
        EXPECT_NEAR(placement.left, test.rect.x0, 0.1f);
    }
    Press(KEY_UP);
    NextFrame();
    Press(KEY_LEFT);
    NextFrame();
    EXPECT_EQ(GetRect(m_target), (Rect{129, 101, 399, 251}));
    EXPECT_EQ(GetRect(m_handle), (Rect{129, 101, 399, 251}));
    Press(KEY_ESCAPE);
    EXPECT_FALSE(FrHasKeyFocus(m_handle));     // others hear the keys again
}

TEST_F(UiCtlPlaceTest, AHandleFollowsItsWindow)
{
    GamePost(OptionsPageShown{false});
    EXPECT_FALSE(FrIsShown(m_handle));
    GamePost(OptionsPageShown{true});
    FrSetPlacement(m_target, {500, 500, 600, 600});
    PrSetWindowPlacement(ROW, {PR_PLACEMENT_LEFT, 500, 0, 600, 0});     // somebody else has moved it
    NextFrame();
    EXPECT_EQ(GetRect(m_handle), (Rect{500, 500, 600, 600}));
    GamePost(CustomisingEnded{});
    EXPECT_FALSE(FrIsValid(m_handle));
}

TEST_F(UiCtlPlaceTest, AWindowKeepsItsPlaceUntilItIsDragged)
{
    constexpr FrPlacementRecord BESIDE_THE_MIDDLE = {FR_ANCHOR_BOTTOM, -200, 80, 369, 128};
    FrSetPlacementRecord(m_target, BESIDE_THE_MIDDLE);
    PrSetWindowPlacement(ROW, {PR_PLACEMENT_LEFT, 500, 0, 600, 0});
    for (const uint32_t width : {1024u, 768u})
    {
        FrSetScreenSize({width, 768});
        FrRectResetAll();
        NextFrame();
        NextFrame();
        EXPECT_EQ(FrGetPlacementRecord(m_target).anchors, FR_ANCHOR_BOTTOM);
        EXPECT_EQ(GetRect(m_handle), GetRect(m_target));
    }
}
