#include "Ui/Game/Shared/Item/InvSlot.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Graphics/Core/GrTex.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/InvDrop.h"
#include "Ui/Game/Shared/Window/GmCell.h"

namespace
{
constexpr uint32_t BACK_LAYER = 1;
constexpr FrArea PICTURE = {39, 48};

class InvSlot : public CtlInstance
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        UpdateLook();
    }
    void Build(const FrBuildMsg& in)
    {
        if (HasBack() && !IsAway() && in.Has(BACK_LAYER))
            GmCellAdd(Frame(), InvSlotGetArt(), uint32_t(m_back), in.rect, BACK_LAYER);
    }

    // --- From its owner ---
    void SetItem(const InvSlotItemMsg& in)
    {
        if (std::exchange(m_target.item, in.item) == in.item)
            return;
        m_isBusy = false;
        FrSendMessage(Frame(), GmItemImageItemMsg{0, IdNumber(in.item), GmItemKind::ITEM});
        UpdateLook();
        if (FrIsHovered(Frame()))
            ShowHand();
    }
    void SetBack(const InvSlotBackMsg& in) { Change(m_back, in.back); }
    void SetPositions(const InvSlotWornMsg& in) { m_target.positions = in.positions; }
    void SetFlags(const InvSlotFlagsMsg& in) { Change(m_target.flags, in.flags); }
    void SetKey(const InvSlotKeyMsg& in) { FrSendMessage(Frame(), GmItemImageKeyMsg{in.key}); }
    void SetBusy(const InvSlotBusyMsg& in) { Change(m_isBusy, in.isBusy); }

    // --- Taken up ---
    void Press(const FrPressMsg& in)
    {
        if (in.button != OsMouseButton::LEFT)
            return;
        if (!in.isDouble)
            m_drag.Press(in);
        else if (m_target.item != ItemId{})
            FrNotifyParent(Frame(), InvSlotClickedTwice{});
    }
    void Move(const FrMouseMoveMsg& in)
    {
        if (m_target.item == ItemId{} || m_target.flags & INV_SLOT_HELD || !m_drag.Starts(in))
            return;
        const GmItemImageParam image = {INV_IMAGE_DRAGGED, 0, IdNumber(m_target.item), GmItemKind::ITEM};
        Change(m_isTaken, true);
        m_drag.Begin(Frame(), GmDragItem{m_target.item, ItCliItemGetData(m_target.item).type == ITEM_TYPE_BAG},
                     {&GmCtlItemImageProc, PICTURE, image});
    }
    void Release(const FrReleaseMsg& in)
    {
        if (m_drag.Release(in))
            FrNotifyParent(Frame(), InvSlotClicked{});
    }
    void Use(const InvSlotUseMsg& in)
    {
        if (m_target.item == ItemId{})
            return;
        FrDragCancel();
        m_used.reset(in.texture ? GrTextureDuplicate(in.texture) : nullptr);
        Change(m_isTaken, true);
        FrDragBegin(Frame(), OsMouseButton::LEFT, FrDragMode::NEXT_PRESS, GmDragUse{m_target.item, in.kind});
    }
    void Carry(const FrDragMoveMsg& in) { InvDropShowCursor(Frame(), in, m_used.get()); }
    void EndDrag()
    {
        m_drag.End(Frame());
        m_used.reset();
        Change(m_isTaken, false);
        ShowHand();
        FrNotifyParent(Frame(), InvSlotDragDone{});
    }
    void Hover(const FrHoverMsg& in)
    {
        if (in.isOver && !m_isTaken)
            ShowHand();
    }
    void LoseItem(const ItemLeft& in)
    {
        if (m_isTaken && in.item == m_target.item)
            FrDragCancel();
    }

    // --- Dropped here ---
    void Judge(FrDragOverMsg& in)
    {
        const InvDrop drop = InvDropFind(in, Target());
        const GmDragItem* item = drop.answer == GM_DRAG_PUT ? in.As<GmDragItem>() : nullptr;
        m_over = item ? item->item : ItemId{};
        in.answer = drop.answer;
        Change(m_isWanted, drop.act && !GmDragIsRefused(drop.answer));
    }
    void Drop(const FrDropMsg& in)
    {
        const InvDrop drop = InvDropFind(in, Target());
        Change(m_isWanted, false);
        if (drop.act)
            drop.act(in, Target());
    }
    void EnterOrLeave(const FrDropTargetMsg& in)
    {
        constexpr float SECONDS = 0.5f;
        if (in.isTarget)
            return FrTimerSet(Frame(), RESTS, SECONDS);
        FrTimerKill(Frame(), RESTS);
        Change(m_isWanted, false);
    }
    void Rest(const FrTimerMsg& in)
    {
        if (in.timer == RESTS &&
            (ItCliItemGetBagSize(m_target.item).position != INV_BAG_EQUIPMENT || ItCliItemIsEquippable(m_over)))
            FrNotifyParent(Frame(), InvSlotDragRests{});
    }

