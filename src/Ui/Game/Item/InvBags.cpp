#include "Ui/Game/Item/InvBags.h"

#include "Client/Chat/CommCli.h"
#include "Client/Item/ItCli.h"
#include "Events/ItemEvents.h"
#include "Events/WindowEvents.h"
#include "Text/ActionNames.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"
#include "Ui/Game/Shared/Item/InvDrop.h"
#include "Ui/Game/Shared/Item/InvSlot.h"
#include "Ui/Game/Shared/Window/GmLate.h"
#include "Ui/GameControls/UiArt.h"
#include "Ui/GameControls/UiTip.h"
#include "Ui/Shell/UiWait.h"

namespace
{
// --- The bags ---

constexpr uint32_t TRASH = INV_CARRIED_BAGS;     // behind the slots
constexpr FrChild CHILDREN[] = {
    {0, u"Slot1", &InvSlotProc}, {1, u"Slot2", &InvSlotProc}, {2, u"Slot3", &InvSlotProc},
    {3, u"Slot4", &InvSlotProc}, {4, u"Slot5", &InvSlotProc}, {TRASH, u"Trash", &InvTrashProc},
};
constexpr InvBack BACKS[] = {InvBack::BACKPACK, InvBack::POUCH, InvBack::BAG, InvBack::BAG, InvBack::POUCH};
static_assert(std::size(BACKS) == INV_CARRIED_BAGS);

class InvBags : public GmLate
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrCreateChildren(Frame(), CHILDREN, u"Inventory-Bags");
        Open({BAG_NONE});
        Refresh();
        ShowKeys();
    }
    void Refresh() override
    {
        for (uint32_t bag = 0; bag < INV_CARRIED_BAGS; ++bag)
        {
            FrSendMessage(Child(bag), InvSlotItemMsg{ItCliOwnBagGetItem(bag)});
            FrSendMessage(Child(bag),
                          InvSlotFlagsMsg{INV_SLOT_TAKES_EMPTY_BAGS | INV_SLOT_TAKES_FULL_BAGS | INV_SLOT_TAKES_ITEMS});
        }
        if (ItCliOwnBagGetItem(INV_BAG_EQUIPMENT) == ItemId{})     // else the tip is the bag's own
            UiTipSetText(Child(INV_BAG_EQUIPMENT), TEXT_ONLY_BAG_FOR_EQUIPMENT);
    }
    void Open(const InvBagsOpenMsg& in)
    {
        for (uint32_t bag = 0; bag < INV_CARRIED_BAGS; ++bag)
            FrSendMessage(Child(bag), InvSlotBackMsg{bag == in.bag ? InvBack::CHOSEN : BACKS[bag]});
    }
    void ShowKeys()
    {
        constexpr uint32_t KEYS = 4;     // actions
        for (uint32_t bag = 0; bag < KEYS; ++bag)
        {
            const uint32_t key = FrKeyMapFind(ACTION_BACKPACK + bag);
            FrSendMessage(Child(bag), InvSlotKeyMsg{key < KEY_CODES ? key : 0});
        }
    }

    void HearSlot(const FrNotifyMsg& in)
    {
        if (in.child >= INV_CARRIED_BAGS)
            return;
        if (in.As<InvSlotClicked>())
            FrNotifyParent(Frame(), InvBagClicked{in.child});
        else if (in.As<InvSlotDragRests>())
            FrNotifyParent(Frame(), InvBagDragRests{in.child});
        else if (const auto* item = in.As<InvSlotDropped>())
            Drop(in.child, item->item, item->splits);
    }

private:
    static void Drop(uint32_t bag, ItemId item, bool splits);
};

