#include "Ui/BareControls/CtlView.h"

#include "BareControls/ControlsFixture.h"

namespace
{
// Content that needs a certain size: its parameter, and later its user value.
constexpr uint32_t Pack(FrArea size)
{
    return static_cast<uint32_t>(size.width * 10) << 16 | static_cast<uint32_t>(size.height * 10);
}
class Content : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { FrSetUserValue(Frame(), in.Number()); }
    void Measure(FrMeasureMsg& in)
    {
        const uint32_t size = FrGetUserValue(Frame());
        in.needed = {static_cast<float>(size >> 16) / 10, static_cast<float>(size & 0xFFFF) / 10};
    }
    void GetState(CtlStateMsg& in) { in.state = CTL_OPEN; }
};
constexpr FrRow<Content> ROWS[] = {
    FrOn<FrCreateMsg, &Content::Create>,
    FrOn<FrMeasureMsg, &Content::Measure>,
    FrOn<CtlStateMsg, &Content::GetState>,
};
constinit const FrClass CONTENT = {.rows = ROWS};

constexpr float WIDTH = 200, HEIGHT = 100;     // of the view
constexpr float BAR = 12 + 4;                  // takes that much room
constexpr uint32_t BOTH = CTL_VIEW_BAR_RIGHT | CTL_VIEW_BAR_BELOW;

class CtlViewTest : public ControlsTest
{
protected:
    FrameId AddView(FrArea content, uint32_t style)
    {
        return Add(CtlViewProc, {0, 0, WIDTH, HEIGHT}, style, CtlViewContent{&CONTENT, 0, Pack(content)});
    }
    static void Resize(FrameId frame, FrArea needed)
    {
        FrSetUserValue(frame, Pack(needed));
        FrUpdateRect(frame);
        Show();
    }
    static void Wait()
    {
        for (uint32_t i = 0; i < 20; ++i)
            FrBroadcast(FrTickMsg{1 / 60.0f});
        Show();
    }

    static CtlScrollInfo GetX(FrameId view) { return FrSendMessage(view, CtlViewGetXMsg{}); }
    static CtlScrollInfo GetY(FrameId view) { return FrSendMessage(view, CtlViewGetYMsg{}); }

    // Of the content, in the view.
    static Vec2 FindCorner(FrameId view) { return FrMapPoint(CtlViewGetContent(view), {0, 0}, view); }
};
}

TEST_F(CtlViewTest, BarsComeWhenTheContentNeedsThem)
{
    struct Case
    {
        FrArea content;
        uint32_t style;
        bool hasX, hasY;
    };
    constexpr Case CASES[] = {
        {{WIDTH, HEIGHT}, BOTH, false, false},
        {{WIDTH, HEIGHT + 0.1f}, BOTH, false, false},
        {{WIDTH - BAR, HEIGHT + 1}, BOTH, false, true},
        {{WIDTH, HEIGHT + 1}, BOTH, true, true},     // the upright bar leaves too little room
        {{WIDTH + 1, HEIGHT}, BOTH, true, true},     // and so does the lying one
        {{WIDTH + 1, HEIGHT - BAR}, BOTH, true, false},
        {{WIDTH + 1, HEIGHT + 1}, CTL_VIEW_BAR_LEFT, false, true},
        {{WIDTH + 1, HEIGHT + 1}, 0, false, false},
        {{10, 10}, BOTH | CTL_VIEW_KEEPS_BARS, true, true},
    };
    for (const Case& test : CASES)
    {
        SCOPED_TRACE(std::to_string(test.content.width) + " x " + std::to_string(test.content.height));
        const FrameId view = AddView(test.content, test.style);
        const CtlScrollInfo x = GetX(view), y = GetY(view);
        EXPECT_EQ(x.page, test.hasX * (WIDTH - test.hasY * BAR));
        EXPECT_EQ(y.page, test.hasY * (HEIGHT - test.hasX * BAR));
        Resize(CtlViewGetContent(view), {10, 10});
        EXPECT_EQ(GetY(view).page != 0, (test.style & CTL_VIEW_KEEPS_BARS) != 0) << "they go again";
        FrDestroy(view);
    }
}

TEST_F(CtlViewTest, SmallContentStandsWhereTheStyleSays)
{
    constexpr struct
    {
        uint32_t style;
        Vec2 corner;
    } CASES[] = {
        {0, {0, 60}}, {CTL_VIEW_LOW, {0, 0}}, {CTL_VIEW_RIGHT, {150, 60}}, {CTL_VIEW_LOW | CTL_VIEW_RIGHT, {150, 0}}};
    for (const auto& test : CASES)
    {
        const Vec2 corner = FindCorner(AddView({50, 40}, test.style | BOTH));
        EXPECT_EQ(corner.x, test.corner.x) << test.style;
        EXPECT_EQ(corner.y, test.corner.y) << test.style;
    }
}

