// The client modules beside a realm: a player enters a map, and leaves it.
#include "Client/Item/ItCli.h"
#include "Client/RealmPlayer.h"
#include "Events/ItemEvents.h"
#include "Events/MissionEvents.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Net/Msg/MsgChannel.h"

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

// The server waits until it hears of the second map.
TEST(Travel, AServerThatSaysNoMoreHearsOfTheMapThatItWantedLast)
{
    const TestRoot root;
    const auto start = []
    {
        GameSetPostProc(
            [](const FrType& type, void* event)
            {
                if (&type == &FR_TYPE<MapWanted>)
                    static_cast<MapWanted*>(event)->isLoaded = true;
            });
        GameSetSendProc(
            [](uint32_t, const uint32_t* record)
            {
                Note("sent", *record);
                EvtPostQuit();
            });
        const MsgChannel* channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        const auto receive = [channel](const auto& message)
        { channel->Incoming(message.messageId)->handler(&message.messageId, nullptr); };
        receive(
            In::MapJoin{.instance = {.player = PlayerId(3), .map = MapId(5), .kind = 1}, .mapFile = FileId{410000}});
        receive(In::MapReload{.mapFile = FileId{410001}});
        constexpr float TOO_LATE = 5;
        EvtTimerAdd([](uintptr_t, float) { EvtPostQuit(); }, 0, TOO_LATE);
    };
    EXPECT_EQ(ClientProcess::Run(root, "127.0.0.1", start), "sent " + std::to_string(Out::MapReloaded::ID) + "; ");
}
