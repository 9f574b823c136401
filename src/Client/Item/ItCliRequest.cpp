// What the player asks of the server about items, and what it answers to the windows that asked.
//
// Windows keep ids: a request about what has gone meanwhile sends nothing.
#include "Client/Item/ItCliInt.h"

#include "Events/ItemEvents.h"
#include "Text/Const/ConstItemPvp.h"

namespace
{
constexpr uint32_t BOOK_PAGES = 18;
constexpr uint32_t DYES_MOST = 4;
constexpr uint32_t DYE_COLORS = 14;
constexpr uint32_t PVP_UPGRADES_MOST = 3;

// Sends a message about items that must all be there.
template <typename Message>
void SendAbout(std::initializer_list<ItemId> items, const Message& message)
{
    if (std::all_of(items.begin(), items.end(), ItCliItemExists))
        GameSend(message);
}

uint32_t FindRoom()
{
    uint32_t position = 0;
    while (position < BAGS_WORN && ItCliOwnBagGetItemCount(position) >= ItCliOwnBagGetSlotCount(position))
        ++position;
    return position < BAGS_WORN ? position : BAG_NONE;
}

// The container to which an item can be moved, or none.
ContainerId FindTarget(ItemId id, uint32_t position, uint32_t slot)
{
    const ItCliItem* item = ItCliFind(id);
    const ContainerId container = ItCliOwnBagGetId(position == BAG_ANY ? FindRoom() : position);
    const bool isThere = item && item->container == container && item->slot == slot;
    return item && !isThere ? container : ContainerId{};
}

bool IsBag(ItemId item, bool isWorn)
{
    const ItCliItem* bag = ItCliFind(item);
    return bag && bag->data.type == ITEM_TYPE_BAG && (bag->bag != ContainerId{}) == isWorn;
}

// Those that have fewer values send zeros behind them.
template <uint32_t SIZE>
std::array<uint32_t, SIZE> Values(const MsgArray<uint32_t, SIZE>& in)
{
    std::array<uint32_t, SIZE> values{};
    std::copy(in.begin(), in.end(), values.begin());
    return values;
}

struct Receiver
{
    static void On(const In::BookClose& in) { GamePost(BookClosed{in.soundFile}); }
    static void On(const In::BookShow& in) { GamePost(BookShown{in.item, in.soundFile}); }
    static void On(const In::SkillTomeShow& in) { GamePost(SkillTomeShown{in.item, in.profession, in.isElite}); }

    static void On(const In::SalvageChoice& in) { GamePost(SalvageOffered{in.a, in.item, Values(in.values)}); }
    static void On(const In::SalvageClose&) { GamePost(SalvageClosed{}); }
    static void On(const In::Salvage359&) { GamePost(SalvageNotice359{}); }
    static void On(const In::Salvage360&) { GamePost(SalvageNotice360{}); }
    static void On(const In::Salvage361& in) { GamePost(SalvageNotice361{in.a}); }

    static void On(const In::UpgradeChoice& in) { GamePost(UpgradeOffered{in.a, in.item, Values(in.values)}); }
    static void On(const In::UpgradeShow& in) { GamePost(UpgradeShown{in.a, in.b}); }
    static void On(const In::UpgradeClose&) { GamePost(UpgradeClosed{}); }
    static void On(const In::Upgrade366&) { GamePost(UpgradeNotice366{}); }
    static void On(const In::Upgrade367& in) { GamePost(UpgradeNotice367{in.a}); }
};
const GameReceiver<Receiver> s_receiver;
}

bool ItCliRequestMove(ItemId item, uint32_t position, uint32_t slot)
{
    const ContainerId target = FindTarget(item, position, slot);
    if (target == ContainerId{})
        return false;
    GameSend(Out::ItemMove{.item = item, .container = target, .slot = slot});
    return true;
}

bool ItCliRequestMoveCount(ItemId item, uint32_t count, uint32_t position, uint32_t slot)
{
    const ContainerId target = FindTarget(item, position, slot);
    if (target == ContainerId{} || ItCliItemGetQuantity(item) < count)
        return false;
    GameSend(Out::ItemSplit{.item = item, .count = count, .container = target, .slot = slot});
    return true;
}

void ItCliItemDestroy(ItemId item)
{
    SendAbout({item}, Out::ItemDestroy{.item = item});
}

void ItCliItemUse(ItemId item)
{
    SendAbout({item}, Out::ItemUse{.item = item});
}

void ItCliItemUseOn(ItemId item, ItemId target)
{
    SendAbout({item, target}, Out::ItemUseOn{.item = item, .otherItem = target});
}

void ItCliItemAcknowledge(ItemId item)
{
    SendAbout({item}, Out::ItemAcknowledge{.item = item});
}

void ItCliRequestItem130(uint32_t value, ItemId item)
{
    SendAbout({item}, Out::Item130{.a = value, .item = item});
}

