// Inventories, their containers, and what lies in them.
#include "Client/Item/ItCliInt.h"

#include "Events/ItemEvents.h"

namespace
{
constexpr size_t INVENTORIES_MOST = 4096;

void Validate([[maybe_unused]] const ItCliBag& bag)
{
    if constexpr (ED_VALIDATES)
    {
        uint32_t filled = 0;
        for (uint32_t slot = 0; slot < bag.slots.Count(); ++slot)
            if (bag.slots[slot] != ItemId{})
            {
                const ItCliItem* item = ItCliFind(bag.slots[slot]);
                ED_CHECK(item && item->container == bag.id && item->slot == slot && item->bag == ContainerId{});
                ++filled;
            }
        ED_CHECK(filled == bag.filled);
    }
}

ContainerId& PlaceOf(ItCliInventory& inventory, const ItCliBag& bag)
{
    return bag.kind == ItCliContainerKind::EQUIPMENT ? inventory.equipment : inventory.bags[bag.position];
}

bool IsFree(const ItCliBag& bag, uint32_t slot, ItemId item = {})
{
    return slot < bag.slots.Count() && (bag.slots[slot] == ItemId{} || bag.slots[slot] == item);
}

// The inventory no longer has it. What lies in it stays there.
void Detach(ItCliBag& bag)
{
    if (ItCliItem* bagItem = ItCliFind(bag.bagItem))
        bagItem->bag = {};
    bag.bagItem = {};
    ItCliInventory* inventory = ItCliFindInventory(std::exchange(bag.owner, AgentId{}));
    if (!inventory)
        return;
    PlaceOf(*inventory, bag) = {};
    const uint32_t position = std::exchange(bag.position, BAG_NONE);
    const bool isBag = bag.kind == ItCliContainerKind::BAG;
    for (uint32_t slot = 0; slot < bag.slots.Count(); ++slot)
        if (ItCliItem* item = ItCliFind(bag.slots[slot]))
        {
            ItCliInvDropFromSets(*item);
            if (isBag)
                GamePost(ItemLeft{inventory->agent, item->id, position, slot});
        }
    if (isBag)
        GamePost(BagRemoved{inventory->agent, position});
}

void Free(ItCliBag& bag)
{
    Detach(bag);
    for (const ItemId id : bag.slots)
        if (ItCliItem* item = ItCliFind(id))
        {
            item->container = {};
            item->slot = 0;
        }
    s_items->bags.Find(bag.id)->reset();
}

// Where the inventory has containers of the kind; BAG_NONE for those that it can't have.
uint32_t PositionOf(ItCliContainerKind kind, uint32_t wanted)
{
    switch (kind)
    {
    case ItCliContainerKind::BAG:
    case ItCliContainerKind::STORAGE:
        return std::min(wanted, BAG_NONE);
    case ItCliContainerKind::AUXILIARY:
        return POSITION_AUXILIARY;
    case ItCliContainerKind::MATERIALS:
        return POSITION_MATERIALS;
    default:
        return BAG_NONE;
    }
}

// A new one, instead of what had its id and its place. Null when there are too many.
ItCliBag* AddContainer(ItCliInventory& inventory, ContainerId id, ItCliContainerKind kind, uint32_t position,
                       uint32_t slots, ItCliItem* bagItem)
{
    if (ItCliBag* old = ItCliFindBag(id))
        Free(*old);
    const auto isThere = [](const std::unique_ptr<ItCliBag>& bag) { return bag != nullptr; };
    const auto count = static_cast<size_t>(std::ranges::count_if(s_items->bags, isThere));
    std::unique_ptr<ItCliBag>* made = id != ContainerId{} && count < CONTAINERS_MOST ? s_items->bags.Get(id) : nullptr;
    if (!made)
        return nullptr;
    if (bagItem)
    {
        ItCliInvTake(*bagItem);
        ItCliInvDropFromSets(*bagItem);
        if (ItCliBag* old = ItCliFindBag(bagItem->bag))
            old->bagItem = {};
        bagItem->bag = id;
    }

    *made = std::make_unique<ItCliBag>();
    ItCliBag& bag = **made;
    bag.id = id;
    bag.kind = kind;
    bag.position = PositionOf(kind, position);
    bag.bagItem = bagItem ? bagItem->id : ItemId{};
    bag.slots.Resize(slots, ItemId{});
    if (bag.position == BAG_NONE && kind != ItCliContainerKind::EQUIPMENT)
        return &bag;     // nobody's
    if (ItCliBag* old = ItCliFindBag(PlaceOf(inventory, bag)))
        Detach(*old);
    PlaceOf(inventory, bag) = id;
    bag.owner = inventory.agent;
    if (kind == ItCliContainerKind::BAG)
        GamePost(BagAdded{inventory.agent, bag.position, bag.bagItem});
    return &bag;
}

// Nothing is posted.
void DestroyInventory(const ItCliInventory& inventory)
{
    const AgentId agent = inventory.agent;
    for (const ItCliWeapons& set : inventory.weaponSets)
        for (const ItemId id : {set.main, set.off})
            if (ItCliItem* item = ItCliFind(id))
                item->weaponSets = 0;

    std::vector<ContainerId> bags(inventory.bags.begin(), inventory.bags.end());
    bags.push_back(inventory.equipment);
    if (s_items->own == agent)
        s_items->own = {};
    s_items->inventories.Remove(agent);
    for (const ContainerId id : bags)
        if (ItCliBag* bag = ItCliFindBag(id))
            Free(*bag);
}

template <typename Message>
void Destroy(const Message& in)
{
    if (const ItCliInventory* inventory = ItCliFindInventory(in.agent))
        DestroyInventory(*inventory);
    else
        ClientRefuse(in);
}

// What a message names, as far as it is there.
struct Named
{
    template <typename Message>
    explicit Named(const Message& in)
    {
        ItCliContext& all = *s_items;
        inventory = all.FindInventory(in.agent);
        if constexpr (requires { in.item; })
            item = all.items.Find(in.item);
        if constexpr (requires { in.container; })
            bag = all.FindBag(in.container);
    }

