#include "Base/rtl/Crc.h"
#include "Client/ClientFiles.h"
#include "Client/Mission/MsCliInt.h"
#include "Events/MissionEvents.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcConn.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/GcRequest.h"
#include "Platform/Exe/ExeTime.h"

namespace
{
constexpr FileId RECORD{11};
constexpr GcBlock KEY{1, 2, 3};

MapId FindMap(uint32_t kind)
{
    MapId map{1};
    while (ConstMissionGet(map).kind != kind)
        map = MapId{IdNumber(map) + 1};
    return map;
}

class MsCliGame : public ClientFiles
{
protected:
    MsCliGame()
    {
        GcConnInit(0);
        GcConnUseAuthServer(u"127.0.0.1:1");     // where nobody listens
    }
    ~MsCliGame() override
    {
        // The next test may run in this process: no connection is under way then.
        GcGameOnServerEvent(GcLinkEvent::CONNECT_FAILED, nullptr, {});
        GcGetAccount() = {};
        GcRequestDestroyAll();
        GcSrvCloseAll();
        GcConnShutdown();
        GcSrvDestroyAll();
        GcConnWaitIdle();
    }

    // What came of a request.
    template <typename Reply>
    static void Answer(const Reply& reply)
    {
        struct
        {
            EvtApp head;
            Reply reply;
        } event{};
        event.head.code = static_cast<uint32_t>(Reply::EVENT);
        event.head.size = sizeof reply;
        event.reply = reply;
        MsCliOnAppEvent({}, &event);
    }

    // The player is in the wilderness, and the server will wait for them.
    void Play()
    {
        MsCliSetCharacterKey(KEY);
        s_mission->connect = {.token = 5, .map = FindMap(2), .isEnteredToPlay = true};
        Answer(GcGameConnectReply{});
        Enter(1);
        Receive(In::TransferKeep{});
        ForgetSent();
        Events();
    }
};
}

TEST_F(MsCliGame, OnlyALostConnectionCanBeTakenUpAgain)
{
    Play();
    EXPECT_TRUE(MsCliSavedRecordMatches(KEY));
    EXPECT_FALSE(MsCliSavedRecordMatches({}));
    Answer(GcGameClosed{GC_GAME_CLOSED});
    EXPECT_EQ(Events(), "GameConnectionClosed");
    EXPECT_TRUE(MsCliSavedRecordMatches(KEY));
    EXPECT_EQ(MsCliGetMapId(), MISSION_NONE);

    // Also when it is lost again before the server has said that it waits.
    EXPECT_TRUE(MsCliResumeSaved());
    Answer(GcGameConnectReply{});
    Answer(GcGameClosed{GC_GAME_CLOSED});
    EXPECT_TRUE(MsCliSavedRecordMatches(KEY));

    Play();
    Answer(GcGameClosed{GC_GAME_GIVEN_UP});
    EXPECT_FALSE(MsCliSavedRecordMatches(KEY));

    // Nobody comes back to a town by it, nor to where the server said so.
    Play();
    s_mission->connect.isEnteredToPlay = false;
    Receive(In::TransferKeep{});
    EXPECT_FALSE(MsCliSavedRecordMatches(KEY));
    s_mission->connect.isEnteredToPlay = true;
    Receive(In::ReadyAlternateWanted{});
    Receive(In::TransferKeep{});
    EXPECT_FALSE(MsCliSavedRecordMatches(KEY));
}

// The list of characters, which opens then, lets nobody play without chapters.
TEST_F(MsCliGame, WhatAServerSaysOfChaptersEndsBeforeItsConnectionDoes)
{
    const uint32_t own = MsCliGetStoryChapters();
    Play();
    Receive(In::ChapterMasks{});
    ASSERT_EQ(MsCliGetStoryChapters(), 0u);
    Events();
    Answer(GcGameClosed{GC_GAME_FINE});
    EXPECT_EQ(Events(), "ChapterMasksChanged GameConnectionClosed");
    EXPECT_EQ(MsCliGetStoryChapters(), own);
}

TEST_F(MsCliGame, ARecordEndsAndMustBeWhole)
{
    Play();
    const std::vector<uint8_t> saved = Read(RECORD);
    ASSERT_EQ(saved.size(), 73u);
    const auto minuteAt = [&](int32_t minutes)
    {
        std::vector<uint8_t> record = saved;
        const auto minute = static_cast<uint32_t>(
            (ExeTimeGetFileTime() - TIME_EPOCH_FILE_TIME) / (60 * TIME_FILE_TIME_PER_SECOND) + minutes);
        std::memcpy(&record[65], &minute, sizeof minute);
        const uint32_t crc = CrcCompute(0, record.data(), 69);
        std::memcpy(&record[69], &crc, sizeof crc);
        Write(RECORD, record);
        return MsCliSavedRecordMatches(KEY);
    };
    EXPECT_TRUE(minuteAt(0));
    EXPECT_TRUE(minuteAt(-9));
    EXPECT_FALSE(minuteAt(-12));
    EXPECT_FALSE(minuteAt(2));

    for (size_t i = 0; i <= saved.size(); ++i)
    {
        std::vector<uint8_t> record = saved;
        if (i < saved.size())
            record[i] ^= 0x10;
        else
            record.push_back(0);
        Write(RECORD, record);
        EXPECT_FALSE(MsCliSavedRecordMatches(KEY)) << i;
    }
    EXPECT_FALSE(MsCliResumeSaved());
}

