#include "Ui/BareControls/CtlPage.h"

#include "Ui/BareControls/CtlBtn.h"
#include "Ui/BareControls/CtlDef.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <vector>

namespace
{
// Pages have their number as their id, and tabs its complement.
constexpr uint32_t TabOf(int32_t page)
{
    return static_cast<uint32_t>(~page);
}
constexpr int32_t PageOf(uint32_t tab)
{
    return ~static_cast<int32_t>(tab);
}
constexpr bool IsTab(uint32_t child)
{
    return static_cast<int32_t>(child) < 0;
}

struct Tab
{
    FrameId frame;
    float width;     // that it needs
};

// How wide tabs may be, so that all have room and none is left: the widest ones get narrower first.
float FindMostWidth(std::span<const Tab> tabs, float room)
{
    std::vector<float> widths;
    for (const Tab& tab : tabs)
        widths.push_back(tab.width);
    std::ranges::sort(widths);
    for (size_t i = 0; i < widths.size(); ++i)
    {
        const float share = room / static_cast<float>(widths.size() - i);
        if (widths[i] > share)
            return share;
        room -= widths[i];
    }
    return std::numeric_limits<float>::infinity();
}

class Page : public CtlInstance
{
public:
    void Hear(const FrNotifyMsg& in)
    {
        if (!IsTab(in.child))
        {
            if (in.type->code >= CTL_FIRST_NOTE)
                FrNotifyParent(Frame(), in);
        }
        else if (in.As<CtlClicked>())
            Show(PageOf(in.child), true);
    }

    void Layout(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);

    // --- From its owner ---

    void Add(CtlPageAddMsg& in);
    void Disable(const CtlPageDisableMsg& in) { FrEnable(GetTab(in.page), 0); }
    void Enable(const CtlPageEnableMsg& in) { FrEnable(GetTab(in.page), 1); }
    void GetShown(CtlPageGetShownMsg& in) { in.page = m_shown; }
    void Get(CtlPageGetMsg& in) { in.frame = Child(static_cast<uint32_t>(in.page)); }
    void GetPageOfTab(CtlPageOfTabMsg& in)
    {
        if (ED_CHECK(IsTab(in.tab)))
            in.page = PageOf(in.tab);
    }
    void IsEnabled(CtlPageIsEnabledMsg& in) { in.isEnabled = FrIsEnabled(GetTab(in.page)); }
    void ShowFor(const CtlPageShowMsg& in) { Show(in.page, false); }

private:
    void Show(int32_t page, bool isByUser);
    void MarkTab(int32_t page, bool isShown);
    void WidenWindow(float missing) const;
    void Dress(FrameId frame, const CtlPageLook& look, bool isNew);

    FrameId GetTab(int32_t page) const
    {
        const FrameId tab = Child(TabOf(page));
        ED_CHECK(page >= 0 && tab != FrameId{});
        return tab;
    }
    bool HasTabs() const;
    CtlPageLook GetLook() const { return FrSendMessage(Frame(), CtlPageLookMsg{{}, HasTabs()}); }

    template <typename Do>
    void ForEachChild(Do&& act) const
    {
        for (const FrameId child : FrGetChildren(Frame()))
            act(child, IsTab(FrGetChildId(child)));
    }

    static constexpr int32_t NONE = -1;