    ItCliInventory* inventory = nullptr;
    ItCliItem* item = nullptr;
    ItCliBag* bag = nullptr;
};

// Moves an item into a slot, from wherever it lies. Null when it can't go there.
template <typename Message>
const ItCliItem* Move(const Message& in)
{
    const auto [inventory, item, bag] = Named(in);
    if (!inventory || !item || !bag || item->bag != ContainerId{} || !IsFree(*bag, in.slot, item->id))
        return ClientRefuse(in), nullptr;
    ItCliInvTake(*item);
    ItCliInvPlace(*item, *bag, in.slot);
    if (bag->kind == ItCliContainerKind::STORAGE)
        ItCliInvDropFromSets(*item);
    return item;
}

struct Receiver
{
    static void On(const In::InventoryCreate& in)
    {
        if (in.agent == AgentId{} || ItCliFindInventory(in.agent) || s_items->inventories.Count() >= INVENTORIES_MOST)
            return ClientRefuse(in);
        s_items->inventories.Put(in.agent);
        if (!in.isOther)
            s_items->own = in.agent;
    }
    static void On(const In::InventoryDestroy& in) { Destroy(in); }
    static void On(const In::InventoryDestroy326& in) { Destroy(in); }

    static void On(const In::ContainerAdd& in)
    {
        ItCliInventory* inventory = ItCliFindInventory(in.agent);
        if (!inventory || !AddContainer(*inventory, in.container, static_cast<ItCliContainerKind>(in.kind), in.position,
                                        in.slots, ItCliFind(in.bagItem)))
            ClientRefuse(in);
    }
    static void On(const In::BagEquip& in)
    {
        ItCliInventory* inventory = ItCliFindInventory(in.agent);
        ItCliItem* bagItem = ItCliFind(in.bagItem);
        if (!inventory || !bagItem || !ItCliFindBag(bagItem->container) || in.position >= BAGS_WORN ||
            !AddContainer(*inventory, in.container, ItCliContainerKind::BAG, in.position, in.slots, bagItem))
            ClientRefuse(in);
    }
    static void On(const In::BagUnequip& in)
    {
        ItCliItem* bagItem = ItCliFind(in.bagItem);
        ItCliBag* bag = bagItem ? ItCliFindBag(bagItem->bag) : nullptr;
        ItCliBag* target = ItCliFindBag(in.container);
        if (!bag || in.agent == AgentId{} || bag->owner != in.agent || !target || target == bag ||
            !IsFree(*target, in.slot))
            return ClientRefuse(in);
        Detach(*bag);
        ItCliInvPlace(*bagItem, *target, in.slot);
    }
    static void On(const In::ContainerRemove& in)
    {
        const Named named(in);
        if (!named.inventory || !named.bag || named.bag->owner != in.agent)
            return ClientRefuse(in);
        Detach(*named.bag);
    }

