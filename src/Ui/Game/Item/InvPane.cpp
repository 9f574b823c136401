#include "Ui/Game/Item/InvPane.h"

#include "Client/Item/ItCli.h"
#include "Client/Trade/TrdCli.h"
#include "Events/TradeEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstKey.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Item/InvUse.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/Shared/Item/InvDrop.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
constexpr uint32_t BACK_LAYER = 0;

void DrawPanel(FrameId frame, const FrBuildMsg& in)
{
    if (in.Has(BACK_LAYER))
        UiArtAdd(frame, ART_PANEL_DARK, in.rect, BACK_LAYER);
}

// --- A bag ---

class InvBag : public InvPane
{
public:
    void Create(const FrCreateMsg& in)
    {
        SetBag(in.Number());
        FrIgnoreMouse(Frame());
        if (!FrTestStyle(Frame(), INV_PANE_PLAIN))
            FrHandlerPush(Frame(), &UiCtlBagTitleProc);
        CreateSlots();
        Label();
    }
    void Label()
    {
        if (Bag() >= INV_CARRIED_BAGS)
            return;
        const CodedText name = ItCliItemGetName(ItCliOwnBagGetItem(Bag()), 0);
        const uint32_t key = FrKeyMapFind(ACTION_BACKPACK + Bag());
        FrSetLabel(Frame(), name ? name : CodedText(TEXT_EMPTY));
        FrSetShortcutText(Frame(), key < KEY_CODES ? ConstKeyGetName(key) : CodedText(TEXT_EMPTY));
    }
    void Build(const FrBuildMsg& in) { DrawPanel(Frame(), in); }
    void Place(const FrLayoutMsg& in)
    {
        for (uint32_t slot = 0; slot < m_slots; ++slot)
        {
            const float x = EDGE + STEP.width * static_cast<float>(slot % COLUMNS);
            const float top = in.height - EDGE - STEP.height * static_cast<float>(slot / COLUMNS);
            FrSetPlacement(Slot(slot), {x, top - SLOT.height, x + SLOT.width, top});
        }
    }
    void Measure(FrMeasureMsg& in)
    {
        const uint32_t rows = (m_slots + COLUMNS - 1) / COLUMNS;
        in.needed = {2 * EDGE + STEP.width * COLUMNS - GAP, 2 * EDGE + STEP.height * static_cast<float>(rows) - GAP};
    }

    // --- The bag itself ---
    void Swap(const BagsSwapped& in)
    {
        if (IsMine(in.agent, in.position) || IsMine(in.agent, in.otherPosition))
            FrDestroy(Frame());
    }
    void Remove(const BagRemoved& in)
    {
        if (IsMine(in.agent, in.position))
            FrDestroy(Frame());
    }
    void Refresh() override
    {
        if (ItCliOwnBagGetSlotCount(Bag()) == m_slots)
            return InvPane::Refresh();
        FrDestroyChildren(Frame());
        CreateSlots();
        FrUpdateRect(Frame());
        FrNotifyParent(Frame(), InvPaneResized{});
    }

    // --- What the player does ---
    void Put(const InvPanePutMsg& in) { Move(in.item, ITEM_SLOT_ANY, in.splits); }
    void HearSlot(const FrNotifyMsg& in)
    {
        const uint32_t slot = in.child - FIRST_SLOT;
        if (slot >= m_slots)
            return;
        if (const auto* page = in.As<InvSlotPageDropped>())
            ItCliRequestBookPage(page->book, page->page, Bag(), slot);
        else if (in.As<InvSlotClickedTwice>())
            InvUse(Child(in.child), ItemAt(slot));
        else if (const auto* item = in.As<InvSlotDropped>())
            Move(item->item, slot, item->splits);
        else if (in.As<InvSlotDragDone>())
            FrNotifyParent(Frame(), InvPaneDragDone{});
    }

protected:
    void Show(uint32_t slot, ItemId item) override
    {
        const std::span<const TrdCliItem> offered = TrdCliGetOwnOffer().items;
        const FrameId frame = Slot(slot);
        uint32_t flags = INV_SLOT_COUNTED | INV_SLOT_NO_EXCHANGE | INV_SLOT_TAKES_ITEMS | INV_SLOT_TAKES_EMPTY_BAGS |
                         INV_SLOT_TAKES_PAGES;
        if (ItCliItemGetWeaponSets(item))
            flags |= INV_SLOT_MARKED;
        if (ItCliItemGetTradeValue(item))
            flags |= INV_SLOT_VALUABLE;
        FrSendMessage(frame, InvSlotItemMsg{item});
        FrSendMessage(frame, InvSlotFlagsMsg{flags});
        const auto found = std::ranges::find(offered, item, &TrdCliItem::item);
        ShowOffered(frame, item, item != ItemId{} && found != offered.end() ? found->quantity : 0);
    }

private:
    // Of a stack the rest is still there.
    static void ShowOffered(FrameId slot, ItemId item, uint32_t quantity)
    {
        constexpr int32_t ALL = -1;
        const uint32_t owned = ItCliItemGetQuantity(item);
        const bool isPart = quantity && quantity < owned;
        FrSendMessage(slot, InvSlotBusyMsg{quantity && !isPart});
        FrSendMessage(slot, GmItemImageCountMsg{isPart ? static_cast<int32_t>(owned - quantity) : ALL});
    }

