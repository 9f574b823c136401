// Materials in the storage: a line for each kind, with its sign and how many there are.
#include "Ui/Game/Item/InvPane.h"

#include "Client/Item/ItCli.h"
#include "Events/WindowEvents.h"
#include "Graphics/Core/GrModel.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/GmTipItem.h"
#include "Ui/Game/Shared/Item/InvDrop.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
constexpr FrArea ENTRY = {50, 16};

// --- One kind ---

FR_MESSAGE(65, InvElementLitMsg, bool isLit;);
FR_MESSAGE(66, InvElementItemMsg, ItemId item;);

class InvElementSlot : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_kind = in.Number();
        FrCreate(Frame(), {.id = COUNT, .proc = &CtlTextProc, .style = CTL_TEXT_RIGHT | CTL_TEXT_MIDDLE});
        ShowItem();
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        constexpr uint8_t PALE = 90;
        if (!in.Has(LAYER))
            return;
        const float side = in.rect.y1 - in.rect.y0;
        const Rect rect = {in.rect.x1 - side, in.rect.y0, in.rect.x1, in.rect.y1};
        GmCellAdd(Frame(), ART_MATERIAL_BACK, 0, rect, LAYER);
        const HGrModel sign = GmCellAdd(Frame(), ART_MATERIALS, m_kind, rect, LAYER + 1);
        if (sign && !m_isLit && m_item == ItemId{})
            GrModelSetAlpha(sign, PALE);
        UiArtDrawHighlight(Frame(), rect, LAYER, m_isLit, false);
    }
    void Place(const FrLayoutMsg& in)
    {
        constexpr float SIGN = 23, RAISED = 3;
        FrSetPlacement(Child(COUNT), {0, -RAISED, in.width - SIGN, in.height - RAISED});
    }
    void SetLit(const InvElementLitMsg& in)
    {
        m_isLit = in.isLit;
        Refresh();
    }
    void SetItem(const InvElementItemMsg& in)
    {
        m_item = in.item;
        ShowItem();
    }

    void Press(const FrPressMsg& in) { m_drag.Press(in); }
    void Move(const FrMouseMoveMsg& in)
    {
        if (m_item == ItemId{} || !m_drag.Starts(in))
            return;
        constexpr FrArea PICTURE = {39, 48};
        m_drag.Begin(
            Frame(), GmDragItem{m_item},
            {&GmCtlItemImageProc, PICTURE, GmItemImageParam{INV_IMAGE_DRAGGED, 0, IdNumber(m_item), GmItemKind::ITEM}});
    }
    void Release(const FrReleaseMsg& in) { m_drag.Release(in); }
    void Carry(const FrDragMoveMsg& in) { InvDropShowCursor(Frame(), in); }
    void EndDrag()
    {
        m_drag.End(Frame());
        FrNotifyParent(Frame(), InvPaneDragDone{});
    }
    void Hover(const FrHoverMsg& in)
    {
        constexpr ImgPoint PALM = {7, 14};
        if (!in.isOver || m_drag.IsDragging())
            return;
        if (m_item != ItemId{})
            FrCursorSetImage(Frame(), ART_CURSOR_OPEN_HAND.name, PALM);
        else
            FrCursorReset(Frame());
    }

private:
    static constexpr uint32_t COUNT = 1;

    void ShowItem()
    {
        constexpr uint32_t ABOVE = FR_TIP_TOP | FR_TIP_RIGHT;
        if (m_item != ItemId{})
            FrTipSet(Frame(), &GmTipItemProc, GmTipItemParam{IdNumber(m_item)});
        else
            FrTipSet(Frame(), &GmTipItemKindProc, GmTipItemKindParam{m_kind});
        FrTipSetPlacement(Frame(), ABOVE, FR_TIP_BOTTOM | FR_TIP_LEFT);
        CtlTextSetText(Child(COUNT), {TEXT_NUMBER, Num1(ItCliItemGetQuantity(m_item))});
        Refresh();
    }
    void Refresh() const
    {
        constexpr uint32_t LIT = 0xFFFFFFFF;
        CtlTextSetLook(Child(COUNT), {.color = m_isLit              ? LIT
                                               : m_item != ItemId{} ? CTL_COLOR_LABEL
                                                                    : CTL_COLOR_DISABLED});
        FrInvalidate(Frame());
    }

    uint32_t m_kind = 0;
    ItemId m_item{};
    bool m_isLit = false;
    GmDragSource m_drag;
};

constexpr FrRow<InvElementSlot> SLOT_ROWS[] = {
    FrOn<FrCreateMsg, &InvElementSlot::Create>,        FrOn<FrBuildMsg, &InvElementSlot::Build>,
    FrOn<FrLayoutMsg, &InvElementSlot::Place>,         FrOn<InvElementLitMsg, &InvElementSlot::SetLit>,
    FrOn<InvElementItemMsg, &InvElementSlot::SetItem>, FrOn<FrPressMsg, &InvElementSlot::Press>,
    FrOn<FrMouseMoveMsg, &InvElementSlot::Move>,       FrOn<FrReleaseMsg, &InvElementSlot::Release>,
    FrOn<FrDragMoveMsg, &InvElementSlot::Carry>,       FrOn<FrDragEndMsg, &InvElementSlot::EndDrag>,
    FrOn<FrHoverMsg, &InvElementSlot::Hover>,
};
constinit const FrClass InvElementSlotProc = {.rows = SLOT_ROWS};

