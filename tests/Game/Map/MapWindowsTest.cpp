// Compass, map and world map, over an empty map.
#include "AgentView/AvApi.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Map/Map.h"
#include "Events/CinematicEvents.h"
#include "Events/ControlEvents.h"
#include "Events/WindowEvents.h"
#include "GameControls/GameFixture.h"
#include "Text/Const/ConstMission.h"
#include "Ui/Game/Map/MpCompass.h"
#include "Ui/Game/Map/MpScale.h"
#include "Ui/Game/Map/MpView.h"
#include "Ui/Game/Map/MpWorld.h"
#include "Ui/Game/Shared/Agent/GmHeroCommander.h"
#include "Ui/Game/Shared/Window/GmContext.h"

#include <cmath>

TEST(MpScaleTest, WorldAndScreenAgreeAtEachZoom)
{
    const MpScale all = MpScaleFit({-1000, 0, 3000, 1000}, {0, 0, 200, 100});
    EXPECT_EQ(all.world, (Rect{-1000, -500, 3000, 1500})) << "as large as it fits, in the middle";
    const Vec2 mouse = {50, 70}, at = all.ToWorld(mouse);
    const MpScale near = MpScaleEnlarge(all, mouse, 4);
    EXPECT_NEAR(near.world.x1 - near.world.x0, 1000, 0.01f);
    EXPECT_NEAR(near.ToScreen(at).x, mouse.x, 0.01f);
    EXPECT_NEAR(near.ToScreen(at).y, mouse.y, 0.01f);

    EXPECT_EQ(MpScaleToEdge(all, {120, 60}, 10), (Vec2{120, 60}));
    EXPECT_EQ(MpScaleToEdge(all, {500, 50}, 10), (Vec2{190, 50}));
}

namespace
{
constexpr AgentId HERO_AGENT{21};
constexpr HeroId HERO{4};

class MapWindowsTest : public GameWindowTest
{
protected:
    MapWindowsTest()
    {
        GmContextCreate();
        EXPECT_TRUE(MapLoad(u"(null)"));
        AvStartup();
        m_server.Enter(InstanceKind::FIELD);
    }
    ~MapWindowsTest() override
    {
        FrDestroyChildren(FR_ROOT);
        AvShutdown();
        MapUnload();
        GmContextDestroy();
    }

    static void NextFrame()
    {
        FrBroadcast(FrUpdateMsg{});
        FrBroadcast(FrTickMsg{});
    }
    void AddHero()
    {
        m_server.Say(In::HeroDataAdd{.data = {.hero = HERO, .level = 10}});
        m_server.Say(In::HeroActivate{.hero = HERO, .agent = HERO_AGENT, .mode = 1});
        GmContextGet().commanders[0] = {HERO, 0};
    }
};
}

// Long lines go in pieces, each of which begins where the one before has ended; a click is a single point.
TEST_F(MapWindowsTest, TheMouseDrawsForTheParty)
{
    const FrameId view = Open(MpViewProc, 0, {}, {200, 200});
    FrBroadcast(FrTickMsg{});
    m_user.Click(view);
    Out::CompassDraw sent = m_server.Sent<Out::CompassDraw>();
    ASSERT_EQ(sent.cells.count, 1u);
    EXPECT_EQ(sent.cells.items[0].x, 0);
    m_server.ForgetSent();

    constexpr int POINTS = 17;
    m_user.Move(view, {20, 100});
    m_user.Press();
    for (int i = 1; i < POINTS; ++i)
        m_user.Move(view, {20 + 5.0f * static_cast<float>(i), 100});
    ASSERT_EQ(m_server.CountSent<Out::CompassDraw>(), 1u);
    const Out::CompassDraw first = m_server.Sent<Out::CompassDraw>();
    m_user.Release();
    EXPECT_EQ(m_server.CountSent<Out::CompassDraw>(), 2u);
    sent = m_server.Sent<Out::CompassDraw>();
    EXPECT_EQ(first.cells.count, 16u);
    EXPECT_EQ(sent.cells.count, 2u);
    EXPECT_EQ(sent.stroke, first.stroke);
    EXPECT_EQ(sent.cells.items[0].x, first.cells.items[15].x);
}

// Others see a signal where a point comes twice.
TEST_F(MapWindowsTest, ALineOnAnEnlargedMapHasEachPointOnce)
{
    const FrameId view = Open(MpViewProc, MP_VIEW_WHOLE, {}, {500, 500});
    FrBroadcast(FrTickMsg{});
    for (int i = 0; i < 11; ++i)
        FrSendMessage(view, FrWheelMsg{{}, 1});
    m_user.Move(view, {20, 100});
    m_user.Press();
    for (int i = 1; i <= 10; ++i)
        m_user.Move(view, {20 + 5.0f * static_cast<float>(i), 100});
    m_user.Release();
    const Out::CompassDraw sent = m_server.Sent<Out::CompassDraw>();
    ASSERT_GT(sent.cells.count, 1u);
    for (uint32_t i = 1; i < sent.cells.count; ++i)
        EXPECT_NE(sent.cells.items[i].x, sent.cells.items[i - 1].x) << i;
}