    static constexpr uint32_t FIRST_SLOT = 2, COLUMNS = 5;
    static constexpr float EDGE = 4, GAP = 2;
    static constexpr FrArea SLOT = {39, 48}, STEP = {SLOT.width + GAP, SLOT.height + GAP};

    FrameId Slot(uint32_t slot) const { return Child(FIRST_SLOT + slot); }
    ItemId ItemAt(uint32_t slot) const
    {
        const std::vector<ItemId> items = ItCliOwnBagListItems(Bag());
        return slot < items.size() ? items[slot] : ItemId{};
    }
    void CreateSlots()
    {
        m_slots = ItCliOwnBagGetSlotCount(Bag());
        for (uint32_t slot = 0; slot < m_slots; ++slot)
            FrCreate(Frame(), {.id = FIRST_SLOT + slot, .proc = &InvSlotProc});
        ShowAll();
    }
    void Move(ItemId item, uint32_t slot, bool splits) const
    {
        GamePost(ItemMoveWanted{item, Bag(), slot, InvDropSplits(item, splits)});
    }

    uint32_t m_slots = 0;
};

constexpr FrRow<InvBag> BAG_ROWS[] = {
    FrOn<FrCreateMsg, &InvBag::Create>,
    FrOn<FrBuildMsg, &InvBag::Build>,
    FrOn<FrLayoutMsg, &InvBag::Place>,
    FrOn<FrMeasureMsg, &InvBag::Measure>,
    FrHear<FrKeyMapMsg, &InvBag::Label>,
    FrOn<InvPanePutMsg, &InvBag::Put>,
    FrOn<FrNotifyMsg, &InvBag::HearSlot>,
    // what the server tells
    FrHear<BagsSwapped, &InvBag::Swap>,
    FrHear<BagRemoved, &InvBag::Remove>,
    FrHear<BagResized, &InvBag::HearBag<BagResized>>,
    FrHear<TradeItemOffered, &InvBag::HearItem<TradeItemOffered>>,
    FrHear<TradeItemWithdrawn, &InvBag::HearItem<TradeItemWithdrawn>>,
};
}

// --- What all panes share ---

bool InvPane::IsMine(AgentId agent, uint32_t bag) const
{
    return bag == m_bag && agent == ItCliGetOwnInventoryAgent();
}

void InvPane::ShowAll()
{
    const std::vector<ItemId> items = ItCliOwnBagListItems(m_bag);
    for (uint32_t slot = 0; slot < items.size(); ++slot)
        Show(slot, items[slot]);
}

void InvPane::ShowLater(uint32_t slot, uint32_t count)
{
    for (const uint32_t end = slot + count; slot < end; ++slot)
        m_changed.SetBits(slot, 1, 1);
    Later();
}

void InvPane::Refresh()
{
    const BitSet changed = std::exchange(m_changed, {});
    const std::vector<ItemId> items = ItCliOwnBagListItems(m_bag);
    for (uint32_t slot = 0; slot < items.size(); ++slot)
        if (changed.Test(slot))
            Show(slot, items[slot]);
}

namespace
{
constexpr FrRow<InvPane> PANE_ROWS[] = {
    FrHear<ItemPlaced, &InvPane::HearMoved<ItemPlaced>>,
    FrHear<ItemLeft, &InvPane::HearMoved<ItemLeft>>,
    FrHear<BagCompacted, &InvPane::HearBag<BagCompacted>>,
    FrHear<ItemChanged, &InvPane::HearItem<ItemChanged>>,
    FrHear<ItemWeaponSetsChanged, &InvPane::HearItem<ItemWeaponSetsChanged>>,
    GM_LATE_ROW,
};
}
constinit const FrRows InvPane::SHARED = PANE_ROWS;
constinit const FrClass InvBagProc = {.rows = BAG_ROWS};
