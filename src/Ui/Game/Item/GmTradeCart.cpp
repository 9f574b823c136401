#include "Ui/Game/Item/GmTradeCart.h"

#include "Client/Chat/CommCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ControlEvents.h"
#include "Events/ItemEvents.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Item/GmItemSplit.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Window/GmDrag.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiCtlDlg.h"

#include <array>

namespace
{
constexpr FrArea SLOT = {52, 64};

// Only what lies in the own bags, and may belong to others.
bool CanBeTraded(ItemId item, bool isBag)
{
    return ItCliItemExists(item) && ItCliIsBagIndex(ItCliItemGetBagIndex(item)) &&
           !(ItCliItemGetFlags(item) & ITEM_STAYS) && (!isBag || ItCliItemGetBagSize(item).position == BAG_NONE);
}

// --- A slot ---

FR_MESSAGE(6, CartAsked, ItemId item; bool isTaken;);     // would the cart take it?
FR_MESSAGE(7, CartDropped, ItemId item;);
FR_MESSAGE(8, CartEmptied, ItemId item;);     // the player has taken it out; another one may lie there by now
FR_MESSAGE(9, CartTouched, bool isVeiled;);

class CartSlot : public CtlInstance
{
public:
    void Create()
    {
        FrSetMouseMask(Frame(), FR_MOUSE_DROP);
        FrSendMessage(Frame(), GmItemImageSizeMsg{SLOT});
    }
    void Press(const FrPressMsg& in)
    {
        if (FrNotifyParent(Frame(), CartTouched{}).isVeiled)
            return;
        if (in.isDouble && in.button == OsMouseButton::LEFT)
            FrNotifyParent(Frame(), CartEmptied{ItemId{FrSendMessage(Frame(), GmItemImageGetMsg{}).item}});
        else
            m_drag.Press(in);
    }
    void Move(const FrMouseMoveMsg& in)
    {
        constexpr FrArea SIZE = {39, 48};
        const uint32_t item = FrSendMessage(Frame(), GmItemImageGetMsg{}).item;
        if (!item || !FrIsEnabledInWindow(Frame()) || !m_drag.Starts(in))
            return;
        const uint32_t count = FrSendMessage(Frame(), GmItemImageGetCountMsg{}).count;     // as many as are offered
        const FrameId image = m_drag.Begin(
            Frame(), GmDragTradeItem{ItemId{item}},
            {&GmCtlItemImageProc, SIZE,
             GmItemImageParam{GM_ITEM_NO_BACK | GM_ITEM_FADED | GM_ITEM_COUNT, 0, item, GmItemKind::ITEM}});
        FrSendMessage(image, GmItemImageCountMsg{static_cast<int32_t>(count)});
        UpdateLook();
    }
    void Release(const FrReleaseMsg& in) { m_drag.Release(in); }
    void Drag(const FrDragMoveMsg& in) { GmDragFeedback(Frame(), in.answer); }
    void EndDrag(const FrDragEndMsg& in)
    {
        m_drag.End(Frame());
        UpdateLook();
        if (in.answer == GM_DRAG_TAKEN)
            FrNotifyParent(Frame(), CartEmptied{in.As<GmDragTradeItem>()->item});
    }

    void DragOver(FrDragOverMsg& in) const
    {
        in.answer = Takes(in) ? GM_DRAG_PUT : IsElsewhere(in) ? GM_DRAG_MOUNTED_BAG : GM_DRAG_REFUSED;
    }
    void BeTarget(const FrDropTargetMsg& in)
    {
        m_isTarget = in.isTarget && !FrNotifyParent(Frame(), CartTouched{}).isVeiled;
        UpdateLook();
    }
    void Drop(FrDropMsg& in)
    {
        BeTarget({false});
        if (!Takes(in))
        {
            if (IsElsewhere(in))
                CommCliShowText(CHAT_ERROR, TEXT_TRADED_OUT_OF_BAGS);
            in.answer = GM_DRAG_REFUSED;
            return;
        }
        in.answer = GM_DRAG_PUT;
        FrNotifyParent(Frame(), CartDropped{in.As<GmDragItem>()->item});
    }

private:
    bool Takes(const FrDrag& in) const
    {
        const auto* dragged = in.As<GmDragItem>();
        return dragged && CanBeTraded(dragged->item, dragged->isBag) &&
               FrNotifyParent(Frame(), CartAsked{dragged->item}).isTaken;
    }

    // Worn, or in the storage.
    static bool IsElsewhere(const FrDrag& in)
    {
        const auto* dragged = in.As<GmDragItem>();
        return dragged && ItCliItemExists(dragged->item) && !ItCliIsBagIndex(ItCliItemGetBagIndex(dragged->item));
    }

