#include "Ui/Game/Vendor/VnItem.h"

#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
class VnItem : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_item = in.Number();
        FrCreate(Frame(), {.id = IMAGE,
                           .proc = &GmCtlItemImageProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = GmItemImageParam{ImageFlags(), 0, m_item, GmItemKind::ITEM}});
        FrCreate(Frame(), {.id = NAME, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED});
        FrCreate(Frame(), {.id = PRICE, .proc = &CtlTextProc, .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_ARRANGED});
        for (const uint32_t child : {IMAGE, NAME, PRICE})     // whoever clicks on one means the row
            FrIgnoreMouse(Child(child));
        FrTipSet(Frame(), &GmTipItemProc, GmTipItemParam{m_item}, GM_TIP_ITEM_FOR_OWNER);
        Name();
    }
    void Name() const { CtlTextMlSetText(Child(NAME), ItCliItemGetName(ItemId{m_item}, ITEM_NAME_COLORED)); }
    void Change(const ItemChanged& in)
    {
        if (IdNumber(in.item) == m_item)
            Name();
    }
    void Mark(const ItemWeaponSetsChanged& in)
    {
        if (IdNumber(in.item) == m_item)
            FrSendMessage(Child(IMAGE), GmItemImageFlagsMsg{ImageFlags()});
    }
    void SetPrice(const VnItemPriceMsg& in) { CtlTextSetText(Child(PRICE), in.price); }

    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (in.Has(LAYER))
            UiArtDrawHighlight(Frame(), in.rect, LAYER, m_isChosen, FrIsHovered(Frame()));
    }
    void Arrange(FrRoom& in)
    {
        constexpr uint32_t LINE = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT;
        constexpr FrArea PICTURE = {39, 48};
        constexpr float EDGE = 3, GAP = 8, BETWEEN_LINES = 3;
        Margins room(in);
        room.Inset(MARGINS_TOP | MARGINS_LEFT | MARGINS_BOTTOM, EDGE);
        room.Place(Child(IMAGE), MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                   {MARGINS_WIDTH | MARGINS_HEIGHT, PICTURE.width, PICTURE.height});
        room.Inset(MARGINS_LEFT | MARGINS_TOP, GAP);
        room.Place(Child(NAME), LINE);
        room.Inset(MARGINS_TOP, BETWEEN_LINES);
        room.Place(Child(PRICE), LINE);
        if (in.isMeasured)
            in.needed.height = std::max(in.needed.height, PICTURE.height + 2 * EDGE);
    }
    void Press() { FrNotifyParent(Frame(), CtlItemWanted{}); }
    void Hover(const FrHoverMsg& in)
    {
        constexpr float TO_WINDOWS_EDGE = 32;
        if (in.isOver)
            GmSideOnScreen(Frame()).SetTipBeside(Frame(), TO_WINDOWS_EDGE);
        Redraw();
    }
    void Select() { Choose(true); }
    void Deselect() { Choose(false); }
    void Redraw() { FrInvalidate(Frame()); }

private:
    enum : uint32_t
    {
        IMAGE,
        NAME,
        PRICE
    };
    // Weapons of a set are marked as in the bags: whoever sells one should know.
    uint32_t ImageFlags() const
    {
        return GM_ITEM_NO_TIP | GM_ITEM_COUNT | (ItCliItemGetWeaponSets(ItemId{m_item}) ? +GM_ITEM_MARK : 0u);
    }
    void Choose(bool isChosen)
    {
        m_isChosen = isChosen;
        Redraw();
    }

    uint32_t m_item = 0;
    bool m_isChosen = false;
};
constexpr FrRow<VnItem> ROWS[] = {
    FrOn<FrCreateMsg, &VnItem::Create>,
    FrOn<FrBuildMsg, &VnItem::Build>,
    FrOn<FrLayoutMsg, &VnItem::Arrange>,
    FrOn<FrMeasureMsg, &VnItem::Arrange>,
    FrOn<FrPressMsg, &VnItem::Press>,
    FrOn<FrHoverMsg, &VnItem::Hover>,
    FrOn<CtlSelectMsg, &VnItem::Select>,
    FrOn<CtlDeselectMsg, &VnItem::Deselect>,
    FrOn<VnItemPriceMsg, &VnItem::SetPrice>,
    FrHear<ItemChanged, &VnItem::Change>,
    FrHear<ItemWeaponSetsChanged, &VnItem::Mark>,
};
}

constinit const FrClass VnItemProc = {.rows = ROWS};
