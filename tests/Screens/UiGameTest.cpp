#include "Ui/Screens/UiGame.h"

#include "../../tools/Support/Server.h"
#include "Client/Chat/CtChat.h"
#include "Client/Mission/MsCliInt.h"
#include "Engine/Map/Map.h"
#include "Events/CharEvents.h"
#include "Events/CinematicEvents.h"
#include "Events/ControlEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/PostProc.h"
#include "Model/CpsApi.h"
#include "Model/ModelApi.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"
#include "Net/Client/GcConn.h"
#include "Net/Client/GcGameCmd.h"
#include "Platform/Evt/EvtInt.h"
#include "Shell/ShellFixture.h"
#include "Text/Const/ConstKey.h"
#include "Text/Rules/CharData.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/LdFrame.h"
#include "Ui/Screens/UiScreens.h"
#include "Ui/Shell/UiContext.h"
#include "Ui/Shell/UiError.h"
#include "Ui/Shell/UiWait.h"

#include <random>

namespace
{
enum : uint32_t     // children of the controller
{
    LOADING,
    ACCOUNT_CREATION,
    ACCOUNT_PAGES,
    CREATION,
    PREGAME = 5,
    VIEW,
    CREATION_WAIT = 8,
    WAY_BACK,
    WAY_BACK_AT_LOGIN,
    SERVER_TEXT,
    TRAVEL_QUESTION,
    TRAVEL_WAIT,
    CHAPTER_ERROR,
    TRAVEL_ERROR = 16,
    GAME_ERROR
};
constexpr uint32_t QUESTIONS[] = {WAY_BACK, TRAVEL_WAIT, TRAVEL_ERROR};     // that lead to a screen
constexpr uint32_t REFUSED = 19;

// Keeps all others from being sent.
class Blocked final : public GcRequest
{
public:
    Blocked() : GcRequest(GC_KIND_NUMBER, GcServer::AUTH) {}
    bool Prepare() override { return false; }
    void Send() override {}
    void Complete() override {}
};

class Pictures : public CtlInstance
{
public:
    void Count() { ++s_count; }

    static inline uint32_t s_count = 0;
};
constexpr FrRow<Pictures> PICTURE_ROWS[] = {FrHear<FrRenderMsg, &Pictures::Count>};
constinit const FrClass PICTURES = {.rows = PICTURE_ROWS};

// A window of the game that opens by itself.
class Opened : public CtlInstance
{
public:
    void Create() const
    {
        FrKeyBind(Frame(), KEY_ENTER);
        FrKeyBind(Frame(), ACTION_LOG_OUT);
    }
    void Press() { ++s_pressed; }
    void Hear(const FrKeyDownMsg&) { ++s_keys; }

    static inline uint32_t s_pressed = 0, s_keys = 0;
};
constexpr FrRow<Opened> OPENED_ROWS[] = {
    FrOn<FrCreateMsg, &Opened::Create>,
    FrOn<FrPressMsg, &Opened::Press>,
    FrOn<FrKeyDownMsg, &Opened::Hear>,
};
constinit const FrClass OPENED = {.rows = OPENED_ROWS, .style = FR_STYLE_WINDOW | FR_STYLE_FILL};

// The controller, and the test in place of the servers and of all screens.
class UiGameTest : public ShellTest
{
protected:
    UiGameTest()
    {
        GcConnUseAuthServer(u"127.0.0.1:9");     // where nobody is
        UiContextCreate();
        CtChatInit();
        Open(UiGameProc, FR_STYLE_FILL);
        Forget();
    }
    ~UiGameTest() override
    {
        FrDestroy(m_opened);
        GcRequestDestroyAll();
        GcAuthClose();
        CtChatExit();
        UiContextDestroy();
    }

    static void Forget()     // what the servers were asked
    {
        GcRequestDestroyAll();
        GcRequestAdd(std::make_unique<Blocked>());
    }