    void UpdateLook() const
    {
        FrSendMessage(Frame(), GmItemImageFlagsMsg{GM_ITEM_COUNT | (m_isTarget ? uint32_t{GM_ITEM_FRAMED} : 0) |
                                                   (m_drag.IsDragging() ? uint32_t{GM_ITEM_OTHER_BACK} : 0)});
    }

    GmDragSource m_drag;
    bool m_isTarget = false;
};

constexpr FrRow<CartSlot> SLOT_ROWS[] = {
    FrOn<FrCreateMsg, &CartSlot::Create>,     FrOn<FrPressMsg, &CartSlot::Press>,
    FrOn<FrMouseMoveMsg, &CartSlot::Move>,    FrOn<FrReleaseMsg, &CartSlot::Release>,
    FrOn<FrDragMoveMsg, &CartSlot::Drag>,     FrOn<FrDragEndMsg, &CartSlot::EndDrag>,
    FrOn<FrDragOverMsg, &CartSlot::DragOver>, FrOn<FrDropTargetMsg, &CartSlot::BeTarget>,
    FrOn<FrDropMsg, &CartSlot::Drop>,
};
constinit const FrClass CART_SLOT = {.rows = SLOT_ROWS, .base = &GmCtlItemImageProc};

// --- The cart. Its first children are the slots. ---

enum : uint32_t
{
    SUMMARY = GM_TRADE_CART_SLOTS,
    SPLIT
};

class TradeCart : public GmPlain
{
public:
    void Create();

    // --- From its owner ---
    void AddForPartner(const GmTradeCartAddMsg& in) { Put(in); }
    void Clear()
    {
        while (!m_isLocked && m_count > 0)
            TakeOut(m_count - 1, true);
    }
    void Refuse(const GmTradeCartRefusedMsg& in)
    {
        if (const uint32_t slot = in.item == ItemId{} ? m_count - 1 : Find(in.item); slot < m_count)
            TakeOut(slot, false);
    }
    void SetVeil(const GmTradeCartVeilMsg& in);
    void SetLock(const GmTradeCartLockMsg& in) { m_isLocked = in.isLocked; }

    // --- The player ---
    void HearSlot(const FrNotifyMsg& in)
    {
        if (auto* question = in.As<CartAsked>())
            question->isTaken = !m_isVeiled && m_count < GM_TRADE_CART_SLOTS && Find(question->item) == m_count;
        else if (auto* touched = in.As<CartTouched>())
            touched->isVeiled = m_isVeiled;
        else if (const auto* dropped = in.As<CartDropped>())
            Add(dropped->item);
        else if (const auto* emptied = in.As<CartEmptied>(); emptied && !m_isVeiled)
            Lose(emptied->item);
    }
    void HearSplit(const GmItemSplitDone& in) { AddByPlayer({in.item, in.quantity}); }

    // --- What happens to the items ---
    void HearLeft(const ItemLeft& in)
    {
        if (IsPartners())
            Lose(in.item);
        else
            Later();     // when it is only moved, it lies in another slot by then
    }
    void Refresh() override
    {
        for (uint32_t slot = IsPartners() ? 0 : m_count; slot-- > 0;)
            if (!CanBeTraded(m_items[slot].item, false))
                Lose(m_items[slot].item);
        Show();
    }
    template <typename Event>
    void HearItem(const Event& in)
    {
        const uint32_t slot = Find(in.item);
        if (slot == m_count)
            return;
        const bool isThere = CanBeTraded(in.item, false) && m_items[slot].quantity <= ItCliItemGetQuantity(in.item);
        if (IsPartners() || isThere)
            Later();     // its name, too
        else
            Lose(in.item);
    }

    void Arrange(FrRoom& in)
    {
        const float gap = FrGetFontHeight(Frame()) / 2;
        Margins room(in);
        for (const uint32_t side : {MARGINS_LEFT, MARGINS_RIGHT, MARGINS_TOP, MARGINS_BOTTOM})
            room.Inset(side, gap);
        Margins slots = room;
        room.Inset(MARGINS_BOTTOM, SLOT.height + gap);
        room.Place(Child(SUMMARY), MARGINS_TOP | MARGINS_FILL_WIDTH);
        for (uint32_t slot = 0; slot < GM_TRADE_CART_SLOTS; ++slot)
            slots.Place(Child(slot), MARGINS_BOTTOM | MARGINS_LEFT | MARGINS_CUT_WIDTH,
                        {MARGINS_WIDTH | MARGINS_HEIGHT, SLOT.width, SLOT.height});
    }

private:
    bool IsPartners() const { return FrTestStyle(Frame(), GM_TRADE_CART_VEILED) != 0; }
    uint32_t Find(ItemId item) const     // the count when it isn't there
    {
        uint32_t slot = 0;
        while (slot < m_count && m_items[slot].item != item)
            ++slot;
        return slot;
    }
    void Add(ItemId item);
    void AddByPlayer(const GmTradeItem& item)
    {
        if (Find(item.item) == m_count && Put(item))
            FrNotifyParent(Frame(), GmTradeCartAdded{item});
    }
    bool Put(const GmTradeItem& item)
    {
        if (m_count == GM_TRADE_CART_SLOTS)
            return false;
        m_items[m_count++] = item;
        Later();
        return true;
    }
    void TakeOut(uint32_t slot, bool tells);
    void Lose(ItemId item)
    {
        if (const uint32_t slot = Find(item); slot < m_count && !m_isLocked)
            TakeOut(slot, true);
    }
    void Show();

