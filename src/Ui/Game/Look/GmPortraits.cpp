#include "Ui/Game/Look/GmPortraits.h"

#include "Ui/ArtNames.h"
#include "Ui/Game/Look/GmOwnLook.h"
#include "Ui/GameControls/UiCtlList.h"

#include <cmath>
#include <utility>

namespace
{
constexpr float SIDE = 84;

// --- One of them ---

class Portrait : public CtlInstance
{
public:
    void Create()
    {
        FrSendMessage(Frame(), GmDollColorMsg{GM_PORTRAIT_COLOR, true});
        FrSendMessage(Frame(), GmDollMouseMsg{{.turns = false}});
        FrSendMessage(Frame(), GmDollFocusMsg{GmDollPreset::HEAD, true});
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 8;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), m_isChosen ? ART_PORTRAIT_CHOSEN : ART_PANEL_BORDER, in.rect, LAYER);
    }
    void Choose(const GmPortraitsChooseMsg& in)
    {
        const bool isChosen = in.index == FrGetChildId(Frame());
        if (std::exchange(m_isChosen, isChosen) == isChosen)
            return;
        FrSendMessage(Frame(), GmDollColorMsg{isChosen ? GM_PORTRAIT_CHOSEN_COLOR : GM_PORTRAIT_COLOR, false});
        FrInvalidate(Frame());
    }

private:
    bool m_isChosen = false;
};
constexpr FrRow<Portrait> PORTRAIT_ROWS[] = {
    FrAfter<FrCreateMsg, &Portrait::Create>,
    FrOn<FrBuildMsg, &Portrait::Build>,
    FrOn<GmPortraitsChooseMsg, &Portrait::Choose>,
};
constinit const FrClass PORTRAIT = {.rows = PORTRAIT_ROWS, .base = &GmDollProc};

// --- The grid that scrolls ---

class Grid : public CtlInstance
{
public:
    void SetCount(const GmPortraitsCountMsg& in)
    {
        m_count = in.count;
        FrDestroyChildren(Frame());
        FrUpdateRect(Frame());
        Await();
    }
    void Renew()
    {
        for (const FrameId portrait : FrGetChildren(Frame()))
            Fill(portrait);
    }
    void Choose(const GmPortraitsChooseMsg& in)
    {
        m_chosen = in.index;
        for (const FrameId portrait : FrGetChildren(Frame()))
            FrSendMessage(portrait, in);
    }
    void ShowChosen()
    {
        m_scrolls = true;
        Await();
    }

    void Measure(FrMeasureMsg& in)
    {
        m_columns = std::max(static_cast<uint32_t>(in.width / SIDE), 1u);
        in.needed = {in.width, SIDE * static_cast<float>((m_count + m_columns - 1) / m_columns)};
    }
    void Arrange(const FrLayoutMsg& in)
    {
        m_columns = std::max(static_cast<uint32_t>(in.width / SIDE), 1u);
        for (const FrameId portrait : FrGetChildren(Frame()))
            FrSetPlacement(portrait, PlaceOf(FrGetChildId(portrait), in.height));
        Await();
    }
    void MakeSeen();
    void HearPress(const FrNotifyMsg& in)
    {
        if (const auto* press = in.As<GmDollPressed>(); press && press->button == OsMouseButton::LEFT)
            FrNotifyParent(Frame(), GmPortraitChosen{in.child});
    }

private:
    void Await() { FrMsgSubscribe<FrTickMsg>(*this); }
    Rect PlaceOf(uint32_t index, float height) const
    {
        const float x = static_cast<float>(index % m_columns) * SIDE,
                    y = height - static_cast<float>(index / m_columns + 1) * SIDE;
        return {x, y, x + SIDE, y + SIDE};
    }
    void Fill(FrameId portrait) const
    {
        const GmPortrait who = FrNotifyParent(Frame(), GmPortraitWanted{FrGetChildId(portrait)}).portrait;
        FrSendMessage(portrait, GmDollCompositeMsg{});
        FrSendMessage(portrait, GmDollAppearanceMsg{who.appearance});
        for (const GmDollComponentMsg& component : who.components)
            FrSendMessage(portrait, component);
        FrSendMessage(portrait, GmDollHiddenPartsMsg{who.appearance ? 0 : GM_DOLL_HIDE_ALL});
        FrFade(portrait, FR_FADE_JUMP, 0, 1, GM_LOOK_FADE_SECONDS);
    }

