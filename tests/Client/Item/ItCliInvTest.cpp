#include "Client/Item/ItemRun.h"

#include <random>

namespace
{
constexpr ItemId SWORD_ITEM{11}, SHIELD_ITEM{12}, THING{13}, OTHER_THING{14}, POUCH{15};
constexpr uint32_t BAG_TYPE = 3;

using ItCliInv = ItemRun;

// What a window knows that follows the events.
struct Seen
{
    std::map<std::pair<uint32_t, uint32_t>, ItemId> items;     // by position and slot
    int wrong = 0;     // slots that were filled twice, or emptied of something else
};
Seen s_seen;

void Follow()
{
    s_seen = {};
    Heard::Answer<ItemPlaced>(
        [](ItemPlaced& in) { s_seen.wrong += !s_seen.items.emplace(std::pair(in.position, in.slot), in.item).second; });
    Heard::Answer<ItemLeft>(
        [](ItemLeft& in)
        {
            const auto found = s_seen.items.find({in.position, in.slot});
            s_seen.wrong += in.position != BAG_NONE && (found == s_seen.items.end() || found->second != in.item);
            if (found != s_seen.items.end())
                s_seen.items.erase(found);
        });
}
}

// Messages in any order, sensible or not.
TEST_F(ItCliInv, EachItemLiesInOnePlace)
{
    constexpr uint32_t ITEMS = 24, CONTAINERS = 8;
    Follow();
    std::mt19937 random{7};
    const auto pick = [&](uint32_t count) { return static_cast<uint32_t>(random() % count); };
    const auto anyItem = [&] { return ItemId{1 + pick(ITEMS)}; };
    const auto anyContainer = [&] { return ContainerId{2 + pick(CONTAINERS)}; };
    for (int step = 0; step < 20000; ++step)
    {
        const ItemId item = anyItem();
        const ContainerId container = anyContainer();
        const uint32_t slot = pick(BACKPACK_SLOTS + 1);
        switch (pick(14))
        {
        case 0:
        case 1:
            Create(item, pick(2) ? BAG_TYPE : SWORD);
            break;
        case 2:
            Receive(In::ItemCreateAnew{.data = Data(item, SWORD)});
            break;
        case 3:
        case 4:
            Place(item, container, slot);
            break;
        case 5:
        case 6:
            Receive(In::ItemMove{.agent = OWN, .item = item, .container = container, .slot = slot});
            break;
        case 7:
            Receive(In::ItemSwap{.agent = OWN, .item = item, .otherItem = anyItem()});
            break;
        case 8:
            Receive(In::ItemTake{.agent = OWN, .item = item});
            break;
        case 9:
            Receive(In::ItemReplace{.oldItem = item});
            break;
        case 10:
            Receive(In::ContainerResize{.agent = OWN, .container = container, .slots = slot});
            break;
        case 11:
            AddContainer(container, ItCliContainerKind::BAG, pick(6), BACKPACK_SLOTS, pick(2) ? item : ItemId{});
            break;
        case 12:
            Receive(
                In::BagEquip{.agent = OWN, .position = pick(6), .container = container, .slots = 3, .bagItem = item});
            break;
        case 13:
            Receive(In::BagUnequip{.agent = OWN, .bagItem = item, .container = container, .slot = slot});
            break;
        }

        std::map<std::pair<uint32_t, uint32_t>, ItemId> items;
        for (uint32_t position = 0; position < BAG_POSITIONS; ++position)
        {
            const std::vector<ItemId> row = ItCliOwnBagListItems(position);
            uint32_t filled = 0;
            for (uint32_t i = 0; i < row.size(); ++i)
                if (row[i] != ItemId{})
                {
                    ++filled;
                    items[{position, i}] = row[i];
                    ASSERT_EQ(ItCliItemGetBagIndex(row[i]), position) << step;
                    ASSERT_EQ(ItCliItemGetSlotIndex(row[i]), i) << step;
                }
            ASSERT_EQ(ItCliOwnBagGetItemCount(position), filled) << step;
        }
        ASSERT_EQ(s_seen.items, items) << step;
        ASSERT_EQ(s_seen.wrong, 0) << step;
        if (step % 64 == 0)
        {
            TextReleaseScratch();
            Events();
        }
    }
}