    int32_t m_shown = NONE;
    uint32_t m_rows = 1;     // of tabs, as they were placed last
};

// --- Pages ---

bool Page::HasTabs() const
{
    uint32_t tabs = 0;
    ForEachChild([&](FrameId, bool isTab) { tabs += isTab; });
    return tabs > 1 || !FrTestStyle(Frame(), CTL_PAGE_NO_SINGLE_TAB);
}

void Page::Add(CtlPageAddMsg& in)
{
    const auto page = static_cast<int32_t>(in.id);
    if (!ED_CHECK(page >= 0 && Child(in.id) == FrameId{}))
        return;
    const bool isFirst = FrGetRelative(Frame(), FrRelative::FIRST) == FrameId{}, hadTabs = HasTabs();
    in.page = FrCreate(Frame(), {in.id, in.proc, in.style | FR_STYLE_MEASURES | FR_STYLE_HIDDEN, in.parameter});
    const FrameId tab = FrCreate(Frame(), {TabOf(page), &CtlBtnProc, CTL_BTN_ON_PRESS | FR_STYLE_LAYS_OUT, in.label});
    FrSetDrawOrder(tab, -1);

    const bool hasTabs = HasTabs();
    const CtlPageLook look = GetLook();
    ForEachChild(
        [&](FrameId child, bool isTab)
        {
            const bool isNew = child == in.page || child == tab;
            if (!isNew && hasTabs == hadTabs)
                return;
            Dress(child, look, isNew);
            if (isTab)
                FrShow(child, hasTabs);
        });
    if (isFirst)
        Show(page, false);
    FrInvalidate(Frame());
    FrInvalidateRect(Frame());
}

// The skin's class keeps its place, since the look is another one as soon as there are tabs.
void Page::Dress(FrameId frame, const CtlPageLook& look, bool isNew)
{
    const FrClass* skin = IsTab(FrGetChildId(frame)) ? look.tab : look.page;
    if (isNew)
        FrSetUserValue(frame, FrHandlerPush(frame, skin));
    else
        FrHandlerReplace(frame, FrGetUserValue(frame), skin);
}

void Page::Show(int32_t page, bool isByUser)
{
    const FrameId frame = Child(static_cast<uint32_t>(page));
    if (page == m_shown || !ED_CHECK(page >= 0 && frame != FrameId{}))
        return;
    if (const int32_t before = std::exchange(m_shown, page); before != NONE)
    {
        FrShow(Child(static_cast<uint32_t>(before)), 0);
        MarkTab(before, false);
    }
    FrShow(frame, 1);
    MarkTab(page, true);
    FrInvalidate(Frame());
    FrInvalidateRect(Frame());
    if (FrTestStyle(Frame(), CTL_PAGE_OWN_HEIGHT | CTL_PAGE_OWN_WIDTH))
        FrUpdateRect(Frame());
    FrActivate(frame);
    if (isByUser)
        FrNotifyParent(Frame(), CtlChanged{page});
}

// The shown page's tab lies over the page, and the others behind it.
void Page::MarkTab(int32_t page, bool isShown)
{
    const FrameId tab = Child(TabOf(page));
    CtlBtnSetChecked(tab, isShown);
    FrSetDrawOrder(tab, isShown ? 1 : -1);
}

// --- Places ---

void Page::Layout(const FrLayoutMsg& in)
{
    const CtlPageLook look = GetLook();
    float height = in.height;     // of the pages
    if (HasTabs())
    {
        Array<Tab> tabs;
        ForEachChild(
            [&](FrameId child, bool isTab)
            {
                if (isTab && FrIsShown(child))
                    tabs.Append({child, FrMeasure(child).width});
            });
        const bool hasRows = FrTestStyle(Frame(), CTL_PAGE_ROWS);
        const float row = std::max(in.width - look.indent, 0.0f);
        const float gaps = look.gap * static_cast<float>(tabs.Count());
        const float most = hasRows ? row : FindMostWidth(tabs, std::max(row - gaps, 0.0f));
        if (!hasRows)
            WidenWindow(std::accumulate(tabs.begin(), tabs.end(), gaps - row,
                                        [](float sum, const Tab& tab) { return sum + tab.width; }));

        uint32_t rows = 1;
        float x = look.indent, y = in.height - look.tabHeight;
        for (const Tab& tab : tabs)
        {
            const float width = std::max(std::min(tab.width, most), look.tabWidth);
            if (hasRows && x > look.indent && x + width + look.gap > in.width)
            {
                x = look.indent;
                y -= look.tabHeight;
                ++rows;
            }
            FrSetPlacement(tab.frame, {x, y, x + width, y + look.tabHeight});
            x += width + look.gap;
        }
        height = std::max(y - look.gapBelowTabs, 0.0f);
        if (std::exchange(m_rows, rows) != rows)
            FrUpdateRect(Frame());
    }
    ForEachChild(
        [&](FrameId child, bool isTab)
        {
            if (!isTab)
                FrSetPlacement(child, {0, 0, in.width, height});
        });
}

// One that the player can make smaller keeps room for all tabs, whatever language they are in.
void Page::WidenWindow(float missing) const
{
    const FrameId window = FrGetParent(Frame());
    if (missing <= 0 || !FrTestStyle(window, FR_STYLE_WINDOW))
        return;
    const FrArea least = FrGetMinSize(window);
    FrSetMinSize(window, {std::max(least.width, FrGetSize(window).width + std::ceil(missing)), least.height});
}

void Page::Measure(FrMeasureMsg& in)
{
    FrArea largest{}, shown{};
    ForEachChild(
        [&](FrameId child, bool isTab)
        {
            if (isTab)
                return;
            const FrArea size = FrMeasure(child, in);
            largest = {std::max(largest.width, size.width), std::max(largest.height, size.height)};
            if (FrGetChildId(child) == static_cast<uint32_t>(m_shown))
                shown = size;
        });
    in.needed = {FrTestStyle(Frame(), CTL_PAGE_OWN_WIDTH) ? shown.width : largest.width,
                 FrTestStyle(Frame(), CTL_PAGE_OWN_HEIGHT) ? shown.height : largest.height};
    if (HasTabs())
        in.needed.height += GetLook().tabHeight * static_cast<float>(m_rows);
}

constexpr FrRow<Page> ROWS[] = {
    FrOn<FrNotifyMsg, &Page::Hear>,
    FrOn<FrLayoutMsg, &Page::Layout>,
    FrOn<FrMeasureMsg, &Page::Measure>,
    // from its owner
    FrOn<CtlPageAddMsg, &Page::Add>,
    FrOn<CtlPageDisableMsg, &Page::Disable>,
    FrOn<CtlPageEnableMsg, &Page::Enable>,
    FrOn<CtlPageGetShownMsg, &Page::GetShown>,
    FrOn<CtlPageGetMsg, &Page::Get>,
    FrOn<CtlPageOfTabMsg, &Page::GetPageOfTab>,
    FrOn<CtlPageIsEnabledMsg, &Page::IsEnabled>,
    FrOn<CtlPageShowMsg, &Page::ShowFor>,
};
}

constinit const FrClass CtlPageProc = {.rows = ROWS, .base = &CtlDefControlProc};

FrameId CtlPageAdd(FrameId pages, CodedText label, const FrNew& page)
{
    return FrSendMessage(pages, CtlPageAddMsg{page, label}).page;
}

void CtlPageShow(FrameId pages, int32_t page)
{
    FrSendMessage(pages, CtlPageShowMsg{page});
}

int32_t CtlPageGetShown(FrameId pages)
{
    return FrSendMessage(pages, CtlPageGetShownMsg{}).page;
}

FrameId CtlPageGet(FrameId pages, int32_t page)
{
    return FrSendMessage(pages, CtlPageGetMsg{page}).frame;
}