TEST_F(MapWindowsTest, AFlagLandsWhereItIsDropped)
{
    GmContextGet().commanders[0] = {HeroId{9}, 0};     // of the character before, until the party is known
    Open(MpCompassProc, 0, {}, {200, 228});
    for (const char16_t* flag : {u"FlagAll", u"Flag1"})
        EXPECT_FALSE(FrIsShown(At(flag))) << "there is no hero yet";
    m_user.Move(m_opened, {100, 12});
    EXPECT_FALSE(FrIsAncestor(m_opened, FrGetHoverFrame())) << "the world is seen there";
    AddHero();
    NextFrame();
    Settle();
    EXPECT_TRUE(FrIsShown(At(u"Flag1")));
    EXPECT_FALSE(FrIsShown(At(u"Flag2")));

    FrSendMessage(m_opened, MpCompassFlagMsg{1});
    m_user.Move(At(u"View"), {144, 96});
    m_user.Click();
    const auto sent = m_server.Sent<Out::HeroFlagPlace>();
    EXPECT_EQ(sent.agent, HERO_AGENT);
    EXPECT_NEAR(sent.place.point.x, 1300, 1);
    EXPECT_NEAR(sent.place.point.y, 0, 1);

    m_server.Say(In::HeroFlag{.agent = HERO_AGENT, .place = sent.place});
    m_server.ForgetSent();
    FrSendMessage(m_opened, MpCompassFlagsBackMsg{});
    EXPECT_TRUE(std::isinf(m_server.Sent<Out::HeroFlagPlace>().place.point.x));
    EXPECT_EQ(m_server.CountSent<Out::PartyFlagPlace>(), 0u) << "that one isn't placed";
}

// The same mouse that placed it: nobody has to assign a key first.
TEST_F(MapWindowsTest, AFlagIsTakenBackWhereItCameFrom)
{
    Open(MpCompassProc, 0, {}, {200, 228});
    AddHero();
    NextFrame();
    Settle();
    m_server.Say(In::HeroFlag{.agent = HERO_AGENT, .place = PathPos{100, 100}});
    m_user.Click(At(u"Flag1"));
    EXPECT_EQ(m_server.CountSent<Out::HeroFlagPlace>(), 0u);
    m_user.Click(At(u"Flag1"));
    ASSERT_EQ(m_server.CountSent<Out::HeroFlagPlace>(), 1u);
    EXPECT_TRUE(std::isinf(m_server.Sent<Out::HeroFlagPlace>().place.point.x));
}

// After the log-in the compass is there before heroes have their numbers.
TEST_F(MapWindowsTest, FlagsComeWithTheNumbersOfHeroes)
{
    constexpr PartyId PARTY{1};
    const PlayerId own = MsCliGetPlayerNumber();
    AddHero();
    GmContextGet().commanders = {};
    m_server.Say(In::PartyBegin{.party = PARTY});
    m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = own, .bits = 1});
    m_server.Say(In::HeroJoin{.party = PARTY, .player = own, .agent = HERO_AGENT, .hero = HERO});
    m_server.Say(In::PartyEnd{.party = PARTY});
    m_server.Say(In::PartyOwn{.party = PARTY, .isLeader = true});
    Open(MpCompassProc, 0, {}, {200, 228});
    EXPECT_FALSE(FrIsShown(At(u"Flag1")));
    GmHeroCommanderSync();
    NextFrame();
    EXPECT_TRUE(FrIsShown(At(u"Flag1")));
}

// A flag isn't shown while it moves during a scene, so the compass looks anew once it has ended.
TEST_F(MapWindowsTest, FlagsAreLookedForAfterAScene)
{
    AddHero();
    GmContextGet().commanders[0] = {};
    Open(MpCompassProc, 0, {}, {200, 228});
    EXPECT_FALSE(FrIsShown(At(u"Flag1")));
    GmContextGet().commanders[0] = {HERO, 0};
    NextFrame();
    EXPECT_FALSE(FrIsShown(At(u"Flag1"))) << "nothing has told";
    GamePost(CinematicEnded{});
    NextFrame();
    EXPECT_TRUE(FrIsShown(At(u"Flag1")));
}

namespace
{
struct Listener : CtlInstance
{
    void Hear(const AgentChosen& in) { s_chosen = in.agent; }
    static inline AgentId s_chosen{};
};
constexpr FrRow<Listener> LISTENER_ROWS[] = {FrHear<AgentChosen, &Listener::Hear>};
constinit const FrClass LISTENER = {.rows = LISTENER_ROWS};
}

TEST_F(MapWindowsTest, AClickChoosesWhoStandsThere)
{
    constexpr float WAY = 1300, PIXELS = 50;
    constexpr AgentId OWN{7}, MIRA{8};
    Join(PlayerId(1), OWN, u"Ana", 100);
    Join(PlayerId(2), MIRA, u"Ana", 100 + WAY);
    FrCreate(FR_ROOT, {.proc = &LISTENER});
    const FrameId view = Open(MpViewProc, 0, {}, {200, 200});
    FrBroadcast(FrTickMsg{});

    m_user.Click(view);
    EXPECT_EQ(Listener::s_chosen, AgentId{}) << "the player stands in the middle";
    m_user.Move(view, {100 + PIXELS, 100});
    m_user.Click();
    EXPECT_EQ(Listener::s_chosen, MIRA);
}

