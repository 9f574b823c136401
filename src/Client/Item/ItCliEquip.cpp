// What characters wear and hold, the weapon sets, and gold.
#include "Client/Item/ItCliInt.h"

#include "Events/ItemEvents.h"
#include "Messages/EquipRefusal.h"

namespace
{
// The item's mark says in which sets it is.
void UpdateMark(const ItCliInventory& inventory, ItemId id, uint32_t set)
{
    ItCliItem* item = ItCliFind(id);
    if (!item)
        return;
    const ItCliWeapons& weapons = inventory.weaponSets[set];
    const uint32_t bit = 1u << set;
    const uint32_t sets = weapons.main == id || weapons.off == id ? item->weaponSets | bit : item->weaponSets & ~bit;
    if (std::exchange(item->weaponSets, sets) != sets)
        GamePost(ItemWeaponSetsChanged{inventory.agent, id, sets});
}

void SetWeapons(ItCliInventory& inventory, uint32_t set, ItemId main, ItemId off)
{
    if (inventory.agent != s_items->own)
        return;
    const ItCliWeapons old = std::exchange(inventory.weaponSets[set], {main, off});
    for (const ItemId item : {old.main, main, old.off, off})
        UpdateMark(inventory, item, set);
    GamePost(WeaponSetChanged{inventory.agent, set});
}

ItemId IfKnown(ItemId item)
{
    return ItCliItemExists(item) ? item : ItemId{};
}

// Gold wraps: a server may add a negative amount.
template <typename Event, typename Message>
void ChangeGold(const Message& in, uint32_t ItCliInventory::*gold, uint32_t change)
{
    ItCliInventory* inventory = ItCliFindInventory(in.agent);
    if (!inventory)
        return ClientRefuse(in);
    inventory->*gold += change;
    GamePost(Event{in.agent, inventory->*gold});
}

struct Receiver
{
    static void On(const In::WeaponSet& in)
    {
        ItCliInventory* inventory = ItCliFindInventory(in.agent);
        if (!inventory || in.set >= WEAPON_SETS)
            return ClientRefuse(in);
        SetWeapons(*inventory, in.set, IfKnown(in.mainItem), IfKnown(in.offItem));
    }
    static void On(const In::WeaponSetActive& in)
    {
        ItCliInventory* inventory = ItCliFindInventory(in.agent);
        if (!inventory || in.set >= WEAPON_SETS)
            return ClientRefuse(in);
        if (in.agent == s_items->own && std::exchange(inventory->activeSet, in.set) != in.set)
            GamePost(WeaponSetActivated{in.agent, in.set});
    }
    static void On(const In::WeaponSetRefused& in)
    {
        if (in.kind == REFUSED_WEAPON_SET)
            GamePost(WeaponSetRefused{0, in.set});
    }
    static void On(const In::Bundle& in)
    {
        if (ItCliInventory* inventory = ItCliFindInventory(in.agent))
            ItCliInvSetBundle(*inventory, IfKnown(in.item));
        else
            ClientRefuse(in);
    }

    static void On(const In::GoldAdd& in) { ChangeGold<GoldChanged>(in, &ItCliInventory::gold, in.amount); }
    static void On(const In::GoldRemove& in) { ChangeGold<GoldChanged>(in, &ItCliInventory::gold, 0 - in.amount); }
    static void On(const In::StorageGoldAdd& in)
    {
        ChangeGold<StorageGoldChanged>(in, &ItCliInventory::storageGold, in.amount);
    }
    static void On(const In::StorageGoldRemove& in)
    {
        ChangeGold<StorageGoldChanged>(in, &ItCliInventory::storageGold, 0 - in.amount);
    }

    static void On(const In::EquipmentSummary& in)
    {
        ItCliInventory* inventory = ItCliFindInventory(in.agent);
        if (!inventory || !inventory->summary)
            return;     // nobody asked
        ItCliEquipSummary& summary = *inventory->summary;
        summary.count = 0;
        for (const auto& from : in.entries)
        {
            ItCliEquipSummaryEntry& to = summary.entries[summary.count++];
            to.a = from.a;
            to.b = from.b;
            to.count = std::min<uint32_t>(from.count, to.values.size());
            std::copy_n(from.values.begin(), to.count, to.values.begin());
            to.d = from.d;
        }
        summary.isValid = true;
        GamePost(EquipmentSummarised{in.agent});
    }
};
const GameReceiver<Receiver> s_receiver;
}

ItemId ItCliInvGetEquipped(const ItCliInventory& inventory, uint32_t slot)
{
    const ItCliBag* bag = ItCliFindBag(inventory.equipment);
    return bag && slot < bag->slots.Count() ? bag->slots[slot] : ItemId{};
}