    static void On(const In::ContainerResize& in)
    {
        const auto [inventory, item, bag] = Named(in);
        if (!inventory || !bag)
            return ClientRefuse(in);
        for (uint32_t slot = in.slots; slot < bag->slots.Count(); ++slot)
            if (ItCliItem* lost = ItCliFind(bag->slots[slot]))
            {
                ItCliInvTake(*lost);
                ItCliInvDropFromSets(*lost);
            }
        bag->slots.Resize(in.slots, ItemId{});
        Validate(*bag);
        GamePost(BagResized{in.agent, bag->position, in.slots});
    }
    static void On(const In::ContainerCompact& in)
    {
        const auto [inventory, item, bag] = Named(in);
        if (!inventory || !bag || bag->kind == ItCliContainerKind::EQUIPMENT)
            return ClientRefuse(in);
        uint32_t free = 0;
        for (uint32_t slot = 0; slot < bag->slots.Count(); ++slot)
            if (ItCliItem* moved = ItCliFind(bag->slots[slot]))
            {
                std::swap(bag->slots[free], bag->slots[slot]);
                moved->slot = free++;
            }
        Validate(*bag);
        if (bag->kind == ItCliContainerKind::BAG)
            GamePost(BagCompacted{in.agent, bag->position});
    }
    static void On(const In::BagSwap& in)
    {
        ItCliInventory* inventory = ItCliFindInventory(in.agent);
        if (!inventory || in.position >= BAGS_WORN || in.otherPosition >= BAGS_WORN ||
            !ItCliFindBag(inventory->bags[in.position]))
            return ClientRefuse(in);
        if (in.position == in.otherPosition)
            return;
        std::swap(inventory->bags[in.position], inventory->bags[in.otherPosition]);
        for (const uint32_t position : {in.position, in.otherPosition})
            if (ItCliBag* bag = ItCliFindBag(inventory->bags[position]))
                bag->position = position;
        GamePost(BagsSwapped{in.agent, in.position, in.otherPosition});
    }

