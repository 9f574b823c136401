// What the parts of the item client share: its state, and the calls between them.
//
// Whatever holds items holds their ids. An item lies in one place at most: in a slot of a container, or in none while it is
// worn as a bag, which is a container itself. ItCliInvPlace and ItCliInvTake alone change that, and post the events.
#pragma once

#include "Base/rtl/BlockPool.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/IdTable.h"
#include "Base/rtl/SortedArray.h"
#include "Client/Character/ChCli.h"
#include "Client/ClientModule.h"
#include "Client/Item/ItCli.h"
#include "Engine/Agent/Agent.h"
#include "Messages/ItCliContainerKind.h"
#include "Messages/ItemMsg.h"
#include "Text/Rules/ItemTimer.h"

// How much a server can have the client keep.
constexpr size_t ITEMS_MOST = 65536;
constexpr size_t CONTAINERS_MOST = 4096;
constexpr uint32_t CONTAINER_IDS = 65536;     // that messages can name
constexpr size_t ITEM_FILES_MOST = 65536;
constexpr size_t MARKET_ENTRIES_MOST = 4096;

// --- Items ---

struct ItCliItemTexts
{
    std::u16string name, singleName, description;
};

// What an item can do, word for word as the server sent it. Nearly all have few words: these lie in the item itself, since
// items come and go by the hundred.
class ItCliModifiers
{
public:
    void Set(std::span<const uint32_t> words)
    {
        m_count = words.size();
        m_outside = m_count > m_inside.size() ? std::make_unique_for_overwrite<uint32_t[]>(m_count) : nullptr;
        std::ranges::copy(words, m_outside ? m_outside.get() : m_inside.data());
    }
    const uint32_t* begin() const { return m_outside ? m_outside.get() : m_inside.data(); }
    const uint32_t* end() const { return begin() + m_count; }

private:
    std::array<uint32_t, 8> m_inside;
    std::unique_ptr<uint32_t[]> m_outside;     // all of them, when there are more
    size_t m_count = 0;
};

// What every move looks at stands together.
struct ItCliItem
{
    ItCliItem() {}     // the members say how they begin; nothing else is cleared

    ItemId id{};
    ContainerId container{};     // in which it lies, or none
    uint32_t slot = 0;
    ContainerId bag{};     // that it is, while it is worn as one
    HashLink link;
    uint32_t weaponSets = 0;
    AgentId ground{};     // its agent, while it lies on the ground
    AgentId assignee{};
    bool isAssigned = false;
    bool hasDetails = false;     // the server has sent what stands behind the data

    ItCliItemData data;
    uint32_t quantity = 1;
    uint32_t kind = ITEM_KIND_NONE;
    uint32_t kindByte = 0;
    ProfessionId profession = ITEM_PROFESSION_NONE;
    uint32_t tradeValue = 0;

    std::u16string baseName;
    std::u16string inscription;     // plain
    ItCliModifiers modifiers;
    std::unique_ptr<ItCliItemTexts> texts;     // once somebody asked, until something changes
};

class ItCliItems
{
public:
    ~ItCliItems() { Clear(); }

    ItCliItem* Find(ItemId id) const { return m_byId.Find(id); }
    ItCliItem& Add(ItemId id)
    {
        ItCliItem* item = m_pool.New();
        item->id = id;
        m_byId.Insert(*item);
        return *item;
    }
    void Remove(ItCliItem& item) { m_pool.Delete(&item); }
    void Clear()
    {
        while (ItCliItem* item = m_byId.First())
            Remove(*item);
        m_pool.FreeAll();
    }
    size_t Count() const { return m_byId.Count(); }
    auto begin() const { return m_byId.begin(); }
    auto end() const { return m_byId.end(); }

private:
    BlockPool<ItCliItem> m_pool;
    Hash<ItCliItem, &ItCliItem::link, &ItCliItem::id> m_byId{8192, 16384};     // short chains from the start
};

// --- Containers and inventories ---

constexpr uint32_t BAGS_WORN = 5;     // at the first positions
constexpr uint32_t POSITION_MATERIALS = 5;
constexpr uint32_t POSITION_AUXILIARY = 6;
constexpr uint32_t HANDS = 2;     // the first slots of the equipment: the main hand and the other one

// What holds, and who changes it:
//
//     an inventory has it       `owner` names it, and it names the container at `position`       Attach, Detach
//     nobody has it             `owner` is nobody; what lies in it can be taken out              Detach
struct ItCliBag
{
    ContainerId id{};
    ItCliContainerKind kind{};
    uint32_t position = BAG_NONE;     // BAG_NONE for equipment too
    AgentId owner{};
    ItemId bagItem{};     // that is worn as this bag, or none
    uint32_t filled = 0;
    Array<ItemId> slots;
};