    uint32_t m_count = 0, m_columns = 1;
    uint32_t m_chosen = UINT32_MAX;
    bool m_scrolls = false;     // to the chosen one, as soon as it has its place
};

// Each figure takes a while to be put together.
void Grid::MakeSeen()
{
    constexpr uint32_t AT_ONCE = 2;
    const float height = FrGetSize(Frame()).height;
    if (std::exchange(m_scrolls, false) && m_chosen < m_count)
        FrSendMessage(FrGetParent(FrGetParent(Frame())), CtlViewShowMsg{PlaceOf(m_chosen, height)});     // the view
    const Rect seen = FrGetVisibleRect(Frame());
    const Vec2 corner = FrMapPoint(Frame(), {});
    uint32_t made = 0, missing = 0;
    for (uint32_t index = 0; index < m_count; ++index)
    {
        if (Child(index) != FrameId{})
            continue;
        ++missing;
        const Rect place = PlaceOf(index, height);
        const bool isSeen = place.y1 + corner.y > seen.y0 && place.y0 + corner.y < seen.y1;
        if (!isSeen || made == AT_ONCE)
            continue;
        ++made;
        const FrameId portrait = FrCreate(
            Frame(),
            {.id = index, .proc = &PORTRAIT, .style = GM_DOLL_BACKDROP | GM_DOLL_HALF_DETAIL | GM_DOLL_ONE_HEIGHT});
        FrSetPlacement(portrait, place);
        FrSendMessage(portrait, GmPortraitsChooseMsg{m_chosen});
        Fill(portrait);
    }
    if (missing == made)
        FrMsgUnsubscribe<FrTickMsg>(*this);
}

constexpr FrRow<Grid> GRID_ROWS[] = {
    FrOn<FrMeasureMsg, &Grid::Measure>,         FrOn<FrLayoutMsg, &Grid::Arrange>,
    FrOn<FrNotifyMsg, &Grid::HearPress>,        FrHearWhile<FrTickMsg, &Grid::MakeSeen>,
    FrOn<GmPortraitsCountMsg, &Grid::SetCount>, FrOn<GmPortraitsRenewMsg, &Grid::Renew>,
    FrOn<GmPortraitsChooseMsg, &Grid::Choose>,  FrOn<GmPortraitsShowChosenMsg, &Grid::ShowChosen>,
};
constinit const FrClass GRID = {.rows = GRID_ROWS};

class Portraits : public CtlInstance
{
public:
    void Create()
    {
        FrCreate(
            Frame(),
            {.proc = &UiCtlViewProc, .style = FR_STYLE_FILL | CTL_VIEW_BAR_RIGHT, .parameter = CtlViewContent{&GRID}});
    }
    void Forward(FrAnyMsg& in) { FrSendMessage(CtlViewGetContent(Child(0)), in); }
    void HearNote(const FrNotifyMsg& in)
    {
        if (in.As<GmPortraitWanted>() || in.As<GmPortraitChosen>())
            FrNotifyParent(Frame(), in);
    }
};
constexpr FrRow<Portraits> ROWS[] = {
    FrOn<FrCreateMsg, &Portraits::Create>,
    FrOn<FrNotifyMsg, &Portraits::HearNote>,
    FrRest<&Portraits::Forward>,
};
}

constinit const FrClass GmPortraitsProc = {.rows = ROWS};