    static void On(const In::ItemPlace& in)
    {
        if (const ItCliItem* item = Move(in); item && item->data.flags & ITEM_COMPOSITE)
            ItCliFilesRequestComposite(item->data.file);
    }
    static void On(const In::ItemMove& in) { Move(in); }
    static void On(const In::ItemTake& in)
    {
        const Named named(in);
        if (!named.item)
            return;
        if (!named.inventory)
            return ClientRefuse(in);
        ItCliInvTake(*named.item);
        ItCliInvDropFromSets(*named.item);
    }
    static void On(const In::ItemSwap& in)
    {
        ItCliItem* a = ItCliFind(in.item);
        ItCliItem* b = ItCliFind(in.otherItem);
        ItCliBag* bagA = a ? ItCliFindBag(a->container) : nullptr;
        ItCliBag* bagB = b ? ItCliFindBag(b->container) : nullptr;
        if (!ItCliFindInventory(in.agent) || !bagA || !bagB || a == b)
            return ClientRefuse(in);
        if (bagA->kind == ItCliContainerKind::STORAGE)
            ItCliInvDropFromSets(*b);
        if (bagB->kind == ItCliContainerKind::STORAGE)
            ItCliInvDropFromSets(*a);
        const uint32_t slotA = a->slot, slotB = b->slot;
        ItCliInvTake(*a);
        ItCliInvTake(*b);
        ItCliInvPlace(*a, *bagB, slotB);
        ItCliInvPlace(*b, *bagA, slotA);
    }
};
const GameReceiver<Receiver> s_receiver;

const ItCliBag* FindOwnBag(uint32_t position)
{
    const ItCliInventory* own = ItCliOwnInventory();
    return own && position < BAG_POSITIONS ? ItCliFindBag(own->bags[position]) : nullptr;
}

void AddItems(const ItCliBag* bag, std::vector<ItemId>& items)
{
    if (bag)
        std::copy_if(bag->slots.begin(), bag->slots.end(), std::back_inserter(items),
                     [](ItemId item) { return item != ItemId{}; });
}
}

ItCliBag* ItCliFindBag(ContainerId container)
{
    return s_items->FindBag(container);
}

ItCliInventory* ItCliFindInventory(AgentId agent)
{
    return s_items->FindInventory(agent);
}

ItCliInventory* ItCliOwnInventory()
{
    return s_items ? ItCliFindInventory(s_items->own) : nullptr;
}

void ItCliInvPlace(ItCliItem& item, ItCliBag& bag, uint32_t slot)
{
    if (!ED_CHECK(IsFree(bag, slot)) || !ED_CHECK(item.container == ContainerId{} && item.bag == ContainerId{}))
        return;
    bag.slots[slot] = item.id;
    ++bag.filled;
    item.container = bag.id;
    item.slot = slot;
    Validate(bag);

    if (bag.owner == AgentId{})
        return;
    if (bag.kind != ItCliContainerKind::EQUIPMENT)
    {
        GamePost(ItemPlaced{bag.owner, item.id, bag.position, slot});
        return;
    }
    ItCliInventory* inventory = ItCliFindInventory(bag.owner);
    if (!inventory)
        return;
    GamePost(ItemEquipped{inventory->agent, item.id, slot, ItCliInvIsShown(*inventory, item)});
    if (slot < HANDS)
    {
        ItCliInvRefreshHand(*inventory, 1 - slot);
        ItCliInvFollowHands(*inventory);
    }
}

void ItCliInvTake(ItCliItem& item)
{
    ItCliBag* bag = item.container == ContainerId{} ? nullptr : ItCliFindBag(item.container);
    if (!bag)
        return;
    const uint32_t slot = std::exchange(item.slot, 0);
    item.container = {};
    bag->slots[slot] = {};
    --bag->filled;
    Validate(*bag);

    const AgentId owner = bag->owner;
    if (owner == AgentId{})
        return;
    const uint32_t position = bag->position;
    const bool isEquipment = bag->kind == ItCliContainerKind::EQUIPMENT;
    ItCliInventory* hands = isEquipment && slot < HANDS ? ItCliFindInventory(owner) : nullptr;
    if (isEquipment)
        GamePost(ItemUnequipped{owner, item.id, slot});
    if (hands)
        ItCliInvRefreshHand(*hands, 1 - slot);
    GamePost(ItemLeft{owner, item.id, position, slot});
    if (hands)
        ItCliInvFollowHands(*hands);
}

