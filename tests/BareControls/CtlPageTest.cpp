#include "Ui/BareControls/CtlPage.h"
#include "BareControls/ControlsFixture.h"
#include "Ui/BareControls/CtlBtn.h"

#include <map>

namespace
{
// Looks as the test says.
class Skin : public CtlInstance
{
public:
    FrFlow GetLook(CtlPageLookMsg& in)
    {
        static_cast<CtlPageLook&>(in) = in.hasTabs ? s_look : CtlPageLook{};
        return FrFlow::STOP;
    }
    static inline CtlPageLook s_look;
};
constexpr FrRow<Skin> SKIN_ROWS[] = {FrOn<CtlPageLookMsg, &Skin::GetLook>};
constinit const FrClass SKIN = {.rows = SKIN_ROWS, .base = &CtlPageProc};

// As wide as the test says.
class TabSkin : public CtlInstance
{
public:
    FrFlow GetMargins() { return FrFlow::STOP; }
    FrFlow Measure(FrMeasureMsg& in)
    {
        in.needed = {s_widths[~FrGetChildId(Frame())], 10};
        return FrFlow::STOP;
    }
    static inline std::map<uint32_t, float> s_widths;     // by their pages
};
constexpr FrRow<TabSkin> TAB_ROWS[] = {FrOn<FrMarginsMsg, &TabSkin::GetMargins>, FrOn<FrMeasureMsg, &TabSkin::Measure>};
constinit const FrClass TAB_SKIN = {.rows = TAB_ROWS};

constinit const FrClass PAGE_SKIN{};

class CtlPageTest : public ControlsTest
{
protected:
    CtlPageTest() { Skin::s_look = {.page = &PAGE_SKIN, .tab = &TAB_SKIN, .gap = 0}; }

    static FrameId AddPage(FrameId pages, uint32_t page, float tabWidth = 50, float height = 20)
    {
        TabSkin::s_widths[page] = tabWidth;
        return CtlPageAdd(pages, Coded(0), {.id = page, .proc = &SIZED_FRAME, .parameter = FrArea{10, height}});
    }
    static FrameId GetTab(FrameId pages, uint32_t page) { return FrGetChild(pages, ~page); }
    static Rect GetRect(FrameId frame)
    {
        const FrMetrics metrics = FrGetMetrics(frame);
        return RectFromPosSize(metrics.position, {metrics.size.width, metrics.size.height});
    }
};
}

TEST_F(CtlPageTest, OnlyTheUserTellsThatAPageIsShown)
{
    const FrameId pages = Add(SKIN, {0, 0, 300, 200});
    const FrameId first = AddPage(pages, 4), second = AddPage(pages, 2);
    Show();
    TakeHeard();
    EXPECT_EQ(CtlPageGetShown(pages), 4);
    EXPECT_FALSE(FrIsShown(second));

    int32_t chosen = -1;
    ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
    {
        if (const auto* note = in.As<CtlChanged>())
            chosen = note->value;
    };
    Click(75, 190);
    EXPECT_EQ(chosen, 2);
    EXPECT_TRUE(FrIsShown(second));
    EXPECT_FALSE(FrIsShown(first));
    EXPECT_TRUE(CtlBtnIsChecked(GetTab(pages, 2)));
    EXPECT_FALSE(CtlBtnIsChecked(GetTab(pages, 4)));
    TakeHeard();
    CtlPageShow(pages, 4);
    FrSendMessage(pages, CtlPageDisableMsg{2});
    Click(75, 190);
    EXPECT_EQ(CtlPageGetShown(pages), 4);
    EXPECT_EQ(TakeHeard(), "");

    FrNotifyParent(first, CtlClicked{});
    EXPECT_EQ(TakeHeard(), "0CtlClicked") << "as if the window had the button itself";
}