private:
    static constexpr uint32_t RESTS = 0;

    bool IsAway() const { return m_isTaken || m_isBusy; }
    bool IsPlace() const { return m_back == InvBack::CHOSEN || m_back == InvBack::WORN; }     // also under an item
    bool HasBack() const
    {
        return m_back != InvBack::NONE && !(m_target.flags & INV_SLOT_INACTIVE) &&
               (IsPlace() || m_target.item == ItemId{});
    }
    InvTarget Target() const
    {
        InvTarget target = m_target;
        target.slot = Frame();
        return target;
    }

    template <typename Value>
    void Change(Value& value, Value to)
    {
        if (std::exchange(value, to) != to)
            UpdateLook();
    }
    void UpdateLook()
    {
        struct Shown
        {
            uint32_t slot, image;
        };
        constexpr Shown SHOWN[] = {{INV_SLOT_MARKED, GM_ITEM_MARK},
                                   {INV_SLOT_VALUABLE, GM_ITEM_OTHER_MARK},
                                   {INV_SLOT_TIP_BESIDE, GM_ITEM_TIP_BESIDE},
                                   {INV_SLOT_LIT, GM_ITEM_FRAMED},
                                   {INV_SLOT_COUNTED, GM_ITEM_COUNT}};
        uint32_t image = m_isWanted ? +GM_ITEM_FRAMED : 0u;
        for (const Shown& shown : SHOWN)
            if (m_target.flags & shown.slot)
                image |= shown.image;
        if (IsAway())
            image |= GM_ITEM_OTHER_BACK;
        else if (m_target.flags & INV_SLOT_INACTIVE)
            image |= GM_ITEM_INACTIVE | GM_ITEM_NO_BACK;
        else if (HasBack())
            image |= GM_ITEM_NO_BACK;
        FrSendMessage(Frame(), GmItemImageFlagsMsg{image});
    }
    void ShowHand() const
    {
        constexpr ImgPoint PALM = {7, 14};
        if (m_target.item != ItemId{})
            FrCursorSetImage(Frame(), ART_CURSOR_OPEN_HAND.name, PALM);
        else
            FrCursorReset(Frame());
    }

    InvTarget m_target;
    InvBack m_back = InvBack::NONE;
    GmDragSource m_drag;
    Owned<HGrTexture> m_used;     // what the mouse carries, over the cursor
    ItemId m_over{};              // that could be put here
    bool m_isTaken = false, m_isBusy = false, m_isWanted = false;
};

constexpr FrRow<InvSlot> ROWS[] = {
    FrAfter<FrCreateMsg, &InvSlot::Create>,
    FrOn<FrBuildMsg, &InvSlot::Build>,
    // from its owner
    FrOn<InvSlotItemMsg, &InvSlot::SetItem>,
    FrOn<InvSlotBackMsg, &InvSlot::SetBack>,
    FrOn<InvSlotWornMsg, &InvSlot::SetPositions>,
    FrOn<InvSlotFlagsMsg, &InvSlot::SetFlags>,
    FrOn<InvSlotKeyMsg, &InvSlot::SetKey>,
    FrOn<InvSlotBusyMsg, &InvSlot::SetBusy>,
    // taken up
    FrOn<FrPressMsg, &InvSlot::Press>,
    FrOn<FrMouseMoveMsg, &InvSlot::Move>,
    FrOn<FrReleaseMsg, &InvSlot::Release>,
    FrOn<InvSlotUseMsg, &InvSlot::Use>,
    FrOn<FrDragMoveMsg, &InvSlot::Carry>,
    FrOn<FrDragEndMsg, &InvSlot::EndDrag>,
    FrOn<FrHoverMsg, &InvSlot::Hover>,
    FrHear<ItemLeft, &InvSlot::LoseItem>,
    // dropped here
    FrOn<FrDragOverMsg, &InvSlot::Judge>,
    FrOn<FrDropMsg, &InvSlot::Drop>,
    FrOn<FrDropTargetMsg, &InvSlot::EnterOrLeave>,
    FrOn<FrTimerMsg, &InvSlot::Rest>,
};
}

constinit const FrClass InvSlotProc = {.rows = ROWS, .base = &GmCtlItemImageProc};

const UiArt& InvSlotGetArt()
{
    constexpr uint32_t SEX = 6;     // a field of appearances
    const CharAppearance* own = CharCliCharacterGetAppearance(CharCliPlayerGetAgent());
    return own && CharCliAppearanceGetField(SEX, own->appearance) ? ART_SLOTS_SECOND : ART_SLOTS_FIRST;
}
