#include "Ui/Game/Shared/Skill/GmSkBar.h"

#include "Client/Mission/MsCli.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/ArtNames.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Skill/GmSkBarSlot.h"
#include "Ui/Game/Shared/Window/GmGrid.h"

namespace
{
// The background, as it is drawn for the lower left part of the screen, and how far it reaches beyond the slots.
struct Back
{
    UiArt locked, open;
    Rect margins;
};
constexpr Back WIDE = {ART_SKILL_BAR, ART_SKILL_BAR_FREE, {16, 11, 16, 7}};
constexpr Back TALL = {ART_SKILL_BAR_UP, ART_SKILL_BAR_FREE_UP, {11, 16, 7, 16}};

class SkBar : public CtlInstance
{
public:
    void Create()
    {
        const uint32_t style = FrTestStyle(Frame(), GM_SK_BAR_TIPS | GM_SK_BAR_LINK | GM_SK_BAR_USE);
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            FrCreate(Frame(), {.id = slot, .proc = &GmSkBarSlotProc, .style = style, .parameter = slot});
        if (style & GM_SK_BAR_LINK)
            FrMsgSubscribe<FrHoverChangeMsg>(*this);
    }
    void SetAgent(const GmAgentMsg& in)
    {
        GmTellChildren(Frame(), in);
        Dim({GamePost(DeckBuilderAsked{}).agent});
    }

    void Build(const FrBuildMsg& in)
    {
        if (!in.Has(0) || !FrTestStyle(Frame(), GM_SK_BAR_FRAME))
            return;
        const Back& back = m_side.isTall ? TALL : WIDE;
        const bool isOpen = MsCliGetInstanceKind() == InstanceKind::TOWN;
        FrContentAddTextureFramed(Frame(), isOpen ? back.open : back.locked, m_side.Around(in.rect, back.margins), 0);
    }
    void Placed(const FrPlacedMsg& in)
    {
        const GmSide side(in);
        if (std::exchange(m_side, side) == side)
            return;
        GmTellChildren(Frame(), GmSkBarSlotSideMsg{side});
        FrInvalidate(Frame());
    }
    void Layout(const FrLayoutMsg& in)
    {
        const GmGrid grid = FindGrid(in);
        for (uint32_t slot = 0; slot < SKILL_BAR_SLOTS; ++slot)
            FrSetPlacement(Child(slot), grid.Cell(slot, in.height));
    }
    void Measure(FrMeasureMsg& in) { in.needed = FindGrid(in).Size(); }
    void GetCell(GmSkBarCellMsg& in) { in.size = FrGetSize(Child(0)); }

    // A click opens the same window wherever it hits, so the slots light up together, and are dim while it is open.
    void Light(const FrHoverChangeMsg& in)
    {
        GmTellChildren(Frame(), GmSkBarSlotLightMsg{FrIsAncestor(Frame(), in.now)});
    }
    void Dim(const DeckBuilderShows& in)
    {
        if (FrTestStyle(Frame(), GM_SK_BAR_LINK))
            GmTellChildren(Frame(), GmSkBarSlotDimMsg{in.agent != AgentId{}});
    }

private:
    GmGrid FindGrid(const FrArea& room) const
    {
        return GmGridFit(SKILL_BAR_SLOTS, room, FrTestStyle(Frame(), GM_SK_BAR_ROW));
    }

    GmSide m_side;
};

constexpr FrRow<SkBar> ROWS[] = {
    FrOn<FrCreateMsg, &SkBar::Create>,
    FrOn<FrBuildMsg, &SkBar::Build>,
    FrOn<FrPlacedMsg, &SkBar::Placed>,
    FrOn<FrLayoutMsg, &SkBar::Layout>,
    FrOn<FrMeasureMsg, &SkBar::Measure>,
    // from whoever made the bar
    FrOn<GmAgentMsg, &SkBar::SetAgent>,
    FrOn<GmSkBarCellMsg, &SkBar::GetCell>,
    // broadcasts
    FrHearWhile<FrHoverChangeMsg, &SkBar::Light>,
    FrHear<DeckBuilderShows, &SkBar::Dim>,
};
}

constinit const FrClass GmSkBarProc = {.rows = ROWS};