TEST_F(ItCliInv, AnItemThatEndsIsNamedNowhere)
{
    CreateIn(SWORD_ITEM, EQUIPMENT, 0, SWORD);
    Receive(In::WeaponSet{.agent = OWN, .set = 2, .mainItem = SWORD_ITEM});
    Receive(In::Bundle{.agent = OWN, .item = SWORD_ITEM});
    EXPECT_EQ(ItCliItemGetWeaponSets(SWORD_ITEM), 5u);
    Receive(In::ItemReplace{.oldItem = SWORD_ITEM});
    EXPECT_FALSE(ItCliItemExists(SWORD_ITEM));
    EXPECT_EQ(ItCliAgentGetEquippedItem(OWN, 0).item, ItemId{});
    EXPECT_EQ(ItCliGetWeaponSet(2).main, ItemId{});
    EXPECT_EQ(ItCliOwnInventory()->bundle, ItemId{});
    EXPECT_EQ(Events<CreationItemRemoved>().size(), 1u);
}

TEST_F(ItCliInv, AContainerWithTheSameIdTakesThePlace)
{
    CreateIn(THING, BACKPACK, 3);
    AddContainer(BACKPACK, ItCliContainerKind::BAG, 1, 2);
    EXPECT_EQ(Events(), "ItemLeft BagRemoved BagAdded");
    EXPECT_EQ(ItCliOwnBagGetId(0), ContainerId{});
    EXPECT_EQ(ItCliOwnBagGetSlotCount(1), 2u);
    EXPECT_FALSE(ItCliItemIsPlaced(THING));

    // What lies in a container that was taken away can still be moved.
    Place(THING, BACKPACK, 0);
    Receive(In::ContainerRemove{.agent = OWN, .container = BACKPACK});
    EXPECT_EQ(ItCliItemGetBagIndex(THING), BAG_NONE);
    Receive(In::ItemMove{.agent = OWN, .item = THING, .container = STORAGE, .slot = 1});
    EXPECT_EQ(ItCliItemGetBagIndex(THING), 7u);
}

TEST_F(ItCliInv, AnInventoryEndsWithAllItsContainers)
{
    CreateIn(SWORD_ITEM, EQUIPMENT, 0, SWORD);
    Receive(In::InventoryDestroy{.agent = OWN});
    EXPECT_EQ(Events(), "");
    EXPECT_FALSE(ItCliHasOwnInventory());
    EXPECT_FALSE(ItCliFindBag(EQUIPMENT));
    EXPECT_FALSE(ItCliItemIsPlaced(SWORD_ITEM));
    EXPECT_EQ(ItCliItemGetWeaponSets(SWORD_ITEM), 0u);
}

TEST_F(ItCliInv, ABagThatShrinksLosesWhatLayThere)
{
    CreateIn(THING, BACKPACK, 0);
    CreateIn(OTHER_THING, BACKPACK, 5);
    Receive(In::ContainerResize{.agent = OWN, .container = BACKPACK, .slots = 2});
    EXPECT_EQ(Events(), "ItemLeft BagResized");
    EXPECT_EQ(ItCliOwnBagGetItemCount(0), 1u);
    EXPECT_FALSE(ItCliItemIsPlaced(OTHER_THING));
    EXPECT_TRUE(ItCliRequestMove(OTHER_THING, BAG_ANY, 1));
}

TEST_F(ItCliInv, CompactingKeepsTheOrder)
{
    for (const uint32_t slot : {0u, 2u, 5u})
        CreateIn(ItemId{20 + slot}, BACKPACK, slot);
    Receive(In::ContainerCompact{.agent = OWN, .container = BACKPACK});
    EXPECT_EQ(Backpack(), (std::vector<uint32_t>{20, 22, 25, 0, 0, 0}));
    EXPECT_EQ(ItCliItemGetSlotIndex(ItemId{25}), 2u);
    EXPECT_EQ(Events(), "BagCompacted");
}