TEST_F(MsCliGame, AConnectThatIsOrderedMeanwhileComesNext)
{
    const MapId first = FindMap(2), second = FindMap(14);
    Receive(In::TransferOrder{.token = 1, .region = 253, .map = first});
    Receive(In::TransferOrder{.token = 2, .region = 253, .map = second, .isOutpost = 1});
    Receive(In::TransferOrder{.map = MISSION_NONE});
    ASSERT_EQ(Events<GameConnecting>().size(), 1u);
    Enter(0);
    Events();

    Answer(GcGameConnectReply{});
    EXPECT_EQ(Events(), "GameConnectResult GameConnecting");
    EXPECT_EQ(s_mission->connect.map, second);
    EXPECT_TRUE(MsCliIsTransferPending());
    EXPECT_FALSE(IsAnythingSent());

    // The connection to the last map closes while the next one is made.
    Answer(GcGameClosed{GC_GAME_GIVEN_UP});
    EXPECT_TRUE(MsCliIsTransferPending());
    Enter(0);
    Answer(GcGameConnectReply{});
    EXPECT_FALSE(MsCliIsTransferPending());
    Sent<Out::Ready>();
}

TEST_F(MsCliGame, WhoeverGivesUpGoesNowhereElse)
{
    for (const MapId map : {FindMap(2), FindMap(14)})
        Receive(In::TransferOrder{.region = 253, .map = map});
    MsCliCancelTransfer();
    Events();
    Answer(GcGameConnectReply{.result = GC_CANCELLED});
    EXPECT_EQ(Events(), "GameConnectResult");
    EXPECT_FALSE(MsCliIsTransferPending());
}

// What it says first may come before the client knows that the connection is there.
TEST_F(MsCliGame, AfterAFailureTheNextServerHearsOnceThatTheClientIsReady)
{
    Answer(GcGameConnectReply{.result = GC_GAME_CONNECT_FAILED});
    Answer(GcTransferReply{.map = FindMap(2)});
    Enter(1);
    EXPECT_FALSE(IsAnythingSent());
    Answer(GcGameConnectReply{});
    Sent<Out::Ready>();
}

TEST_F(MsCliGame, WhereNobodyMayGoTheDefaultIsAskedFor)
{
    constexpr uint32_t NO_SUCH_PLACE = 20;
    MsCliRequestReturn(false);
    Answer(GcTransferReply{.result = NO_SUCH_PLACE});
    EXPECT_EQ(Events(), "GameConnectResult");

    MsCliRequestTransfer(4, KEY);
    Answer(GcTransferReply{.result = NO_SUCH_PLACE});
    EXPECT_EQ(Events(), "");
    EXPECT_EQ(s_mission->request.target, 1u);
    Answer(GcTransferReply{.result = NO_SUCH_PLACE});
    EXPECT_EQ(Events(), "GameConnectResult");

    // Whatever map a server names after an error, there is a way.
    for (MapId map{}; map < MISSION_NONE; map = MapId{IdNumber(map) + 50})
    {
        Receive(In::ErrorRedirect{.map = map});
        EXPECT_TRUE(MsCliIsTransferPending());
        MsCliCancelTransfer();
        Answer(GcTransferReply{.result = GC_CANCELLED});
    }
    Receive(In::ErrorRedirect{.map = MapId{65535}});
    EXPECT_EQ(s_mission->request.kind, MsRequest::Kind::REDIRECT);

    // But each is a request to the log-in server, of which one is enough.
    Receive(In::ErrorRedirect{.map = FindMap(2)});
    Receive(In::ErrorRedirect{.map = FindMap(14)});
    EXPECT_EQ(s_mission->request.map, FindMap(2));

    // One that the player has cancelled counts no more, though its end is still to be told.
    MsCliCancelTransfer();
    Receive(In::ErrorRedirect{.map = FindMap(14)});
    Answer(GcTransferReply{.result = GC_CANCELLED});
    Receive(In::ErrorRedirect{.map = FindMap(2)});
    EXPECT_EQ(s_mission->request.map, FindMap(14));
}

TEST_F(MsCliGame, WhatThePlayerHasJustSetIsStoredBeforeTheMapIsLeft)
{
    static uint32_t s_stored = 0;
    s_stored = 0;
    g_prServices.sendCharacterPrefs = [](uint32_t, const void*) { return ++s_stored != 0; };
    Play();
    PrSetFlag(PR_FLAG_DECK_LIST_MODE, !PrGetFlag(PR_FLAG_DECK_LIST_MODE));
    Receive(In::TransferOrder{.map = MapId{1}});
    EXPECT_EQ(s_stored, 1u) << "to another map";
    PrSetFlag(PR_FLAG_DECK_LIST_MODE, !PrGetFlag(PR_FLAG_DECK_LIST_MODE));
    MsCliCancelConnect();
    EXPECT_EQ(s_stored, 2u) << "out of the game";
    g_prServices.sendCharacterPrefs = nullptr;
}