TEST_F(CtlViewTest, ScrollsFromOneEndToTheOther)
{
    const FrameId view = AddView({500, 300}, BOTH);
    const float width = WIDTH - BAR, height = HEIGHT - BAR;
    EXPECT_EQ(FindCorner(view).x, 0);
    EXPECT_EQ(FindCorner(view).y, HEIGHT - 300) << "its upper end is seen";
    FrSendMessage(view, CtlViewScrollXMsg{10000});
    FrSendMessage(view, CtlViewScrollYMsg{10000});
    Show();
    EXPECT_EQ(FindCorner(view).x, width - 500);
    EXPECT_EQ(FindCorner(view).y, HEIGHT - height);

    FrSendMessage(view, CtlViewScrollYMsg{0});
    Move(50, 50);
    constexpr EvtMouse AWAY{1, 0, 0.05f, 0.05f, 0, 0}, BACK{static_cast<uint32_t>(-1), 0, 0.05f, 0.05f, 0, 0};
    FrMouseEvent(EvtType::MOUSE_WHEEL, BACK);
    Wait();
    EXPECT_EQ(GetY(view).position, 32);
    FrSendMessage(view, CtlViewStepMsg{10});
    FrMouseEvent(EvtType::MOUSE_WHEEL, AWAY);
    Wait();
    EXPECT_EQ(GetY(view).position, 22);
    EXPECT_EQ(FindCorner(view).y, HEIGHT - 300 + 22);

    FrSendMessage(view, CtlViewShowMsg{{0, 290, 10, 300}});
    EXPECT_EQ(GetY(view).position, 0);
    EXPECT_EQ(GetX(view).position, 0);
    FrSendMessage(view, CtlViewShowMsg{{300, 0, 310, 10}});
    EXPECT_EQ(GetX(view).position, 310 - width);
    EXPECT_EQ(GetY(view).position, 300 - height);
}

TEST_F(CtlViewTest, PagesLeaveAStepInSight)
{
    const FrameId view = AddView({WIDTH - BAR, 1000}, CTL_VIEW_BAR_RIGHT);
    const float x = WIDTH - 6;
    Move(x, 15);
    Down();
    Up();
    Wait();
    EXPECT_EQ(GetY(view).position, 100 - 32);
    Click(x, 5);
    Wait();
    EXPECT_EQ(GetY(view).position, 100);
}

TEST_F(CtlViewTest, IsTransparentForWhatIsSaid)
{
    const FrameId view = AddView({50, 50}, BOTH);
    TakeHeard();
    FrNotifyParent(CtlViewGetContent(view), CtlChecked{true});
    EXPECT_EQ(TakeHeard(), "0CtlChecked+");
    EXPECT_EQ(FrSendMessage(view, CtlStateMsg{}).state, uint32_t{CTL_OPEN});
}

TEST_F(CtlViewTest, TellsThatTheContentOrItsRoomHasAnotherSize)
{
    Array<CtlViewResized> heard;
    ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
    {
        if (const auto* note = in.As<CtlViewResized>())
            heard.Append(*note);
    };
    const FrameId view = AddView({50, 300}, CTL_VIEW_BAR_RIGHT);
    ASSERT_EQ(heard.Count(), 1u);
    EXPECT_EQ(heard[0].before.content, FrArea{});
    EXPECT_EQ(heard[0].now.y.page, 100u);

    FrSendMessage(view, CtlViewScrollYMsg{200});
    FrSetSize(view, {WIDTH, 150});
    Resize(CtlViewGetContent(view), {50, 400});
    ASSERT_EQ(heard.Count(), 2u);
    EXPECT_EQ(heard[1].before.content, (FrArea{50, 300}));
    EXPECT_EQ(heard[1].before.y.position, 200);
    EXPECT_EQ(heard[1].now.content, (FrArea{50, 400}));
    EXPECT_EQ(heard[1].now.y.position, 200) << "page and range have both grown";
    FrInvalidateRect(view);
    Show();
    EXPECT_EQ(heard.Count(), 2u);

    FrSetSize(view, {WIDTH, 80});
    Show();
    ASSERT_EQ(heard.Count(), 3u) << "less of it is seen";
    EXPECT_EQ(heard[2].before.y.page, 150u);
    EXPECT_EQ(heard[2].now.y.page, 80u);
}

TEST_F(CtlViewTest, AHeaderStaysAboveTheContent)
{
    const FrameId view = AddView({50, 300}, CTL_VIEW_BAR_RIGHT);
    const FrameId header = CtlViewSetHeader(view, {&CONTENT, 0, Pack({50, 20})});
    Show();
    EXPECT_EQ(GetY(view).page, 80u);
    EXPECT_EQ(FrMapPoint(header, {0, 0}, view).y, HEIGHT - 20);
    EXPECT_EQ(FrGetSize(header).width, WIDTH - BAR);
    FrSendMessage(view, CtlViewShowHeaderMsg{false});
    Show();
    EXPECT_EQ(GetY(view).page, 100u);
    FrSendMessage(view, CtlViewShowHeaderMsg{true});
    Resize(header, {50, 40});
    EXPECT_EQ(GetY(view).page, 60u);
}