struct ItCliEquipSummary
{
    std::array<ItCliEquipSummaryEntry, 7> entries;
    uint32_t count = 0;
    bool isValid = false;     // the answer has come
};

struct ItCliInventory
{
    AgentId agent{};
    std::array<ContainerId, BAG_POSITIONS> bags{};
    ContainerId equipment{};
    ItemId bundle{};     // that is carried in both hands
    std::array<ItCliWeapons, WEAPON_SETS> weaponSets{};
    uint32_t activeSet = 0;
    std::optional<ItCliEquipSummary> summary;     // once it was asked for
    uint32_t gold = 0, storageGold = 0;
};

// --- The rest of the state ---

struct ItCliMarketEntry
{
    ItemId item{};
    uint32_t x = 0, y = 0;
    uint32_t time = 0;     // by TimeGetSeconds
};
struct ItCliMarketSlot
{
    bool isThere = false;
    Array<ItCliMarketEntry> entries;
    uint32_t value = 0;
};

// Who waits for files of items to arrive.
struct ItCliFiles
{
    SortedArray<FileId> requested;
    Array<ItemId> waiting;
    bool tells = false;
    bool isHearing = false;     // the downloader will call
};

struct ItCliPageTexts
{
    std::array<std::u16string, 4> texts;
};

// Lets the time end for which an item on the ground is somebody's.
class ItCliAssignTimer final : public ItemTimer
{
    void OnExpire(uint32_t item, uint32_t assignee) override;
    void OnCancel(uint32_t, uint32_t) override {}
};

struct ItCliState
{
    SortedArray<ItCliInventory, &ItCliInventory::agent> inventories;
    AgentId own{};     // whose inventory is the player's
    IdTable<std::unique_ptr<ItCliBag>, ContainerId> bags{CONTAINER_IDS};
    std::unique_ptr<ItCliAssignTimer> assignments = std::make_unique<ItCliAssignTimer>();
    ItCliFiles files;
    Array<ItCliMarketEntry> marketPending;
    std::array<ItCliMarketSlot, 6> market;
};
struct ItCliContext : ItCliState
{
    // These answer null where there is none.
    ItCliInventory* FindInventory(AgentId agent) { return inventories.Find(agent); }
    ItCliBag* FindBag(ContainerId container)
    {
        const std::unique_ptr<ItCliBag>* bag = bags.Find(container);     // 0 is never given out
        return bag ? bag->get() : nullptr;
    }

    ItCliItems items;
    // This outlives a reset.
    IdTable<Array<ItCliPageTexts>> books{BOOK_NONE};

    static void Begin();
};
inline const ClientModule<ItCliContext, PropSlot::ITEM> s_items;

// --- Calls between the parts. These answer null where there is none. ---

ItCliItem* ItCliFind(ItemId item);
ItCliBag* ItCliFindBag(ContainerId container);
ItCliInventory* ItCliFindInventory(AgentId agent);
ItCliInventory* ItCliOwnInventory();

void ItCliItemNotifyChanged(const ItCliItem& item);
void ItCliItemRelease(ItCliItem& item);     // takes it out of wherever it is first

// The slot must be free, and the item lie nowhere.
void ItCliInvPlace(ItCliItem& item, ItCliBag& bag, uint32_t slot);
void ItCliInvTake(ItCliItem& item);       // nothing happens when it lies nowhere
void ItCliInvForget(ItCliItem& item);     // it ends

// What the hands hold, and the sets that they take it from.
bool ItCliInvIsShown(const ItCliInventory& inventory, const ItCliItem& item);
ItemId ItCliInvGetEquipped(const ItCliInventory& inventory, uint32_t slot);
void ItCliInvRefreshHand(const ItCliInventory& inventory, uint32_t hand);
void ItCliInvFollowHands(ItCliInventory& inventory);     // the active set has what they hold
void ItCliInvDropFromSets(ItCliItem& item);
void ItCliInvSetBundle(ItCliInventory& inventory, ItemId item);

AgMade ItCliAgentCreate(AgentId agent, uint32_t spawnValue);
void ItCliAssignCancel(ItCliItem& item);
void ItCliMarketRemoveItem(ItemId item);
void ItCliMarketClear();

// The files that an item needs; ItemFilesArrived tells when they are there.
void ItCliFilesAdd(ItemId item, std::span<const FileId> files);
void ItCliFilesRequestComposite(uint32_t compositeId);
void ItCliFilesArrived();