TEST_F(ItCliInv, BagsAreWornAndTakenOff)
{
    CreateIn(POUCH, BACKPACK, 1, BAG_TYPE);
    Receive(In::BagEquip{.agent = OWN, .position = 2, .container = ContainerId{9}, .slots = 5, .bagItem = POUCH});
    EXPECT_EQ(Events(), "ItemLeft BagAdded");
    EXPECT_EQ(ItCliOwnBagGetItem(2), POUCH);
    EXPECT_EQ(ItCliItemGetOwner(POUCH), OWN);
    EXPECT_EQ(ItCliItemGetBagSize(POUCH).position, 2u);

    Receive(In::BagSwap{.agent = OWN, .position = 2, .otherPosition = 4});
    EXPECT_EQ(ItCliOwnBagGetItem(4), POUCH);
    EXPECT_EQ(ItCliOwnBagGetItem(2), ItemId{});
    Events();

    // Not into itself.
    Receive(In::BagUnequip{.agent = OWN, .bagItem = POUCH, .container = ContainerId{9}, .slot = 0});
    EXPECT_EQ(Events(), "");
    Receive(In::BagUnequip{.agent = OWN, .bagItem = POUCH, .container = BACKPACK, .slot = 0});
    EXPECT_EQ(Events(), "BagRemoved ItemPlaced");
    EXPECT_EQ(ItCliItemGetBagIndex(POUCH), 0u);
    EXPECT_EQ(ItCliOwnBagGetId(4), ContainerId{});
}

TEST_F(ItCliInv, LikeItemsAreFoundOneAfterTheOther)
{
    constexpr uint32_t KEY = 77;
    for (const uint32_t slot : {1u, 4u})
    {
        Create(ItemId{30 + slot}, 21, 0, 1, KEY);
        Place(ItemId{30 + slot}, BACKPACK, slot);
    }
    CreateIn(THING, BACKPACK, 2);
    EXPECT_EQ(ItCliFindOwnItemByKey(KEY, {}), ItemId{31});
    EXPECT_EQ(ItCliFindOwnItemByKey(KEY, ItemId{31}), ItemId{34});
    EXPECT_EQ(ItCliFindOwnItemByKey(KEY, ItemId{34}), ItemId{});
}

// --- Hands and weapon sets ---

TEST_F(ItCliInv, BothHandsAreNeededForSome)
{
    CreateIn(SHIELD_ITEM, EQUIPMENT, 1, SHIELD);
    EXPECT_TRUE(ItCliAgentGetEquippedItem(OWN, 1).isShown);
    Create(SWORD_ITEM, SWORD, ITEM_TWO_HANDED);
    Place(SWORD_ITEM, EQUIPMENT, 0);
    const std::vector<ItemEquipped> equipped = Events<ItemEquipped>();
    ASSERT_GE(equipped.size(), 2u);
    EXPECT_EQ(equipped.back().item, SHIELD_ITEM);
    EXPECT_FALSE(equipped.back().isShown);
    for (const ItemId item : {SWORD_ITEM, SHIELD_ITEM})
        EXPECT_EQ(std::u16string(ItCliItemGetDescription(item, ITEM_NAME_FULL))
                      .ends_with(CodedText(TEXT_OF_NO_USE_WITH_FULL_HANDS)),
                  item == SHIELD_ITEM);
    EXPECT_EQ(ItCliGetWeaponSet(0).main, SWORD_ITEM);
    EXPECT_EQ(ItCliGetWeaponSet(0).off, ItemId{});

    constexpr uint32_t CARRIED = 6;
    Create(THING, CARRIED);
    Events<ItemEquipped>();
    Receive(In::Bundle{.agent = OWN, .item = THING});
    const std::vector<ItemEquipped> carrying = Events<ItemEquipped>();
    ASSERT_EQ(carrying.size(), 3u);
    EXPECT_FALSE(carrying[0].isShown);
    EXPECT_EQ(carrying[1].item, THING);
    EXPECT_FALSE(carrying[2].isShown);
}