void ItCliRequestAgentItem(AgentId agent, ItemId item)
{
    if (ItCliFindInventory(agent))
        SendAbout({item}, Out::Item131{.agent = agent, .item = item});
}

void ItCliRequestDye(ItemId item, std::span<const ItemId> dyes)
{
    Out::ItemDye message{.item = item, .dyes = {}};
    if (ED_CHECK(!dyes.empty() && dyes.size() <= DYES_MOST) && message.dyes.Assign(dyes) &&
        std::all_of(dyes.begin(), dyes.end(), ItCliItemExists))
        SendAbout({item}, message);
}

void ItCliRequestTomeUse(ItemId item, SkillId skill)
{
    SendAbout({item}, Out::SkillTomeUse{.item = item, .value = IdNumber(skill)});
}

void ItCliRequestGoldMove(uint32_t carried, uint32_t stored)
{
    GameSend(Out::GoldSetSplit{.carried = carried, .stored = stored});
}

// --- Bags ---

void ItCliRequestBagEquip(ItemId bagItem, uint32_t position)
{
    if (IsBag(bagItem, false))
        GameSend(Out::BagEquip{.bagItem = bagItem, .positionPlusOne = position + 1});
}

void ItCliRequestBagMove(ItemId bagItem, uint32_t position, uint32_t slot)
{
    if (IsBag(bagItem, true))
        GameSend(Out::BagUnequip{.bagItem = bagItem, .container = ItCliOwnBagGetId(position), .slotPlusOne = slot + 1});
}

void ItCliRequestBagIndex(uint32_t position, uint32_t otherPosition)
{
    if (otherPosition < BAG_POSITIONS && ItCliOwnBagGetId(position) != ContainerId{})
        GameSend(Out::BagMove{.position = position, .otherPosition = otherPosition});
}

void ItCliAuxAcceptAll(uint32_t position)
{
    const ContainerId container = ItCliOwnBagGetId(position);
    if (position == POSITION_AUXILIARY && container != ContainerId{})
        GameSend(Out::ContainerAcceptAll{.container = container});
}

// --- Books ---

void ItCliRequestBookOpen(ItemId item)
{
    SendAbout({item}, Out::BookOpen{.item = item});
}

void ItCliRequestBookItem(ItemId item, ItemId page, uint32_t index)
{
    SendAbout({item, page}, Out::BookInsertPage{.item = item, .otherItem = page, .value = index});
}

void ItCliRequestBookPage(ItemId item, uint32_t page, uint32_t position, uint32_t slot)
{
    const bool isAny = position == BAG_ANY || position == BAG_NONE;
    const ContainerId container = ItCliOwnBagGetId(position);
    if (ED_CHECK(page < BOOK_PAGES) && (isAny || container != ContainerId{}))
        SendAbout({item}, Out::BookRemovePage{.item = item, .page = page, .container = container, .slot = slot});
}

// --- Salvage and upgrades ---

void ItCliItemSalvageStart(AgentId agent, ItemId kit, ItemId target)
{
    if (ItCliFindInventory(agent))
        SendAbout({kit, target}, Out::SalvageStart{.agent = agent, .item = kit, .otherItem = target});
}

void ItCliSalvageCancel()
{
    GameSend(Out::SalvageCancel{});
}

void ItCliRequest124()
{
    GameSend(Out::Salvage124{});
}

void ItCliSalvageMaterials()
{
    GameSend(Out::SalvageMaterials{});
}

void ItCliSalvageComponent(uint32_t component)
{
    GameSend(Out::SalvageComponent{.component = component});
}

void ItCliUpgradeCancel()
{
    GameSend(Out::UpgradeCancel{});
}

void ItCliUpgradeAccept()
{
    GameSend(Out::UpgradeAccept{});
}

// --- While a character is created, and for matches ---

void ItCliRequestEquipColor(uint32_t slot, uint32_t color)
{
    if (ED_CHECK(slot < EQUIPMENT_SLOTS) && ED_CHECK(color < DYE_COLORS))
        GameSend(Out::EquipmentSetColor{.slot = slot, .color = color});
}

void ItCliRequestPvpItem(AgentId agent, const ItCliPvpItem& item)
{
    const auto isUpgrade = [](uint32_t row) { return row < PVP_UNLOCKS; };
    if (!ED_CHECK(item.row < PVP_ITEMS) || !ED_CHECK(item.slot <= ITEM_SLOT_NONE) ||
        !ED_CHECK(item.upgrades.size() <= PVP_UPGRADES_MOST) ||
        !ED_CHECK(std::all_of(item.upgrades.begin(), item.upgrades.end(), isUpgrade)) || !ItCliFindInventory(agent))
        return;
    Out::PvpItemCreate message{
        .agent = agent, .pvpItem = item.row, .upgrades = {}, .color = item.color, .slot = item.slot, .c = item.c};
    for (const uint32_t row : item.upgrades)
        message.upgrades.items[message.upgrades.count++] = static_cast<uint16_t>(row);
    GameSend(message);
}