// Servers and other players send anything.
TEST_F(MapWindowsTest, DrawsWhateverItIsTold)
{
    Open(MpViewProc, MP_VIEW_WHOLE, {}, {300, 300});
    for (const float place : {0.0f, -1e30f, INFINITY})
        for (const uint32_t marker : {0u, 7u})
            m_server.Say(In::MarkerSet{.marker = marker, .place = PathPos{place, place}, .sign = 255, .text = u""});
    for (const uint32_t side : {32u, 8160u})
    {
        m_server.Say(In::ExploredMapStart{.columns = side, .rows = side / 2 + 1, .bytes = 0});
        m_server.Say(In::ExploredMapMark{.x = side - 1, .y = side / 2});
        FrBroadcast(FrTickMsg{});
    }
    In::CompassDrawing drawing{.player = PlayerId(65535), .stroke = 1};
    for (drawing.cells.count = 0; drawing.cells.count < 16; ++drawing.cells.count)
        drawing.cells.items[drawing.cells.count] = {static_cast<int16_t>(drawing.cells.count % 2 ? -32768 : 32767), 0};
    for (int i = 0; i < 300; ++i)
        m_server.Say(drawing);
    m_server.Say(In::CompassPing{});
    for (int i = 0; i < 3; ++i)
        FrBroadcast(FrTickMsg{.seconds = 2, .realSeconds = 2});
    Settle();
}

// Also from a place that is on no chart.
TEST_F(MapWindowsTest, AnEnlargedWorldMapShowsSomePlace)
{
    constexpr MapId ARENA{12};
    constexpr uint32_t CHART = 3;
    m_server.Enter(InstanceKind::FIELD, ARENA);
    In::MapProgress progress{};
    progress.reached.items[0] = 1u << 1 | 1u << 2;
    progress.reached.count = 1;
    m_server.Say(progress);
    GmContextGet().worldMapZoom = 3.5f;
    Open(MpWorldProc, 0, ConstMissionGet(ARENA).worldMap, {900, 700});
    const FrMetrics place = FrGetMetrics(FrGetChild(At(CHART), 0));
    EXPECT_TRUE(place.position.x > 0 && place.position.x < 900) << place.position.x;
    EXPECT_TRUE(place.position.y > 0 && place.position.y < 700) << place.position.y;
}

// And to where a campaign begins, which isn't a town in all of them.
TEST_F(MapWindowsTest, TheWorldMapLeadsToTownsThatAreReached)
{
    constexpr MapId FIRST{1}, OTHER{2}, WILDERNESS{15};
    constexpr uint32_t CHART = 3;
    m_server.Enter(InstanceKind::TOWN, OTHER);
    In::MapProgress progress{};
    progress.reached.items[0] = 1u << IdNumber(FIRST) | 1u << IdNumber(WILDERNESS);
    progress.reached.count = 1;
    m_server.Say(progress);
    Open(MpWorldProc, 0, ConstMissionGet(FIRST).worldMap, {900, 700});
    const FrameId chart = At(CHART);
    EXPECT_FALSE(FrIsValid(FrGetChild(chart, 2))) << "the other one isn't known";
    constexpr uint32_t WORLDS = 1;
    EXPECT_EQ(CtlDropListGetCount(At(WORLDS)), 1u) << "the one that several campaigns share";

    const auto countNames = [chart] { return FrFind(chart)->layers[FR_LAYER_TEXT].Count(); };
    const size_t names = countNames();
    EXPECT_GT(names, 0u);
    FrSendMessage(chart, FrTextMsg{IdNumber(OTHER), u"Elsewhere"});
    Show();
    EXPECT_EQ(countNames(), names) << "a name that was asked for another chart comes late";

    Click(FrGetChild(chart, 1));
    EXPECT_FALSE(FrIsValid(FrGetChild(m_opened, 0)));
    Click(FrGetChild(chart, 0));
    EXPECT_NE(Read(At(0u)).find("Hearthwick"), std::string::npos);
    EXPECT_EQ(Read(At(0u)).find("leave the party"), std::string::npos);

    constexpr PartyId PARTY{5};
    m_server.Say(In::PartyBegin{.party = PARTY});
    for (const uint32_t player : {1, 2})
        m_server.Say(In::PartyPlayerAdd{.party = PARTY, .player = PlayerId{player}, .bits = 1});
    m_server.Say(In::PartyEnd{.party = PARTY});
    m_server.Say(In::PartyOwn{.party = PARTY});
    FrDestroy(At(0u));
    Click(FrGetChild(chart, 0));
    EXPECT_NE(Read(At(0u)).find("leave the party"), std::string::npos) << "others lead it";
}