    template <typename Note>
    void Tell(uint32_t child, const Note& note) const
    {
        if (Has(child))
            FrNotifyParent(FrGetChild(m_opened, child), note);
        Forget();
    }
    template <typename Reply>
    static void Say(const Reply& reply)
    {
        struct
        {
            EvtApp head{0, static_cast<uint32_t>(Reply::EVENT), sizeof(Reply)};
            Reply reply;
        } event{.reply = reply};
        MsCliOnAppEvent({}, &event.head);
    }
    template <typename Reply>
    static void Answer(const Reply& reply)
    {
        Say(reply);
        Forget();
    }

    // What frames have told themselves by way of the event system.
    static void Deliver()
    {
        EvtReader events(EvtGetContext()->live);
        while (const EvtQueued* event = events.Next())
            if (event->Type() == EvtType::APPLICATION)
                FrBroadcast(FrAppMsg{static_cast<const EvtApp*>(event->Payload())});
    }

    bool Has(uint32_t child) const { return FrIsValid(FrGetChild(m_opened, child)); }
    bool IsUsable(uint32_t child) const { return Has(child) && FrIsEnabled(FrGetChild(m_opened, child)); }

    void EnterGame() const
    {
        Tell(PREGAME, UiPlayWanted{});
        Answer(GcTransferReply{.map = MapId{1}});
        Answer(GcGameConnectReply{.map = MapId{1}});
        MapLoad(u"(null)");
        GamePost(WorldReported{});
    }
};
}

TEST_F(UiGameTest, LeadsIntoTheGameAndBack)
{
    EXPECT_TRUE(IsUsable(PREGAME));
    Tell(PREGAME, UiPlayWanted{});
    EXPECT_TRUE(Has(TRAVEL_WAIT));
    EXPECT_FALSE(IsUsable(PREGAME));
    Answer(GcTransferReply{.map = MapId{1}});
    EXPECT_EQ(UiGetState(), UiScreen::LOADING);
    Answer(GcGameConnectReply{.map = MapId{1}});

    MapLoad(u"(null)");
    GamePost(WorldReported{});
    EXPECT_EQ(UiGetState(), UiScreen::GAME);
    EXPECT_FALSE(IsUsable(VIEW)) << "nobody sees it yet";
    Tell(LOADING, LdFades{});
    EXPECT_TRUE(IsUsable(VIEW));
    GamePost(LeaveWanted{true, true});
    EXPECT_EQ(UiGetState(), UiScreen::LEAVING_GAME);
    Answer(GcGameClosed{GC_GAME_GIVEN_UP});
    EXPECT_TRUE(IsUsable(PREGAME));
    EXPECT_FALSE(MapIsLoaded());
}

TEST_F(UiGameTest, ThePlaceOfTheCharactersKeepsItsLightingWhateverMapGoes)
{
    EXPECT_TRUE(ModelGetLightingMode());
    MapLoad(u"(null)");
    MapUnload();
    EXPECT_TRUE(ModelGetLightingMode());
    EnterGame();
    MapUnload();
    EXPECT_FALSE(ModelGetLightingMode());
}

TEST_F(UiGameTest, ThePlaceOfTheCharactersKeepsItsColorsWhateverMapComes)
{
    GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_CAPS, DDI_CAP_TARGETS | DDI_CAP_ANY_SIZE);
    GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_VIDEO_MEMORY, 0x4000000);
    PostProcEnable();
    EXPECT_TRUE(PostProcGetTexture(POSTPROC_SCENE));
    PostProcSetBaseTint(0xFFFFFFFF, 0.5f, 1);     // as maps do: a server may open one while a character is made

    FrRender(0.01f);
    EXPECT_FALSE(m_device.layer.Take(DdiOp::DRAW_GEOSET).empty());
    PostProcDisable();
}