TEST_F(CtlPageTest, ASinglePageNeedsNoTab)
{
    const FrameId pages = Add(SKIN, {0, 0, 300, 200}, CTL_PAGE_NO_SINGLE_TAB);
    const FrameId first = AddPage(pages, 0);
    Show();
    EXPECT_FALSE(FrIsShown(GetTab(pages, 0)));
    EXPECT_EQ(GetRect(first), (Rect{0, 0, 300, 200}));
    EXPECT_FALSE(FrHandlerHas(first, &PAGE_SKIN));

    const FrameId second = AddPage(pages, 1);
    Show();
    for (const FrameId page : {first, second})
    {
        EXPECT_TRUE(FrIsShown(GetTab(pages, FrGetChildId(page))));
        EXPECT_TRUE(FrHandlerHas(page, &PAGE_SKIN));
        EXPECT_TRUE(FrHandlerHas(GetTab(pages, FrGetChildId(page)), &TAB_SKIN));
        EXPECT_EQ(GetRect(page), (Rect{0, 0, 300, 180}));
    }
}

TEST_F(CtlPageTest, TabsShareTheRoom)
{
    struct Case
    {
        uint32_t style;
        float width;     // of the control
        float indent, gap, least;
        std::vector<float> needed;
        std::vector<float> given;
        float pageHeight;
    };
    const Case CASES[] = {
        {0, 300, 0, 0, 0, {50, 100, 150}, {50, 100, 150}, 180},
        {0, 250, 0, 0, 0, {50, 100, 150}, {50, 100, 100}, 180},     // the widest first
        {0, 290, 0, 0, 0, {50, 110, 150}, {50, 110, 130}, 180},     // no narrower than it must
        {0, 150, 0, 0, 0, {100, 100, 100}, {50, 50, 50}, 180},
        {0, 160, 8, 1, 0, {100, 100}, {75, 75}, 180},
        {0, 150, 0, 0, 60, {100, 100, 100}, {60, 60, 60}, 180},
        {0, 1, 20, 1, 0, {100, 100}, {0, 0}, 180},
        {CTL_PAGE_ROWS, 160, 0, 0, 0, {100, 50, 20, 150}, {100, 50, 20, 150}, 140},
        {CTL_PAGE_ROWS, 50, 0, 0, 0, {100, 50}, {50, 50}, 160},     // no empty row
    };
    for (const Case& test : CASES)
    {
        SCOPED_TRACE(&test - CASES);
        Skin::s_look = {.tab = &TAB_SKIN, .indent = test.indent, .gap = test.gap, .tabWidth = test.least};
        const FrameId pages = Add(SKIN, {0, 0, test.width, 200}, test.style);
        for (uint32_t page = 0; page < test.needed.size(); ++page)
            AddPage(pages, page, test.needed[page]);
        FrInvalidateRect(pages);
        Show();
        Rect last{};
        for (uint32_t page = 0; page < test.needed.size(); ++page)
        {
            const Rect tab = GetRect(GetTab(pages, page));
            if (test.given[page] == 0)
                continue;     // it only must come to an end
            EXPECT_NEAR(tab.x1 - tab.x0, test.given[page], 0.5f) << page;
            EXPECT_TRUE(tab.x0 == test.indent || std::abs(tab.x0 - last.x1 - test.gap) < 0.5f) << page;
            last = tab;
        }
        EXPECT_EQ(GetRect(CtlPageGet(pages, 0)).y1, test.pageHeight);
        FrDestroy(pages);
    }
}

TEST_F(CtlPageTest, PagesAreMeasuredWithTheirTabs)
{
    struct Case
    {
        uint32_t style;
        float height;
    };
    constexpr Case CASES[] = {{0, 80}, {CTL_PAGE_OWN_HEIGHT, 60}, {CTL_PAGE_ROWS, 100}};
    for (const Case& test : CASES)
    {
        const FrameId pages = Add(SKIN, {}, test.style);
        AddPage(pages, 0, 60, 40);
        AddPage(pages, 1, 60, 60);
        EXPECT_EQ(FrMeasure(pages, {100, 500}).height, test.style == CTL_PAGE_ROWS ? 80 : test.height)
            << "before the first layout";
        FrSetWidth(pages, 100);
        Show();
        EXPECT_EQ(FrGetSize(pages).height, test.height) << test.style;
        FrDestroy(pages);
    }
}