// A bundle takes both hands, and so does a weapon in the main one.
bool ItCliInvIsShown(const ItCliInventory& inventory, const ItCliItem& item)
{
    if (item.slot >= HANDS)
        return true;
    if (inventory.bundle != ItemId{})
        return false;
    return item.slot == 0 || !(ItCliItemGetFlags(ItCliInvGetEquipped(inventory, 0)) & ITEM_TWO_HANDED);
}

void ItCliInvRefreshHand(const ItCliInventory& inventory, uint32_t hand)
{
    if (const ItCliItem* item = ItCliFind(ItCliInvGetEquipped(inventory, hand)))
        GamePost(ItemEquipped{inventory.agent, item->id, hand, ItCliInvIsShown(inventory, *item)});
    if (hand == 0 && ItCliItemGetData(inventory.bundle).type == ITEM_TYPE_BUNDLE)
        GamePost(ItemEquipped{inventory.agent, inventory.bundle, 0, true});
}

void ItCliInvFollowHands(ItCliInventory& inventory)
{
    SetWeapons(inventory, inventory.activeSet, ItCliInvGetEquipped(inventory, 0), ItCliInvGetEquipped(inventory, 1));
}

void ItCliInvDropFromSets(ItCliItem& item)
{
    ItCliInventory* own = item.weaponSets ? ItCliOwnInventory() : nullptr;
    if (!own)
        return;
    for (uint32_t set = 0; set < WEAPON_SETS; ++set)
        if (item.weaponSets >> set & 1)
        {
            const auto [main, off] = own->weaponSets[set];
            SetWeapons(*own, set, main == item.id ? ItemId{} : main, off == item.id ? ItemId{} : off);
        }
}

void ItCliInvSetBundle(ItCliInventory& inventory, ItemId item)
{
    const ItemId former = std::exchange(inventory.bundle, item);
    for (uint32_t hand = 0; hand < HANDS; ++hand)
        ItCliInvRefreshHand(inventory, hand);
    if (former != ItemId{} && item == ItemId{} && ItCliInvGetEquipped(inventory, 0) == ItemId{})
        GamePost(ItemUnequipped{inventory.agent, former, 0});
}

// --- Questions ---

ItCliEquipped ItCliAgentGetEquippedItem(AgentId agent, uint32_t slot)
{
    const ItCliInventory* inventory = ItCliFindInventory(agent);
    if (!ED_CHECK(slot < EQUIPMENT_SLOTS) || !inventory)
        return {};
    const ItCliItem* item = ItCliFind(ItCliInvGetEquipped(*inventory, slot));
    return item ? ItCliEquipped{item->id, ItCliInvIsShown(*inventory, *item)} : ItCliEquipped{};
}

uint32_t ItCliItemGetEquipSlot(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    const ItCliBag* bag = item ? ItCliFindBag(item->container) : nullptr;
    const bool isWorn = bag && bag->kind == ItCliContainerKind::EQUIPMENT && bag->owner != AgentId{};
    return isWorn ? item->slot : ITEM_SLOT_NONE;
}

uint32_t ItCliItemGetWeaponSets(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    return item ? item->weaponSets : 0;
}

uint32_t ItCliGetActiveWeaponSet()
{
    const ItCliInventory* own = ItCliOwnInventory();
    return own ? own->activeSet : 0;
}

ItCliWeapons ItCliGetWeaponSet(uint32_t set)
{
    const ItCliInventory* own = ItCliOwnInventory();
    if (!ED_CHECK(set < WEAPON_SETS) || !own)
        return {};
    ItCliWeapons weapons = own->weaponSets[set];
    if (ItCliItemGetFlags(weapons.main) & ITEM_TWO_HANDED)
        weapons.off = {};
    return weapons;
}

uint32_t ItCliGetGold()
{
    const ItCliInventory* own = ItCliOwnInventory();
    return own ? own->gold : 0;
}

uint32_t ItCliGetStorageGold()
{
    const ItCliInventory* own = ItCliOwnInventory();
    return own ? own->storageGold : 0;
}

void ItCliRequestEquipSummary(AgentId agent)
{
    ItCliInventory* inventory = ItCliFindInventory(agent);
    if (!inventory)
        return;
    if (!inventory->summary)
        inventory->summary.emplace();
    inventory->summary->isValid = false;
    GameSend(Out::EquipmentAskSummary{.agent = agent});
}

bool ItCliAgentHasEquipSummary(AgentId agent)
{
    const ItCliInventory* inventory = ItCliFindInventory(agent);
    return inventory && inventory->summary && inventory->summary->isValid;
}

std::span<const ItCliEquipSummaryEntry> ItCliAgentGetEquipSummary(AgentId agent)
{
    if (!ItCliAgentHasEquipSummary(agent))
        return {};
    const ItCliEquipSummary& summary = *ItCliFindInventory(agent)->summary;
    return std::span(summary.entries).first(summary.count);
}