    std::array<GmTradeItem, GM_TRADE_CART_SLOTS> m_items{};     // the first ones are filled
    uint32_t m_count = 0;
    bool m_isVeiled = false, m_isLocked = false;
};

void TradeCart::Create()
{
    for (uint32_t slot = 0; slot < GM_TRADE_CART_SLOTS; ++slot)
        FrCreate(Frame(), {.id = slot,
                           .proc = &CART_SLOT,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = GmItemImageParam{.flags = GM_ITEM_COUNT}});
    FrIgnoreMouse(FrCreate(Frame(), {.id = SUMMARY, .proc = &CtlTextMlProc, .style = FR_STYLE_ARRANGED}));
    SetVeil({IsPartners()});
}

void TradeCart::SetVeil(const GmTradeCartVeilMsg& in)
{
    constexpr float VEILED = 0.5f;
    m_isVeiled = in.isVeiled;
    for (uint32_t slot = 0; slot < GM_TRADE_CART_SLOTS; ++slot)
        FrSetAlpha(Child(slot), m_isVeiled ? VEILED : 1);
}

// Of a stack the player says first how many.
void TradeCart::Add(ItemId item)
{
    const uint32_t quantity = ItCliItemGetQuantity(item);
    if (quantity <= 1)
        return AddByPlayer({item, quantity});
    FrDestroy(Child(SPLIT));
    const GmItemSplitParam parameter = {item, TEXT_OFFER_ITEM, TEXT_HOW_MANY_TO_OFFER};
    FrHandlerPush(FrCreate(Frame(), {.id = SPLIT, .proc = &GmItemSplitProc, .parameter = parameter}), &UiCtlDlgProc,
                  UI_CTL_DLG_CLOSE);
}

void TradeCart::TakeOut(uint32_t slot, bool tells)
{
    const GmTradeItem item = m_items[slot];
    std::shift_left(m_items.begin() + slot, m_items.begin() + m_count, 1);
    --m_count;
    Later();
    if (tells)
        FrNotifyParent(Frame(), GmTradeCartRemoved{item});
}

void TradeCart::Show()
{
    CodedText summary;
    for (uint32_t slot = 0; slot < GM_TRADE_CART_SLOTS; ++slot)
    {
        const GmTradeItem item = slot < m_count ? m_items[slot] : GmTradeItem{};
        FrSendMessage(Child(slot), GmItemImageItemMsg{0, IdNumber(item.item), GmItemKind::ITEM});
        FrSendMessage(Child(slot), GmItemImageCountMsg{static_cast<int32_t>(item.quantity)});
        if (item.item == ItemId{})
            continue;
        const CodedText name = ItCliItemGetName(item.item, ITEM_NAME_FULL, item.quantity);
        const CodedText entry = item.quantity == 1 ? CodedText{TEXT_ONE_ITEM, Str1(name)} : name;
        summary = summary ? TextConcat(TextConcat(summary, {TEXT_STRING, Lit1(u". ")}), entry) : entry;
    }
    CtlTextMlSetText(Child(SUMMARY), summary ? summary : CodedText(TEXT_EMPTY));
}

constexpr FrRow<TradeCart> ROWS[] = {
    FrOn<FrCreateMsg, &TradeCart::Create>,
    FrOn<FrLayoutMsg, &TradeCart::Arrange>,
    FrOn<FrMeasureMsg, &TradeCart::Arrange>,
    FrOn<FrNotifyMsg, &TradeCart::HearSlot>,
    FrFrom<SPLIT, GmItemSplitDone, &TradeCart::HearSplit>,
    // from its owner
    FrOn<GmTradeCartAddMsg, &TradeCart::AddForPartner>,
    FrOn<GmTradeCartClearMsg, &TradeCart::Clear>,
    FrOn<GmTradeCartRefusedMsg, &TradeCart::Refuse>,
    FrOn<GmTradeCartVeilMsg, &TradeCart::SetVeil>,
    FrOn<GmTradeCartLockMsg, &TradeCart::SetLock>,
    // what happens to the items
    FrHear<ItemLeft, &TradeCart::HearLeft>,
    FrHear<ItemChanged, &TradeCart::HearItem<ItemChanged>>,
    FrHear<ItemIconChanged, &TradeCart::HearItem<ItemIconChanged>>,
};
}

constinit const FrClass GmTradeCartProc = {.rows = ROWS};