void ItCliInvForget(ItCliItem& item)
{
    ItCliInvTake(item);
    ItCliInvDropFromSets(item);
    if (item.bag != ContainerId{})
        if (ItCliBag* bag = ItCliFindBag(std::exchange(item.bag, ContainerId{})))
            bag->bagItem = {};
    for (ItCliInventory& inventory : s_items->inventories)
        if (inventory.bundle == item.id)
            ItCliInvSetBundle(inventory, {});
}

// --- Questions ---

AgentId ItCliItemGetOwner(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    const ItCliBag* bag = item ? ItCliFindBag(item->bag != ContainerId{} ? item->bag : item->container) : nullptr;
    return bag ? bag->owner : AgentId{};
}

uint32_t ItCliItemGetBagIndex(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    const ItCliBag* bag = item ? ItCliFindBag(item->container) : nullptr;
    return bag ? bag->position : BAG_NONE;
}

uint32_t ItCliItemGetSlotIndex(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    return item ? item->slot : 0;
}

bool ItCliItemIsPlaced(ItemId id)
{
    return ItCliItemGetOwner(id) != AgentId{};
}

ItCliBagSize ItCliItemGetBagSize(ItemId id)
{
    const ItCliItem* item = ItCliFind(id);
    const ItCliBag* bag = item && item->data.type == ITEM_TYPE_BAG ? ItCliFindBag(item->bag) : nullptr;
    return bag ? ItCliBagSize{bag->position, bag->filled} : ItCliBagSize{};
}

bool ItCliIsBagIndex(uint32_t position)
{
    return position < BAGS_WORN;
}

bool ItCliHasOwnInventory()
{
    return ItCliOwnInventory();
}

AgentId ItCliGetOwnInventoryAgent()
{
    return s_items->own;
}

ContainerId ItCliOwnBagGetId(uint32_t position)
{
    const ItCliBag* bag = FindOwnBag(position);
    return bag ? bag->id : ContainerId{};
}

ItemId ItCliOwnBagGetItem(uint32_t position)
{
    const ItCliBag* bag = FindOwnBag(position);
    return bag ? bag->bagItem : ItemId{};
}

uint32_t ItCliOwnBagGetItemCount(uint32_t position)
{
    const ItCliBag* bag = FindOwnBag(position);
    return bag ? bag->filled : 0;
}

uint32_t ItCliOwnBagGetSlotCount(uint32_t position)
{
    const ItCliBag* bag = FindOwnBag(position);
    return bag ? static_cast<uint32_t>(bag->slots.Count()) : 0;
}

std::vector<ItemId> ItCliOwnBagListItems(uint32_t position)
{
    const ItCliBag* bag = FindOwnBag(position);
    return bag ? std::vector<ItemId>(bag->slots.begin(), bag->slots.end()) : std::vector<ItemId>();
}

uint32_t ItCliOwnGetStorageCount()
{
    uint32_t count = 0;
    for (uint32_t position = 0; position < BAG_POSITIONS; ++position)
        if (const ItCliBag* bag = FindOwnBag(position))
            count += bag->kind == ItCliContainerKind::STORAGE;
    return count;
}

ItemId ItCliFindOwnItemByKey(uint32_t key, ItemId after)
{
    bool isBehind = after == ItemId{};
    for (uint32_t position = 0; position < BAG_POSITIONS; ++position)
    {
        const ItCliBag* bag = FindOwnBag(position);
        if (!bag || bag->kind != ItCliContainerKind::BAG)
            continue;
        for (const ItemId id : bag->slots)
            if (!isBehind)
                isBehind = id == after;
            else if (const ItCliItem* item = ItCliFind(id); item && item->data.key == key)
                return id;
    }
    return {};
}

std::vector<ItemId> ItCliAgentListItems(AgentId agent)
{
    std::vector<ItemId> items;
    if (const ItCliInventory* inventory = ItCliFindInventory(agent))
    {
        for (uint32_t position = 0; position < BAGS_WORN; ++position)
            AddItems(ItCliFindBag(inventory->bags[position]), items);
        AddItems(ItCliFindBag(inventory->equipment), items);
    }
    return items;
}