// A worn bag changes its place, or becomes an item among others; an empty one from the inventory is worn.
void InvBags::Drop(uint32_t bag, ItemId item, bool splits)
{
    const bool isOccupied = ItCliOwnBagGetItem(bag) != ItemId{};
    const auto [position, count] = ItCliItemGetBagSize(item);
    const uint32_t worn = ItCliItemGetEquipSlot(item);
    if (position != BAG_NONE && count == 0 && isOccupied)
        ItCliRequestBagMove(item, bag, ITEM_SLOT_ANY);
    else if (position != BAG_NONE && (position == 0 || bag == 0))
        CommCliShowText(CHAT_ERROR, TEXT_BAG_IS_NOT_EMPTY);     // the first one stays where it is
    else if (position != BAG_NONE)
        ItCliRequestBagIndex(position, bag);
    else if (ItCliItemGetData(item).type == ITEM_TYPE_BAG && !isOccupied)
        ItCliRequestBagEquip(item, bag);
    else if (worn != ITEM_SLOT_NONE)
        GmItemHelpersUnequipToBag(GmItemHelpersOwnerToAgent(ItCliItemGetOwner(item)), worn, bag, ITEM_SLOT_ANY);
    else
        GamePost(ItemMoveWanted{item, bag, ITEM_SLOT_ANY, InvDropSplits(item, splits)});
}

constexpr FrRow<InvBags> ROWS[] = {
    FrOn<FrCreateMsg, &InvBags::Create>,   FrOn<InvBagsOpenMsg, &InvBags::Open>,
    FrOn<FrNotifyMsg, &InvBags::HearSlot>, FrHear<FrKeyMapMsg, &InvBags::ShowKeys>,
    FrHear<BagAdded, &InvBags::Later>,     FrHear<BagsSwapped, &InvBags::Later>,
    FrHear<BagRemoved, &InvBags::Later>,
};

// --- The trash ---

class InvTrash : public CtlInstance
{
public:
    void Create() { FrSetMouseMask(Frame(), FR_MOUSE_DROP); }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), ART_BIN, in.rect, LAYER);
    }
    void Judge(FrDragOverMsg& in) { in.answer = Takes(in) ? GM_DRAG_TRASH : GM_DRAG_REFUSED; }
    void Drop(const FrDropMsg& in)
    {
        if (!Takes(in))
            return;
        m_item = in.As<GmDragItem>()->item;
        constexpr uint32_t FULL = ITEM_NAME_COLORED | ITEM_NAME_WITH_QUANTITY;     // all of a stack goes
        UiAsk(Frame(), ASK, {TEXT_DESTROY_QUESTION, Str1(ItCliItemGetName(m_item, FULL))},
              {.yes = TEXT_OK, .no = TEXT_CANCEL, .style = DLG_MSG_SIGN_0});
    }
    void Destroy(const UiAnswered& in)
    {
        if (in.yes)
            ItCliItemDestroy(m_item);
    }
    void LoseItem(const ItemLeft& in)
    {
        if (in.item == m_item)
            FrDestroy(Child(ASK));
    }

private:
    static constexpr uint32_t ASK = 0;

    // Bags that hold something are safe, and so is the first one.
    static bool Takes(const FrAnyMsg& what)
    {
        const GmDragItem* item = what.As<GmDragItem>();
        if (!item || !ItCliItemExists(item->item))
            return false;
        const auto [position, count] = ItCliItemGetBagSize(item->item);
        return !item->isBag || (count == 0 && position != 0);
    }

    ItemId m_item{};
};
constexpr FrRow<InvTrash> TRASH_ROWS[] = {
    FrOn<FrCreateMsg, &InvTrash::Create>,      FrOn<FrBuildMsg, &InvTrash::Build>,
    FrOn<FrDragOverMsg, &InvTrash::Judge>,     FrOn<FrDropMsg, &InvTrash::Drop>,
    FrFrom<0, UiAnswered, &InvTrash::Destroy>, FrHear<ItemLeft, &InvTrash::LoseItem>,
};
}

constinit const FrClass InvBagsProc = {.rows = ROWS};
constinit const FrClass InvTrashProc = {.rows = TRASH_ROWS};