TEST_F(UiGameTest, MakesACharacterAndPlaysIt)
{
    // Given up, and what the servers say afterwards changes nothing.
    Tell(PREGAME, UiKindChosen{true});
    EXPECT_TRUE(Has(CREATION_WAIT));
    Tell(CREATION_WAIT, UiWaitGivenUp{});
    EXPECT_TRUE(IsUsable(PREGAME));
    GamePost(CreationOpened{});
    EXPECT_FALSE(Has(CREATION));

    // The way into the game shows its loading screen all the same.
    EnterGame();
    EXPECT_TRUE(Has(LOADING));
    EXPECT_TRUE(Has(VIEW));
}

// Such as whoever had to log in again first. Nobody is to be played.
TEST_F(UiGameTest, ANewCharacterIsTriedAgainAsSuch)
{
    Tell(PREGAME, UiKindChosen{true});
    Answer(GcTransferReply{.result = REFUSED});
    ASSERT_TRUE(Has(TRAVEL_ERROR));
    Tell(TRAVEL_ERROR, UiErrorRetried{});
    EXPECT_TRUE(Has(CREATION_WAIT));
    EXPECT_FALSE(Has(TRAVEL_WAIT));
}

TEST_F(UiGameTest, TellsWhyTravelFails)
{
    Tell(PREGAME, UiPlayWanted{});
    Answer(GcTransferReply{.result = REFUSED});
    EXPECT_FALSE(Has(TRAVEL_WAIT));
    EXPECT_TRUE(Has(TRAVEL_ERROR));
    EXPECT_TRUE(IsUsable(PREGAME));
    Tell(TRAVEL_ERROR, UiErrorClosed{});
    EXPECT_FALSE(Has(TRAVEL_ERROR));
    EXPECT_TRUE(IsUsable(PREGAME));
}

// The game server may want the player elsewhere, where the log-in server lets nobody in. Whoever then logged in anew while that game
// server is still there would ask it for the way.
TEST_F(UiGameTest, WhoseTravelFailsInPlayLeavesTheGameServerToo)
{
    EnterGame();
    Answer(GcTransferReply{.result = REFUSED});
    ASSERT_TRUE(Has(TRAVEL_ERROR));
    Tell(TRAVEL_ERROR, UiErrorClosed{});
    EXPECT_EQ(UiGetState(), UiScreen::LEAVING_GAME);
    EXPECT_FALSE(Has(PREGAME));
    Answer(GcGameClosed{GC_GAME_GIVEN_UP});
    EXPECT_TRUE(IsUsable(PREGAME));
}

// Not that the connection was lost, which is only what follows.
TEST_F(UiGameTest, TellsThatAMapIsDamaged)
{
    EnterGame();
    const MsCliMapJoin join = {.map = MapId{1}, .mapFile = FileId{1}};
    EXPECT_FALSE(GamePost(MapWanted{&join, false}).isLoaded);
    Answer(GcGameClosed{GC_GAME_CLOSED});
    EXPECT_FALSE(Has(WAY_BACK));
    Settle();
    EXPECT_NE(Read(FrGetChild(m_opened, GAME_ERROR)).find("missing or damaged"), std::string::npos);
}

TEST_F(UiGameTest, AGameServerThatIsSilentCanBeGivenUp)
{
    Tell(PREGAME, UiPlayWanted{});
    Answer(GcTransferReply{.map = MapId{1}});
    ASSERT_EQ(UiGetState(), UiScreen::LOADING);
    ASSERT_TRUE(Has(TRAVEL_WAIT));
    Tell(TRAVEL_WAIT, UiWaitGivenUp{});
    Answer(GcGameConnectReply{.result = GC_CANCELLED});
    EXPECT_TRUE(IsUsable(PREGAME));
}

