// The item client beside a realm: whatever the player does with his things, both know where each lies.
#include "Client/Chat/CommCli.h"
#include "Client/Item/ItCliInt.h"
#include "Client/RealmPlayer.h"
#include "Events/ChatEvents.h"
#include "Events/MissionEvents.h"
#include "Messages/CharacterMsg.h"
#include "Net/Client/GcGameCmd.h"

#include <random>

namespace
{
constexpr int ROUNDS = 10, REQUESTS = 60;
constexpr uint32_t GOLD = 500;     // of the character in the sample world
int s_round = 0;
std::mt19937 s_random{11};

uint32_t Pick(uint32_t count)
{
    return static_cast<uint32_t>(s_random() % count);
}

std::vector<ItemId> Items()
{
    std::vector<ItemId> items;
    for (const ItCliItem& item : s_items->items)
        if (item.container != ContainerId{} && ItCliItemIsPlaced(item.id))
            items.push_back(item.id);
    std::ranges::sort(items);
    return items;
}

// As the realm lists them.
std::string List()
{
    std::string list = std::to_string(ItCliGetGold() + ItCliGetStorageGold()) + " gold";
    for (const ItemId item : Items())
    {
        const uint32_t position = ItCliItemGetBagIndex(item);
        list += " " + std::to_string(IdNumber(item)) + "x" + std::to_string(ItCliItemGetQuantity(item)) + "@" +
                (position == BAG_NONE ? "worn" : std::to_string(position)) + "." +
                std::to_string(ItCliItemGetSlotIndex(item));
    }
    return list;
}

void AskAnything()
{
    const std::vector<ItemId> items = Items();
    const ItemId item = items[Pick(static_cast<uint32_t>(items.size()))];
    const uint32_t position = std::array{0u, 0u, 1u, 2u, POSITION_MATERIALS, 7u, 8u}[Pick(7)], slot = Pick(8);
    switch (Pick(12))
    {
    default:
        ItCliRequestMove(item, position, slot);
        break;
    case 0:
    case 1:
        ItCliRequestMoveCount(item, 1 + Pick(3), position, slot);
        break;
    case 2:
    case 3:
        GameSend(Out::ItemEquip{.item = item});
        break;
    case 4:
        GameSend(Out::ItemUnequip{.equipmentSlot = Pick(9), .container = ItCliOwnBagGetId(position), .slot = slot});
        break;
    case 5:
        GameSend(Out::WeaponSetSelect{.set = Pick(4)});
        break;
    case 6:
        ItCliRequestBagEquip(item, Pick(6) - 1);
        ItCliRequestBagMove(ItCliOwnBagGetItem(1), 0, slot);
        break;
    case 7:
        ItCliRequestBagIndex(1 + Pick(2), 1 + Pick(4));
        break;
    }
}

void Say(const std::string& line)
{
    CommCliSendChat(std::u16string(line.begin(), line.end()).c_str(), AgentId{});
}

void PlayRound()
{
    for (int i = 0; i < REQUESTS; ++i)
        AskAnything();
    const uint32_t carried = Pick(GOLD);
    ItCliRequestGoldMove(carried, GOLD - carried);
    ItCliRequestGoldMove(carried, GOLD);     // refused, since gold would come from nowhere
    Say("!realm items");
    Say("!realm send Announcement #2243");     // when it comes, all else has come
}

void EndRound()
{
    ClientProcess::Note(List());
    if (++s_round < ROUNDS)
        return PlayRound();
    GcGameLeave();
}

void OnPost(const FrType& type, void* event)
{
    if (&type == &FR_TYPE<MapWanted>)
        static_cast<MapWanted*>(event)->isLoaded = true;
    if (&type == &FR_TYPE<ControlGained>)
    {
        Say("!realm item pelt 30");
        Say("!realm item stone 20");
        PlayRound();
    }
    if (&type == &FR_TYPE<Announcement>)
        EndRound();
    if (&type == &FR_TYPE<GameConnectionClosed>)
        EvtPostQuit();
}

void Start()
{
    GameSetPostProc(OnPost);
    RealmPlayerEnter([](uint32_t) {});
}
}

TEST(RealmItems, BothEndsAgreeWhereEachLies)
{
    const std::vector<std::string> notes = ClientProcess::RunWithRealm(Start);
    ASSERT_EQ(notes.size(), ROUNDS);
    EXPECT_TRUE(notes.back().starts_with(std::to_string(GOLD) + " gold ")) << notes.back();
}