TEST_F(ItCliInv, EmptyHandsAreEmptyAgainWhenABundleIsPutDown)
{
    constexpr uint32_t CARRIED = 6;
    Create(THING, CARRIED);
    Receive(In::Bundle{.agent = OWN, .item = THING});
    Receive(In::Bundle{.agent = OWN});
    const std::vector<ItemUnequipped> left = Events<ItemUnequipped>();
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].slot, 0u);
}

TEST_F(ItCliInv, WeaponSetsFollowTheItems)
{
    CreateIn(SWORD_ITEM, BACKPACK, 0, SWORD);
    CreateIn(SHIELD_ITEM, BACKPACK, 1, SHIELD);
    for (const uint32_t set : {0u, 2u})
        Receive(In::WeaponSet{.agent = OWN, .set = set, .mainItem = SWORD_ITEM, .offItem = SHIELD_ITEM});
    Events();
    Receive(In::WeaponSet{.agent = OWN, .set = 2, .mainItem = SWORD_ITEM, .offItem = SHIELD_ITEM});
    EXPECT_EQ(Events(), "WeaponSetChanged");

    Receive(In::ItemMove{.agent = OWN, .item = SWORD_ITEM, .container = STORAGE, .slot = 0});
    EXPECT_EQ(ItCliItemGetWeaponSets(SWORD_ITEM), 0u);
    EXPECT_EQ(ItCliItemGetWeaponSets(SHIELD_ITEM), 5u);
    EXPECT_EQ(ItCliGetWeaponSet(2).off, SHIELD_ITEM);

    // One that changes hands stays in its set.
    Receive(In::WeaponSet{.agent = OWN, .set = 1, .mainItem = SWORD_ITEM, .offItem = SHIELD_ITEM});
    Receive(In::WeaponSet{.agent = OWN, .set = 1, .mainItem = SHIELD_ITEM, .offItem = SWORD_ITEM});
    EXPECT_EQ(ItCliItemGetWeaponSets(SWORD_ITEM), 2u);

    Receive(In::InventoryCreate{.agent = OTHER, .isOther = 1});
    Events();
    Receive(In::WeaponSet{.agent = OTHER, .set = 1, .mainItem = SWORD_ITEM});
    Receive(In::WeaponSetActive{.agent = OTHER, .set = 1});
    EXPECT_EQ(Events(), "");
}

TEST_F(ItCliInv, GoldIsCounted)
{
    Receive(In::GoldAdd{.agent = OWN, .amount = 30});
    Receive(In::GoldRemove{.agent = OWN, .amount = 10});
    Receive(In::StorageGoldAdd{.agent = OWN, .amount = 5});
    EXPECT_EQ(ItCliGetGold(), 20u);
    EXPECT_EQ(ItCliGetStorageGold(), 5u);
    EXPECT_EQ(Events<GoldChanged>().back().gold, 20u);
}

TEST_F(ItCliInv, ASummaryComesWhenItWasAskedFor)
{
    In::EquipmentSummary in{.agent = OWN};
    in.entries.Assign(std::array{In::EquipmentSummary::Entry{1, 2, 1, {7, 8, 9}, 4}});
    Receive(in);
    EXPECT_FALSE(ItCliAgentHasEquipSummary(OWN));
    ItCliRequestEquipSummary(OWN);
    Sent<Out::EquipmentAskSummary>();
    Receive(in);
    ASSERT_EQ(ItCliAgentGetEquipSummary(OWN).size(), 1u);
    EXPECT_EQ(ItCliAgentGetEquipSummary(OWN)[0].values, (std::array{7u, 0u, 0u}));
    EXPECT_EQ(Events(), "EquipmentSummarised");
}