TEST_F(UiGameTest, AWorldThatDoesNotComeCanBeGivenUp)
{
    const auto wait = [](int seconds)
    {
        for (int i = 0; i < 10 * seconds; ++i)
            FrBroadcast(FrTickMsg{0.1f, 0.1f});
        Deliver();
    };
    const auto connect = [&](int patience = 20)
    {
        Tell(PREGAME, UiPlayWanted{});
        Answer(GcTransferReply{.map = MapId{1}});
        Answer(GcGameConnectReply{.map = MapId{1}});
        wait(10);
        EXPECT_FALSE(Has(TRAVEL_WAIT)) << "this is usual";
        if (patience > 10)
            wait(patience - 10);
        else if (patience < 10)
            GamePost(LogOutWanted{});     // by F12 in a dialog that is in front
        else
            FrSendMessage(FrGetChild(m_opened, LOADING), FrKeyDownMsg{{ACTION_LOG_OUT}});
        EXPECT_TRUE(Has(TRAVEL_WAIT));
    };
    for (const int patience : {20, 10, 9})
    {
        connect(patience);
        Tell(TRAVEL_WAIT, UiWaitGivenUp{});
        Answer(GcGameClosed{GC_GAME_GIVEN_UP});
        EXPECT_TRUE(IsUsable(PREGAME));
    }

    // It comes after all.
    connect();
    MapLoad(u"(null)");
    GamePost(WorldReported{});
    EXPECT_FALSE(Has(TRAVEL_WAIT));
    EXPECT_FALSE(IsUsable(VIEW)) << "nobody sees it yet";
    wait(30);
    EXPECT_FALSE(Has(TRAVEL_WAIT));
}

// Each shows a loading screen of its own, on which nobody has waited long enough to give up.
TEST_F(UiGameTest, ServersThatSendThePlayerOnWithoutEndAreLeft)
{
    const auto sendOn = [&](int times)
    {
        Tell(PREGAME, UiPlayWanted{});
        for (int i = 0; i < times; ++i)
        {
            Answer(GcTransferReply{.map = MapId{1}});
            Answer(GcGameClosed{GC_GAME_FINE});     // by the last one
            Answer(GcGameConnectReply{.map = MapId{1}});
        }
        FrBroadcast(FrTickMsg{0.1f, 0.1f});
    };
    sendOn(8);
    EXPECT_EQ(UiGetState(), UiScreen::LOADING) << "his party may travel on";
    sendOn(40);
    EXPECT_TRUE(IsUsable(PREGAME));
    EXPECT_TRUE(Has(GAME_ERROR));
}

// A world that is gone at once gives nobody the time to ask for a way out.
TEST_F(UiGameTest, ServersThatChangeTheMapWithoutEndAreLeft)
{
    const MsCliMapJoin join = {.map = MapId{1}, .mapFile = FileId{1}};     // one that needs no time to load
    const auto changeMap = [&](int times, float stay)
    {
        for (int i = 0; i < times; ++i)
        {
            GamePost(MapWanted{&join, false});
            MapLoad(u"(null)");
            GamePost(WorldReported{});
            Tell(LOADING, LdFades{});
            FrTimerAdvance(stay);
        }
        FrBroadcast(FrTickMsg{0.1f, 0.1f});
    };
    EnterGame();
    changeMap(20, 5);
    EXPECT_EQ(UiGetState(), UiScreen::GAME);
    changeMap(20, 1);
    EXPECT_TRUE(IsUsable(PREGAME));
    EXPECT_TRUE(Has(GAME_ERROR));
}

// Such as who looks into one match after the other.
TEST_F(UiGameTest, WhoeverWantsToTravelOnMaySoonDoSoAgainAndAgain)
{
    EnterGame();
    for (int i = 0; i < 40; ++i)
    {
        GamePost(ReturnWanted{});
        Answer(GcTransferReply{.map = MapId{1}});
        Answer(GcGameClosed{GC_GAME_FINE});
        Answer(GcGameConnectReply{.map = MapId{1}});
        MapLoad(u"(null)");
        GamePost(WorldReported{});
        Tell(LOADING, LdFades{});
        FrTimerAdvance(1);
    }
    FrBroadcast(FrTickMsg{0.1f, 0.1f});
    EXPECT_EQ(UiGetState(), UiScreen::GAME);
}