// --- All of them ---

class InvElementBag : public InvPane
{
public:
    void Create(const FrCreateMsg& in)
    {
        SetBag(in.Number());
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        for (uint32_t kind = 0; kind < ITEM_KINDS; ++kind)
            if (IsListed(kind))
            {
                FrCreate(Frame(), {.id = ChildOf(kind), .proc = &InvElementSlotProc, .parameter = kind});
                ++m_entries;
            }
        ShowAll();
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 0;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), ART_PANEL_DARK, in.rect, LAYER);
    }
    void Place(const FrLayoutMsg& in)
    {
        for (uint32_t i = 0; i < m_entries; ++i)
        {
            const float x = EDGE + STEP.width * static_cast<float>(i % COLUMNS);
            const float top = in.height - EDGE - STEP.height * static_cast<float>(i / COLUMNS);
            FrSetPlacement(Child(i + 1), {x, top - ENTRY.height, x + ENTRY.width, top});
        }
    }
    void Measure(FrMeasureMsg& in)
    {
        constexpr float WIDTH = 202;
        in.needed = {WIDTH, EDGE + STEP.height * static_cast<float>((m_entries + COLUMNS - 1) / COLUMNS)};
    }

    // --- Dropped here ---
    void Judge(FrDragOverMsg& in)
    {
        const GmDragItem* item = in.As<GmDragItem>();
        const uint32_t kind = item && !item->isBag ? ItCliItemGetMaterial(item->item) : ITEM_KINDS;
        in.answer = IsListed(kind) ? GM_DRAG_PUT : GM_DRAG_REFUSED;
        Light(IsListed(kind) ? kind : ITEM_KINDS);
    }
    void Drop(const FrDropMsg& in)
    {
        if (const GmDragItem* item = in.As<GmDragItem>())
            Put({item->item, (in.modifiers >> KEY_SHIFT & 1) != 0});
    }
    void Leave(const FrDropTargetMsg& in)
    {
        if (!in.isTarget)
            Light(ITEM_KINDS);
    }
    void Put(const InvPanePutMsg& in)
    {
        const uint32_t kind = ItCliItemGetMaterial(in.item);
        Light(ITEM_KINDS);
        if (IsListed(kind))
            GamePost(ItemMoveWanted{in.item, Bag(), kind, InvDropSplits(in.item, in.splits)});
    }
    void HearEntry(const FrNotifyMsg& in)
    {
        if (in.As<InvPaneDragDone>())
            FrNotifyParent(Frame(), in);
    }

protected:
    void Show(uint32_t slot, ItemId item) override
    {
        if (IsListed(slot))
            FrSendMessage(Child(ChildOf(slot)), InvElementItemMsg{item});
    }

private:
    static constexpr uint32_t COLUMNS = 3;
    static constexpr float EDGE = 4;
    static constexpr FrArea STEP = {72, 20};

    static bool IsListed(uint32_t kind)
    {
        constexpr uint32_t NOT_LISTED = 2;
        return kind < ITEM_KINDS && !(ConstItemGetKind(kind).flags & NOT_LISTED);
    }
    static uint32_t ChildOf(uint32_t kind) { return ConstItemGetKind(kind).order + 1; }

    void Light(uint32_t kind)
    {
        const uint32_t before = std::exchange(m_lit, kind);
        if (before == kind)
            return;
        if (before != ITEM_KINDS)
            FrSendMessage(Child(ChildOf(before)), InvElementLitMsg{false});
        if (kind != ITEM_KINDS)
            FrSendMessage(Child(ChildOf(kind)), InvElementLitMsg{true});
    }

    uint32_t m_entries = 0;
    uint32_t m_lit = ITEM_KINDS;     // where what is dragged belongs
};

constexpr FrRow<InvElementBag> ROWS[] = {
    FrOn<FrCreateMsg, &InvElementBag::Create>,    FrOn<FrBuildMsg, &InvElementBag::Build>,
    FrOn<FrLayoutMsg, &InvElementBag::Place>,     FrOn<FrMeasureMsg, &InvElementBag::Measure>,
    FrOn<FrDragOverMsg, &InvElementBag::Judge>,   FrOn<FrDropMsg, &InvElementBag::Drop>,
    FrOn<FrDropTargetMsg, &InvElementBag::Leave>, FrOn<InvPanePutMsg, &InvElementBag::Put>,
    FrOn<FrNotifyMsg, &InvElementBag::HearEntry>,
};
}

constinit const FrClass InvElementBagProc = {.rows = ROWS};
