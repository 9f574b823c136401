// A player beside a realm with a guild, friends and merchants, who travels on with what he has, at last into the guild hall.
#include "Client/Character/ChCli.h"
#include "Client/Chat/CommCli.h"
#include "Client/Friend/Friend.h"
#include "Client/Guild/GuCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Client/RealmPlayer.h"
#include "Events/CharEvents.h"
#include "Events/FriendEvents.h"
#include "Events/GuildEvents.h"
#include "Events/MissionEvents.h"
#include "Net/Client/GcGameCmd.h"

namespace
{
constexpr MapId NEXT_MAP{2};
constexpr float LONGEST = 60;     // seconds until the player gives up

bool s_hasFriend = false;
bool s_leaves = false;

void Note(const std::string& what, uint32_t number)
{
    ClientProcess::Note(what + " " + std::to_string(number));
}

void Leave()
{
    s_leaves = true;
    GcGameLeave();
}

void OnArrival()
{
    uint32_t members = 0, cursor = 0;
    while (GuCliMemberNext(cursor))
        ++members;
    Note("map", IdNumber(MsCliGetMapId()));
    Note("members", members);
    Note("gold", ItCliGetGold());
    if (MsCliGetMapId() == NEXT_MAP)
        PyCliTravelByGuid(GuCliGetOwnGuid(), false);
    else if (MsCliGetMapId() == GuCliGetGuildHallMap())
    {
        ClientProcess::Note(GuCliGetHostGuildId() == GuCliGetOwnGuildId() ? "in the own hall" : "a guest");
        Leave();
    }
    else
        FriendListAdd(u"Mira", u"Mira", FriendKind::FRIEND);
}

// Buys the first of the goods.
void OnVendor(const VendorShown& vendor)
{
    const ItemId item{vendor.values[0]};
    CharCliMerchantTransact({.kind = vendor.kind, .value = ItCliItemGetData(item).amount, .wanted = {&item, 1}});
    EvtTimerAdd([](uintptr_t, float) { PyCliTravelToMap(NEXT_MAP, 0, 0, 0, false); }, 0, 0.5f);
}

void OnPost(const FrType& type, void* event)
{
    if (&type == &FR_TYPE<MapWanted>)
        static_cast<MapWanted*>(event)->isLoaded = true;
    if (&type == &FR_TYPE<ControlGained>)
        EvtTimerAdd([](uintptr_t, float) { OnArrival(); }, 0, 0.5f);
    if (&type == &FR_TYPE<FriendChanged> && static_cast<FriendChanged*>(event)->entry->status == FriendStatus::ONLINE &&
        !std::exchange(s_hasFriend, true))
    {
        ClientProcess::Note("friend");
        CommCliSendChat(u"!realm talk Merchant", AgentId{});
    }
    if (&type == &FR_TYPE<VendorShown>)
        OnVendor(*static_cast<VendorShown*>(event));
    if (&type == &FR_TYPE<GameConnectionClosed> && s_leaves)     // not for the next map
        EvtPostQuit();
}

void Start()
{
    FriendStartup();
    GameSetPostProc(OnPost);
    EvtTimerAdd([](uintptr_t, float) { Leave(); }, 0, LONGEST);
    RealmPlayerEnter([](uint32_t) {});
}
}

TEST(RealmServices, GuildFriendsMerchantsAndTravel)
{
    const TestRoot root;
    const Realm realm(root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    EXPECT_EQ(ClientProcess::Run(root, realm.AuthAddress(), Start),
              "map 1; members 2; gold 500; friend; map 2; members 2; gold 460; "
              "map 468; members 2; gold 460; in the own hall; ")
        << realm.Log();
}