TEST_F(UiGameTest, ANewCharacterWhomTheServerKeepsCanBeGivenUp)
{
    const auto create = [&]
    {
        Tell(PREGAME, UiKindChosen{false});
        Answer(GcTransferReply{.map = MapId{1}});
        Answer(GcGameConnectReply{.map = MapId{1}});
        FrDestroy(FrGetChild(m_opened, CREATION_WAIT));
        FrCreate(m_opened, {.id = CREATION, .proc = &OPENED});     // in place of its pages, which need models
        Tell(CREATION, CrCreated{});
    };
    create();
    ASSERT_TRUE(Has(TRAVEL_WAIT));
    Tell(TRAVEL_WAIT, UiWaitGivenUp{});
    for (const uint32_t reason : {GC_GAME_GIVEN_UP, GC_GAME_CLOSED})     // by the player, then by the server
    {
        Answer(GcGameClosed{reason});
        EXPECT_FALSE(Has(CREATION));
        EXPECT_TRUE(IsUsable(PREGAME));
        create();
    }
}

TEST_F(UiGameTest, WhoeverLosesTheLoginServerLogsInAnew)
{
    FrSendMessage(FrGetChild(m_opened, PREGAME), UiPregameLoggedInMsg{});
    ASSERT_EQ(UiGetState(), UiScreen::NEW_KIND) << "nobody can be chosen";
    Tell(PREGAME, UiPlayWanted{});
    Arrives(GcLoggedIn{false});
    EXPECT_EQ(UiGetState(), UiScreen::NEW_KIND) << "the way into the game tells by itself";
    Tell(TRAVEL_WAIT, UiWaitGivenUp{});

    GcAuthClose();
    Arrives(GcLoggedIn{false});
    EXPECT_EQ(UiGetState(), UiScreen::LOGIN);
    for (const char* when : {"at once", "after a while"})
    {
        EXPECT_EQ(GcGetAuthStatus(), GC_PENDING) << "it tells the news " << when;
        GcAuthClose();     // the server is away
        FrTimerAdvance(15);
    }
    EXPECT_TRUE(Has(GAME_ERROR));
    FrDestroy(FrGetChild(m_opened, GAME_ERROR));
    Arrives(GcLoggedIn{false});
    EXPECT_FALSE(Has(GAME_ERROR)) << "nobody is logged in there";
}

TEST_F(UiGameTest, WhoeverHasLostTheLoginServerInPlayCanChooseACharacterAllTheSame)
{
    for (const bool toCharacters : {false, true})
    {
        EnterGame();
        StrCopyW(GcGetAccount().name, u"tester@example.test", GC_ACCOUNT_NAME_SIZE);
        GamePost(LeaveWanted{toCharacters, true});
        Answer(GcGameClosed{toCharacters ? GC_GAME_GIVEN_UP : GC_GAME_CLOSED});
        EXPECT_EQ(UiGetState() == UiScreen::LOGIN, !toCharacters);
    }
    Arrives(GcLoggedIn{false});
    EXPECT_EQ(UiGetState(), UiScreen::LOGIN) << "nor can he log in anew";
    GcGetAccount() = {};
}

TEST_F(UiGameTest, WhoeverLosesTheLoginServerInPlayLogsInAnewWithinAMinute)
{
    EnterGame();
    const EvtApp worldIsThere{0, FourCc("wrld"), 0};
    FrBroadcast(FrAppMsg{&worldIsThere});
    m_user.Wait(4);     // until the loading screen has faded
    ASSERT_FALSE(Has(LOADING));
    StrCopyW(GcGetAccount().name, u"tester@example.test", GC_ACCOUNT_NAME_SIZE);
    m_user.Wait(60);
    EXPECT_TRUE(GcRequestIsUnderWay(uint32_t(GcKind::LOGIN)));
    GcGetAccount() = {};
}

