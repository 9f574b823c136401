// The client modules beside a realm: a player enters a map, and leaves it.
#include "Client/Item/ItCli.h"
#include "Client/RealmPlayer.h"
#include "Events/ItemEvents.h"
#include "Events/MissionEvents.h"
#include "Net/Client/GcGameCmd.h"

namespace
{
void Note(const std::string& what, uint32_t number)
{
    ClientProcess::Note(what + " " + std::to_string(number));
}

void OnPost(const FrType& type, void* event)
{
    if (&type == &FR_TYPE<GameConnecting>)
        Note("to map", IdNumber(static_cast<GameConnecting*>(event)->map));
    if (&type == &FR_TYPE<GameConnectResult>)
        Note("connected", static_cast<GameConnectResult*>(event)->result);
    if (&type == &FR_TYPE<MapWanted>)
    {
        auto* wanted = static_cast<MapWanted*>(event);
        Note("loads map", IdNumber(wanted->join->map));
        wanted->isLoaded = true;
    }
    if (&type == &FR_TYPE<BagAdded>)
    {
        Note("slots", ItCliOwnBagGetSlotCount(0));
        GcGameLeave();
    }
    if (&type == &FR_TYPE<GameConnectionClosed>)
    {
        Note("left", static_cast<GameConnectionClosed*>(event)->reason);
        EvtTimerAdd(
            [](uintptr_t, float)
            {
                ClientProcess::Note(MsCliGetMapId() == MISSION_NONE && !ItCliHasOwnInventory() ? "nowhere"
                                                                                               : "still there");
                EvtPostQuit();
            },
            0, 0);
    }
}

void Start()
{
    GameSetPostProc(OnPost);
    RealmPlayerEnter([](uint32_t result) { Note("log-in", result); });
}
}

TEST(Travel, APlayerEntersAMapAndLeavesIt)
{
    const TestRoot root;
    const Realm realm(root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    EXPECT_EQ(ClientProcess::Run(root, realm.AuthAddress(), Start),
              "log-in 0; to map 1; connected 0; loads map 1; slots 20; left 1; nowhere; ")
        << realm.Log();
}