// A log-in gives up whatever was asked before it.
TEST_F(UiGameTest, WhatACharacterHasDoneIsStoredOnceItsPlayerIsLoggedInAgain)
{
    constexpr FileId COMPOSITES{13290};
    CompositeInitialize(COMPOSITES);
    {
        GameServer server;
        const auto figure =
            CompositePlayerCreate(0, CompositeResolution::HALF, CharDataMakeField(APPEARANCE_PROFESSION, 1), {});
        CompositePlayerSetCurrent(figure.composite.get());
        EnterGame();
        server.Enter(InstanceKind::TOWN, MapId{1});
        StrCopyW(GcGetAccount().name, u"tester@example.test", GC_ACCOUNT_NAME_SIZE);
        GamePost(LeaveWanted{true, true});
        Say(GcGameClosed{GC_GAME_GIVEN_UP});
        EXPECT_TRUE(GcRequestIsUnderWay(uint32_t(GcKind::LOGIN)));
        EXPECT_TRUE(GcRequestIsUnderWay(uint32_t(GcKind::STORE_CHARACTER_DATA)));
        GcGetAccount() = {};
    }
    CompositeShutdown();
}

// A server may change the map while the loading screen still fades.
TEST_F(UiGameTest, EachNewWorldTakesKeysOnceTheLoadingScreenFades)
{
    EnterGame();
    const EvtApp worldIsThere{0, FourCc("wrld"), 0};
    FrBroadcast(FrAppMsg{&worldIsThere});
    EXPECT_TRUE(IsUsable(VIEW));
    GamePost(WorldReported{});
    EXPECT_TRUE(Has(LOADING));
    EXPECT_TRUE(IsUsable(VIEW));
}

// There would be neither a picture nor a way out, if it says no more.
TEST_F(UiGameTest, AMapThatAServerChangesInPlayShowsTheLoadingScreen)
{
    EnterGame();
    const EvtApp worldIsThere{0, FourCc("wrld"), 0};
    FrBroadcast(FrAppMsg{&worldIsThere});
    ASSERT_EQ(UiGetState(), UiScreen::GAME);
    const FrameId former = FrGetChild(m_opened, LOADING);     // which fades
    const MsCliMapJoin join = {.map = MapId{1}, .mapFile = FileId{410004}};
    ASSERT_TRUE(GamePost(MapWanted{&join, false}).isLoaded);
    EXPECT_FALSE(Has(VIEW));
    EXPECT_TRUE(Has(LOADING));
    EXPECT_FALSE(FrIsValid(former));
    GamePost(WorldReported{});
    EXPECT_TRUE(Has(VIEW));
}

// As a realm that has started anew does with whoever was in a match. The client goes on asking for that one.
TEST_F(UiGameTest, TheLoadingScreenNamesTheMapToWhichTheServerLeads)
{
    const auto read = [&]
    {
        Settle();
        return Read(FrGetChild(m_opened, LOADING));
    };
    const MsCliMapJoin valley = {.map = MapId{1}, .mapFile = FileId{410004}};
    const GameConnecting back = {.map = MapId{12}};
    GamePost(back);
    EXPECT_NE(read().find("The Sparring Yard"), std::string::npos);
    GamePost(MapWanted{&valley, false});
    EXPECT_NE(read().find("Hearthwick"), std::string::npos);
    GamePost(back);
    EXPECT_NE(read().find("Hearthwick"), std::string::npos);
}

// A server may report it without end.
TEST_F(UiGameTest, AWorldThatIsReportedAgainKeepsItsView)
{
    EnterGame();
    const FrameId view = FrGetChild(m_opened, VIEW);
    GamePost(WorldReported{});
    EXPECT_EQ(FrGetChild(m_opened, VIEW), view);
}

// Else the loading screen would fade before there is another world, and stay for ever.
TEST_F(UiGameTest, AServerThatThePlayerLeavesShowsNoWorldAnyMore)
{
    EnterGame();
    Answer(GcTransferReply{.map = MapId{1}});
    ASSERT_FALSE(Has(VIEW));
    GamePost(WorldReported{});
    EXPECT_FALSE(Has(VIEW));
    EXPECT_EQ(UiGetState(), UiScreen::LOADING);
}

TEST_F(UiGameTest, NothingBehindTheLoadingScreenTakesTheMouseOrKeys)
{
    FrKeyMapSet(FrKeyMap(ConstKeyGetDefaultMap(), KEY_CODES));
    EnterGame();
    const FrameId window = FrCreate(FrGetChild(m_opened, VIEW), {.proc = &OPENED});
    const auto use = [&]
    {
        FrBroadcast(FrRenderMsg{0.1f});     // the loading screen stays in front
        Settle();
        m_user.Click(window);
        m_user.Key(KEY_ENTER);
        m_user.Key(FrKeyMapFind(ACTION_LOG_OUT));
    };
    use();
    EXPECT_EQ(Opened::s_pressed + Opened::s_keys, 0u);
    EXPECT_EQ(FrGetHoverFrame(), FrGetChild(m_opened, LOADING)) << "a click would bring the window to the front";

    const EvtApp worldIsThere{0, FourCc("wrld"), 0};
    FrBroadcast(FrAppMsg{&worldIsThere});
    use();
    EXPECT_EQ(Opened::s_pressed, 1u);
    EXPECT_EQ(Opened::s_keys, 2u);
}

// There are no pictures then, and nobody sees what is still missing.
TEST_F(UiGameTest, TheLoadingScreenEndsWhileTheWindowIsMinimised)
{
    EnterGame();
    EXPECT_FALSE(IsUsable(VIEW));
    for (int i = 0; i < 20; ++i)
        FrBroadcast(FrTickMsg{0.1f, 0.1f});
    Deliver();
    EXPECT_TRUE(IsUsable(VIEW));
}

// Nothing moves there but a bar.
TEST_F(UiGameTest, ALoadingScreenKeepsItsPaceWhenASecondTryFails)
{
    Tell(PREGAME, UiPlayWanted{});
    Answer(GcTransferReply{.map = MapId{1}});
    Answer(GcGameConnectReply{.result = REFUSED});
    Tell(TRAVEL_ERROR, UiErrorRetried{});
    ASSERT_TRUE(Has(TRAVEL_WAIT));
    Answer(GcTransferReply{.result = REFUSED});
    ASSERT_FALSE(Has(TRAVEL_WAIT));
    ASSERT_TRUE(Has(LOADING));

    FrCreate(m_window, {.proc = &PICTURES});
    const EvtPair window{SIDE, SIDE};
    FrHandleEvent({.type = EvtType::WINDOW_SIZE, .size = sizeof window, .live = true}, &window);
    for (int i = 0; i < 100; ++i)
        for (const EvtType type : {EvtType::TICK, EvtType::FRAME})
        {
            const EvtNumber ms{10};
            FrHandleEvent({.type = type, .size = sizeof ms, .live = true}, &ms);
        }
    EXPECT_LE(Pictures::s_count, 30u);
}

// Whatever servers, windows and the player do, in any order: there is a screen that takes input, a dialog, or a transfer
// under way.
TEST_F(UiGameTest, NeverLeadsNowhere)
{
    constexpr int STEPS = 5000;
    std::mt19937 random(1);
    const auto any = [&](uint32_t end) { return static_cast<uint32_t>(random() % end); };

    const std::pair<const char*, std::function<void()>> DEEDS[] = {
        {"logs in",
         [&]
         {
             const GcLoginReply reply = {.region = any(3) - 1};
             Tell(PREGAME, UiLoggedIn{&reply});
         }},
        {"plays", [&] { Tell(PREGAME, UiPlayWanted{}); }},
        {"loses the log-in", [&] { Arrives(GcLoggedIn{false}); }},
        {"creates", [&] { Tell(PREGAME, UiKindChosen{any(2) == 0}); }},
        {"creates an account", [&] { Tell(PREGAME, UiAccountCreateWanted{0}); }},
        {"closes that", [&] { Tell(ACCOUNT_CREATION, ActCreateClosed{}); }},
        {"edits it", [&] { Tell(PREGAME, UiAccountEditWanted{any(2) == 0}); }},
        {"closes its pages", [&] { Tell(ACCOUNT_PAGES, ActEditClosed{}); }},
        {"creation opens",
         [&]
         {
             if (MsCliIsGameConnected())
                 GamePost(CreationOpened{});
         }},
        {"cancels creation", [&] { Tell(CREATION, CrCancelled{}); }},
        {"plays the new one", [&] { Tell(CREATION, CrCreated{}); }},
        {"doesn't play it", [&] { Tell(CREATION, CrEnded{}); }},
        {"gives creation up", [&] { Tell(CREATION_WAIT, UiWaitGivenUp{}); }},
        {"gives travel up", [&] { Tell(TRAVEL_WAIT, UiWaitGivenUp{}); }},
        {"gets stuck", [&] { Tell(LOADING, LdStuck{any(2) == 0}); }},
        {"waits no longer", [&] { Tell(LOADING, LdLeaveWanted{}); }},
        {"returns", [&] { Tell(WAY_BACK, UiReconnectWanted{}); }},
        {"doesn't return", [&] { Tell(WAY_BACK, UiReconnectDeclined{}); }},
        {"returns at log-in", [&] { Tell(WAY_BACK_AT_LOGIN, UiReconnectWanted{}); }},
        {"doesn't at log-in", [&] { Tell(WAY_BACK_AT_LOGIN, UiReconnectDeclined{}); }},
        {"reads an error", [&] { Tell(TRAVEL_ERROR, UiErrorClosed{}); }},
        {"tries again", [&] { Tell(TRAVEL_ERROR, UiErrorRetried{}); }},
        {"travels",
         [&] {
             GamePost(TravelWanted{MapId{any(900)}, any(9), any(9), any(9)});
         }},
        {"travels back", [&] { GamePost(ReturnWanted{}); }},
        {"leaves",
         [&] {
             GamePost(LeaveWanted{any(2) == 0, any(2) == 0});
         }},
        {"transfer",
         [&]
         {
             if (s_mission->transfer & MS_REQUESTING)
                 Answer(GcTransferReply{.result = any(3) ? 0 : 2 + any(200), .map = MapId{any(900)}});
         }},
        {"connect",
         [&]
         {
             if (s_mission->transfer & MS_CONNECTING && !MsCliIsGameConnected())
                 Answer(GcGameConnectReply{.result = any(3) ? 0 : any(200)});
         }},
        {"closed",
         [&]
         {
             if (MsCliIsGameConnected())
                 Answer(GcGameClosed{any(8)});
         }},
        {"map",
         [&]
         {
             constexpr MapId WITHOUT_FILE{361};
             const MsCliMapJoin noMap = {.map = WITHOUT_FILE, .mapFile = FileId{any(2) * 9}};
             if (MsCliIsGameConnected())
                 GamePost(MapWanted{&noMap, false});
         }},
        {"enters",
         [&]
         {
             if (!MsCliIsGameConnected())
                 return;
             if (any(2))
                 MapLoad(u"(null)");
             GamePost(WorldReported{});
         }},
        {"scene", [&] { GamePost(CinematicStarted{}); }},
        {"text", [&] { GamePost(PartyText{CodedText(TEXT_OK)}); }},
        {"question",
         [&] {
             GamePost(PartyNotice{0, CodedText(TEXT_OK)});
         }},
    };

    std::string last;
    for (int step = 0; step < STEPS && !HasFailure(); ++step)
    {
        const auto& [name, deed] = DEEDS[any(std::size(DEEDS))];
        deed();
        Forget();
        last += std::string(name) + "; ";
        const bool isSomewhere = IsUsable(PREGAME) || IsUsable(VIEW) || IsUsable(CREATION) || Has(CREATION_WAIT) ||
                                 std::ranges::any_of(QUESTIONS, [&](uint32_t child) { return Has(child); }) ||
                                 (Has(LOADING) && (MsCliIsTransferPending() || MsCliIsGameConnected()));
        EXPECT_TRUE(isSomewhere) << last.substr(last.size() > 400 ? last.size() - 400 : 0);
        if (step % 50 == 0)
            Show();
    }
}
