#include "AgentRun.h"

#include "Base/rtl/Random.h"
#include "Events/AgentEvents.h"
#include "Support/Allocations.h"

#include <bit>
#include <cstring>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;

class AgentTest : public AgentRun
{
};
}

TEST(AgMotion, GoesAndTurnsAcrossTheWrapOfTheClock)
{
    for (const TimeMs base : {1000u, 0xFFFFF000u})
    {
        AgMotion motion{.baseTime = base, .position = {0, 0}};
        motion.StartLeg({300, 400}, 100 * 0.5f);
        EXPECT_FLOAT_EQ(motion.velocity.x, 30);
        EXPECT_FLOAT_EQ(motion.velocity.y, 40);
        EXPECT_EQ(motion.arrival - base, 10000u);
        EXPECT_NEAR(motion.PositionAt(base + 5000).x, 150, 0.01);
        EXPECT_NEAR(motion.PositionAt(base + 5000).y, 200, 0.01);
        EXPECT_EQ(motion.PositionAt(base + 10000), (PathPos{300, 400}));
        motion.StartLeg({0.5f, 0.5f}, 50);
        EXPECT_EQ(motion.arrival - base, 1u);

        motion.angle = 3;
        motion.StartTurn(-3, 1);
        EXPECT_EQ(motion.turnEnd - base, 283u);
        EXPECT_GT(motion.AngleAt(base + 100), 3);
        EXPECT_LT(motion.AngleAt(base + 200), -3);

        // The other key after half a second: it turns back from where it has got to.
        motion.angle = 0;
        motion.StartTurn(AG_INFINITE, 2);
        motion.Rebase(base + 500);
        motion.StartTurn(-AG_INFINITE, 2);
        EXPECT_NEAR(motion.AngleAt(base + 501), 1, 0.01);
        EXPECT_GT(motion.turnEnd - base, 0x10000000u);
    }
}

TEST(AgMotion, FacesByTheMode)
{
    const float half = std::sqrt(0.5f), one = 1 / std::sqrt(5.0f), two = 2 * one;
    const Vec2 expected[] = {{1, 0},         {1, 0},        {two, -one}, {two, one}, {-1, 0},
                             {-half, -half}, {-half, half}, {0, -1},     {0, 1}};
    for (uint32_t mode = 0; mode < std::size(expected); ++mode)
    {
        AgMotion motion;
        motion.SetFacing({1, 0}, mode);
        EXPECT_NEAR(motion.facing.x, expected[mode].x, 1e-6) << "mode " << mode;
        EXPECT_NEAR(motion.facing.y, expected[mode].y, 1e-6) << "mode " << mode;
    }
}

TEST_F(AgentTest, LivesAsTheServerSays)
{
    Receive(In::ClockBase{.time = 1000});
    Receive(Standing(AGENT, {1000, 1000}));
    EXPECT_EQ(Heard(), "0:7:0:0 ");
    EXPECT_EQ(AgGetAgentInfo(AGENT).type, AgentType::CHARACTER);
    EXPECT_TRUE(AgIsAgentActive(AGENT));
    Receive(In::AgentReport{.agent = AGENT, .flags = 3});
    Receive(In::AgentTag{.agent = AGENT, .tag = 5});
    EXPECT_EQ(Heard(), "2:7:7:3 3:7:0:5 ");

    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1200, 1000}});
    Pass(1000);
    EXPECT_EQ(AgGetAgentVelocity(AGENT), (Vec2{100, 0}));
    EXPECT_NEAR(AgGetAgentPoint(AGENT).x, 1100, 1);
    Pass(1100);
    EXPECT_EQ(AgGetAgentPoint(AGENT), (Vec2{1200, 1000}));
    EXPECT_EQ(AgGetAgentVelocity(AGENT), Vec2());
    EXPECT_EQ(Heard(), "5:7:0:0 ");

    // A second spawn ends the first agent, with its notice; removing twice tells once.
    Receive(Standing(AGENT, {3000, 1000}));
    EXPECT_EQ(Heard(), "1:7:0:0 0:7:0:0 ");
    Receive(In::AgentReport{});
    EXPECT_EQ(AgGetAgentInfo(AGENT).type, AgentType::CHARACTER) << "its module doesn't know yet";
    EXPECT_FALSE(AgIsAgentActive(AGENT));
    AgRemoveAllAgents(true);
    EXPECT_EQ(Heard(), "1:7:0:0 ");
    EXPECT_EQ(AgGetAgentInfo(AGENT).type, AgentType::NONE);
}

TEST_F(AgentTest, KeepsItsWayWhenTheClockIsSetAnew)
{
    Receive(Standing(AGENT, {1000, 1000}));
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{2000, 1000}});
    Pass(1000);
    Receive(In::ClockBase{.time = 0xFFFFF000});
    EXPECT_EQ(AgGetServerTime(), 0xFFFFF000);
    Pass(2000);
    EXPECT_NEAR(AgGetAgentPoint(AGENT).x, 1300, 1);
    Pass(8000);
    EXPECT_EQ(AgGetAgentPoint(AGENT), (Vec2{2000, 1000}));
    EXPECT_FALSE(Server(AGENT).IsMoving());
}

TEST_F(AgentTest, ClocksAreLedBack)
{
    AgContext& context = *AgGetContext();
    const struct
    {
        TimeMs server, shown, step, newShown;
        int32_t drift;
    } cases[] = {
        {5000, 5200, 100, 5200, -100},
        {5000, 3000, 100, 5100, 0},
        {5000, 20000, 0, 20000u + 0x7FFFFFFF, 0},
    };
    for (const auto& c : cases)
    {
        context.server.timers.SetClock(c.server);
        context.shown.timers.SetClock(c.shown);
        Receive(In::ClockStep{.milliseconds = c.step});
        EXPECT_EQ(context.shown.timers.Now(), c.newShown);
        EXPECT_EQ(context.drift, c.drift);
    }
    Receive(In::ClockStep{.milliseconds = 10});
    EXPECT_EQ(context.shown.timers.Now(), context.server.timers.Now()) << "far ahead, it is level with the second step";
}

TEST_F(AgentTest, WhoIsShownFarAheadGoesOnWhereTheServerHasThem)
{
    Receive(Standing(AGENT, {1000, 1000}));
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{9000, 1000}});
    Pass(1000);
    AgTimerSet& shown = AgGetContext()->shown.timers;
    shown.Advance(shown.Now() + 15000);
    for (int i = 0; i < 2; ++i)
        Receive(In::ClockStep{.milliseconds = 10});
    EXPECT_NEAR(Shown(AGENT).Position().x, Server(AGENT).Position().x, 0.1);
    EXPECT_TRUE(Shown(AGENT).IsMoving());
}

TEST_F(AgentTest, TheServersTimePassesHardlyFasterThanTimeDoes)
{
    constexpr TimeMs HOUR = 60 * 60 * 1000;
    const TimeMs begin = AgGetServerTime();
    const auto stepThrice = [&]
    {
        for (int i = 0; i < 3; ++i)
            Receive(In::ClockStep{.milliseconds = HOUR});
        return AgGetServerTime() - begin;
    };
    EXPECT_EQ(stepThrice(), HOUR) << "a server that was held up catches up";
    TimeAdvance(HOUR / 2);
    EXPECT_EQ(stepThrice(), 2 * HOUR);
}

TEST_F(AgentTest, TheShownClockSlowsDownInSilence)
{
    static std::string s_sent;
    s_sent.clear();
    const GameSendProc former =
        GameSetSendProc([](uint32_t, const uint32_t* record) { s_sent += std::to_string(*record) + " "; });
    GameSetPostProc([](const FrType&, void* event)
                    { s_sent += static_cast<const ServerSilence*>(event)->isSilent ? "told " : "over "; });
    AgTrackSetConnection(reinterpret_cast<MsgConn*>(this));
    AgContext& context = *AgGetContext();
    const struct
    {
        TimeMs silence, step, expected;
    } cases[] = {{0, 100, 100}, {2150, 100, 50}, {3200, 50, 0}, {9000, 100, 0}, {0, 100, 100}, {100, 2000, 2000}};
    for (const auto& c : cases)
    {
        context.silence = c.silence;
        EXPECT_EQ(AgTrackRegulateStep(context, c.step), c.expected) << "after " << c.silence;
    }
    EXPECT_EQ(s_sent, "11 told 12 over ") << "the player hears of a long one";

    context.drift = 300;
    TimeMs steps[8];
    for (TimeMs& step : steps)
    {
        context.silence = 0;
        step = AgTrackRegulateStep(context, 100);
    }
    EXPECT_EQ(steps[0], 103u);
    EXPECT_EQ(steps[7], 104u);
    AgTrackSetConnection(nullptr);
    GameSetPostProc(nullptr);
    GameSetSendProc(former);
}

TEST_F(AgentTest, ThePlayerHearsOfAServerThatOnlyTalks)
{
    static std::string s_told;
    s_told.clear();
    const GameSendProc former = GameSetSendProc([](uint32_t, const uint32_t*) {});
    GameSetPostProc([](const FrType&, void* event)
                    { s_told += static_cast<const ServerSilence*>(event)->isSilent ? "told " : "over "; });
    AgTrackSetConnection(reinterpret_cast<MsgConn*>(this));
    const auto tellAfter = [](uint32_t seconds)
    {
        for (uint32_t step = 0; step <= 10 * seconds; ++step)
        {
            AgGetContext()->silence = 0;     // its clock arrives
            AgTrackRegulateStep(*AgGetContext(), 100);
        }
        return std::exchange(s_told, "");
    };
    Receive(In::Latency{.milliseconds = 30});
    EXPECT_EQ(tellAfter(20), "") << "it has asked for nothing";
    Receive(In::FrameRateAsked{});
    EXPECT_EQ(tellAfter(8), "") << "a slow line";
    EXPECT_EQ(tellAfter(8), "told ");
    Receive(In::Latency{.milliseconds = 5000});
    EXPECT_EQ(tellAfter(20), "over ");
    AgTrackSetConnection(nullptr);
    GameSetPostProc(nullptr);
    GameSetSendProc(former);
}

TEST_F(AgentTest, SpawnsOnTheirWay)
{
    Receive(In::ClockBase{.time = 6000});
    AgGetContext()->shown.timers.SetClock(6100);
    In::AgentSpawn in = Standing(AGENT, {1000, 1000});
    in.velocity = {100, 0};
    in.arrival = 7000;
    in.baseTime = 5000;
    in.goal = in.leg = PathPos{1200, 1000};
    Receive(in);
    EXPECT_EQ(Server(AGENT).motion.arrival, 7000u);
    EXPECT_EQ(Shown(AGENT).motion.arrival, 7100u);
    EXPECT_NEAR(AgGetAgentPoint(AGENT).x, 1100, 0.1) << "it walks as the server has it";

    // One that has arrived while the message was on its way stands there; one that turns keeps its facing.
    in.agent = OTHER;
    in.arrival = 5500;
    in.facing = {0, 1};
    in.turnEnd = 6200;
    Receive(in);
    EXPECT_FALSE(Shown(OTHER).IsMoving());
    EXPECT_EQ(AgGetAgentPoint(OTHER), (Vec2{1200, 1000}));
    Pass(500);
    EXPECT_NEAR(AgGetAgentDirection(OTHER).y, 1, 1e-6);
}

TEST_F(AgentTest, StopsAtTheEndOfTheMap)
{
    In::AgentSpawn in = Standing(AGENT, {1000, 1000});
    in.arrival = AgGetServerTime() + 1'000'000'000;
    in.velocity = {1000, 0};
    in.goal = in.leg = PathPos{1500, 1000};
    Receive(in);
    Pass(30000);
    EXPECT_GE(Server(AGENT).Position().x, 20000);
    EXPECT_FALSE(Server(AGENT).IsMoving());
}

struct AgentWithoutMap : AgentRun
{
    AgentWithoutMap() : AgentRun(false) {}
};

// A server may say of agents before a map is loaded.
TEST_F(AgentWithoutMap, IsNeverOutOfReach)
{
    In::AgentSpawn in = Standing(AGENT, {1000, 1000});
    in.arrival = AgGetServerTime() + 1'000'000'000;
    in.velocity = {3e38f, 0};
    in.goal = in.leg = PathPos{1500, 1000};
    Receive(in);
    Pass(10000);
    EXPECT_GT(AgGetAgentPoint(AGENT).x, 1500);
    EXPECT_TRUE(std::isfinite(AgGetAgentPoint(AGENT).x));
}

// Nothing of these changes anything, and the client goes on.
TEST_F(AgentTest, RefusesWhatMakesNoSense)
{
    Receive(Standing(AGENT, {1000, 1000}));
    Heard();
    const Vec2 facing = AgGetAgentDirection(AGENT);
    constexpr float NONE = std::numeric_limits<float>::quiet_NaN();
    const AgentId unknown[] = {AgentId(8), AgentId(70000), AgentId(0xFFFFFFFF)};
    for (const AgentId agent : unknown)
    {
        Receive(In::AgentRemove{.agent = agent});
        Receive(In::AgentMove{.agent = agent, .goal = PathPos{5, 5}});
        Receive(In::AgentReport{.agent = agent, .flags = 1});
        Receive(In::AgentChecksum{.agent = agent});
        Receive(In::AgentPlace{.agent = agent, .place = PathPos{5, 5}});
    }
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{NONE, 5}});
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1e30f, 5}});
    Receive(In::AgentPlace{.agent = AGENT, .place = AG_NOWHERE});
    Receive(In::AgentSpeed{.agent = AGENT, .speed = -1});
    Receive(In::AgentPace{.agent = AGENT, .speedFactor = 0, .facingMode = 1});
    Receive(In::AgentPace{.agent = AGENT, .speedFactor = 1, .facingMode = 16});
    Receive(In::AgentFacing{.agent = AGENT, .facing = {NONE, 1}, .facingMode = 1});
    Receive(In::AgentFacing{.agent = AGENT, .facing = {4.58e-23f, 0}, .facingMode = 1});     // 1.2 long by its square
    Receive(In::AgentTurn{.agent = AGENT, .angle = NONE, .rate = 1});
    const TimeMs now = AgGetServerTime();
    Receive(In::ClockStep{.milliseconds = 0x80000000});
    Receive(In::ClockStep{.milliseconds = 0x7FFFFFFF});
    EXPECT_EQ(AgGetServerTime(), now);
    auto spawn = [&](auto change)
    {
        In::AgentSpawn in = Standing(OTHER, {1000, 1000});
        change(in);
        Receive(in);
        EXPECT_EQ(AgGetAgentInfo(in.agent).type, AgentType::NONE);
    };
    spawn([](auto& in) { in.agent = AgentId{}; });
    spawn([](auto& in) { in.agent = AgentId(65536); });
    spawn([](auto& in) { in.type = 2; });
    spawn([](auto& in) { in.type = 255; });
    spawn([](auto& in) { in.place = AG_NOWHERE; });
    spawn([](auto& in) { in.radius = NONE; });
    spawn([](auto& in) { in.arrival = 5; });
    Pass(100);
    EXPECT_EQ(Heard(), "");
    EXPECT_EQ(AgGetAgentPoint(AGENT), (Vec2{1000, 1000}));
    EXPECT_EQ(AgGetAgentVelocity(AGENT), Vec2());
    EXPECT_EQ(AgGetAgentDirection(AGENT), facing);
    EXPECT_EQ(Shown(AGENT).baseSpeed, 100);
}

// Each meets all that stand near it: a crowd without end would stop the client.
TEST_F(AgentTest, APlaceHasRoomForSomeThousands)
{
    const AgSet& agents = AgGetContext()->server;
    const auto spawn = [this](uint32_t id) {
        Receive(Standing(AgentId{id}, {100.0f * float(id % 150), 100.0f * float(id / 150)}));
    };
    for (uint32_t id = 1; id <= 5000; ++id)
        spawn(id);
    EXPECT_TRUE(agents.FindActive(AgentId{3000}));
    EXPECT_FALSE(agents.FindActive(AgentId{5000}));
    Receive(In::AgentRemove{.agent = AgentId{1}});
    spawn(5000);
    EXPECT_TRUE(agents.FindActive(AgentId{5000}));
}

TEST_F(AgentTest, WaitsForSomeSpeed)
{
    Receive(Standing(AGENT, {1000, 1000}));
    Receive(In::AgentSpeed{.agent = AGENT, .speed = 0});
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1100, 1000}});
    Pass(5000);
    EXPECT_EQ(AgGetAgentPoint(AGENT).x, 1000);
    Receive(In::AgentSpeed{.agent = AGENT, .speed = 100});
    Pass(500);
    Pass(1000);
    EXPECT_EQ(AgGetAgentPoint(AGENT).x, 1100);
}

TEST_F(AgentTest, TurnsAsThePlayerSays)
{
    Receive(Standing(AGENT, {1000, 1000}));
    Heard();
    AgPredictTurn(AGENT, 5, AG_INFINITE, 100);
    EXPECT_FLOAT_EQ(Shown(AGENT).motion.turnRate, 20 * PI);
    AgPredictTurn(AGENT, 5, PI / 2, 0.001f);
    EXPECT_FLOAT_EQ(Shown(AGENT).motion.turnRate, PI / 100);
    AgPredictTurn(AGENT, 6, PI / 2, PI);
    Pass(250);
    EXPECT_NEAR(AgGetAgentDirection(AGENT).x, std::sqrt(0.5f), 0.01);
    AgPredictStopTurn(AGENT, 7);
    AgPredictTurn(AGENT, 8, PI / 2, PI);
    Pass(300);
    Pass(1);
    EXPECT_NEAR(AgGetAgentDirection(AGENT).y, 1, 1e-6);
    EXPECT_EQ(Heard(), "6:7:0:7 7:7:0:8 ");
}

// Whoever turns and then walks, or is told another direction, looks there: the turn so far doesn't count again.
TEST_F(AgentTest, FacesAnotherWayWhileItTurns)
{
    Receive(Standing(AGENT, {1000, 1000}));
    AgPredictTurn(AGENT, 0, AG_INFINITE, PI);
    Pass(500);
    AgPredictFace(AGENT, {0, 1}, 1);
    EXPECT_NEAR(AgGetAgentDirection(AGENT).y, 1, 1e-6);
    AgPredictMove(AGENT, {1000, 1500}, 1, 0, 1);
    EXPECT_NEAR(AgGetAgentDirection(AGENT).y, 1, 1e-6);

    Receive(Standing(OTHER, {2000, 1000}));
    Receive(In::AgentTurn{.agent = OTHER, .angle = PI / 2, .rate = PI});
    Pass(250);
    Receive(In::AgentFacing{.agent = OTHER, .facing = {-1, 0}, .facingMode = 1});
    Pass(250);
    EXPECT_NEAR(AgGetAgentDirection(OTHER).y, std::sqrt(0.5f), 0.01);
    Pass(300);
    EXPECT_NEAR(AgGetAgentDirection(OTHER).y, 1, 1e-6);

    // Angles that go round more than once end where they point.
    Receive(In::AgentTurn{.agent = OTHER, .angle = 9 * PI, .rate = 10});
    Pass(200);
    EXPECT_NEAR(AgGetAgentDirection(OTHER).x, -1, 1e-5);
}

// As who walks to a merchant and turns to him: others still see the walk when the turn is told.
TEST_F(AgentTest, TurnsAfterTheWalkThatIsStillSeen)
{
    Receive(Standing(AGENT, {1000, 1000}));
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1100, 1000}});
    Receive(In::ClockStep{.milliseconds = 1000});
    AgAdvanceTime(800);
    Receive(In::AgentTurn{.agent = AGENT, .angle = PI / 2, .rate = 2 * PI});
    EXPECT_NEAR(AgGetAgentDirection(AGENT).x, 1, 1e-5);
    Pass(1000);
    EXPECT_NEAR(AgGetAgentDirection(AGENT).y, 1, 1e-5);
}

TEST_F(AgentTest, StandsWhereTheServerHasItAfterStepsThatNoFrameShowed)
{
    Receive(Standing(AGENT, {1000, 1000}));
    Pass(1000);
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{985, 1000}});
    Receive(In::ClockStep{.milliseconds = 400});
    AgAdvanceTime(400);
    Pass(1000);
    EXPECT_EQ(AgGetAgentPoint(AGENT), (Vec2{985, 1000}));
    EXPECT_NEAR(AgGetAgentDirection(AGENT).x, -1, 0.001);
}

// The history is as long as ever after the clock went back, for those who stay as well as on the next map.
TEST_F(AgentTest, RemembersNoMoreWhenTheClockGoesBack)
{
    const auto roam = [&](int legs)
    {
        for (int i = 0; i < legs; ++i)
        {
            Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1000 + 500 * static_cast<float>(i % 2), 1000}});
            Pass(50);
        }
    };
    for (const bool leaves : {false, true})
    {
        Receive(In::ClockBase{.time = 10000000});
        Receive(Standing(AGENT, {1000, 1000}));
        roam(200);
        const size_t room = AgGetContext()->track.ring.size();
        if (leaves)
            AgRemoveAllAgents(true);
        Receive(In::ClockBase{.time = 5000});
        if (leaves)
            Receive(Standing(AGENT, {1000, 1000}));
        roam(600);
        EXPECT_EQ(AgGetContext()->track.ring.size(), room) << (leaves ? "on the next map" : "on the same map");
    }
}

TEST_F(AgentTest, RemembersNoMoreWhileTheClockStandsStill)
{
    Receive(Standing(AGENT, {1000, 1000}));
    for (int i = 0; i < 300000; ++i)
        Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1000 + 500 * static_cast<float>(i % 2), 1100}});
    EXPECT_LT(AgGetContext()->track.ring.size(), 200000u);
    Pass(6000);
    EXPECT_EQ(AgGetAgentPoint(AGENT), (Vec2{1500, 1100}));
}

TEST_F(AgentTest, MeetsOthers)
{
    const uint32_t solid = AG_SOLID;
    Receive(Standing(AGENT, {1000, 1000}, solid));
    Receive(Standing(OTHER, {1296, 1000}, solid));
    Pass(64);
    Heard();

    // 96 units lie between their centres when they touch, after two seconds.
    Receive(In::AgentFollow{.agent = AGENT, .goal = PathPos{1296, 1000}, .target = OTHER});
    EXPECT_EQ(Server(AGENT).contactTime - AgGetServerTime(), 2000u);
    AgTrackMarkPending(*AgGetContext(), AGENT);
    Shown(AGENT).MoveTo({1296, 1000}, OTHER);
    Pass(2500);
    EXPECT_EQ(Heard(), "5:7:9:0 ");
    EXPECT_NEAR(AgGetAgentPoint(AGENT).x, 1200, 100 * 0.064 + 1);

    // Whoever has another goal goes round.
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1800, 1000}});
    float nearest = 1000;
    for (int i = 0; i < 200; ++i)
    {
        Pass(50);
        nearest = std::min(nearest, std::sqrt(Vec2LengthSquared(AgGetAgentPoint(AGENT) - AgGetAgentPoint(OTHER))));
    }
    EXPECT_EQ(AgGetAgentPoint(AGENT), (Vec2{1800, 1000}));
    EXPECT_GT(nearest, 80);
}

TEST_F(AgentTest, GoesRoundTreesOrStopsBeforeThem)
{
    g_agGround.findObstacle = [](const PathPos& from, const Vec2& velocity, float radius, const Rect&)
    {
        const MathCircle tree{{1500, 1010}, 30 + radius};
        float enter = 0, leave = 0;
        if (Vec2Dot(tree.centre - from.Point(), velocity) <= 0 ||
            !MathRayCircle(from.Point(), velocity, tree, enter, leave))
            return AgTouch();     // it goes away, or past
        return AgTouch{enter / std::sqrt(Vec2LengthSquared(velocity)), tree.centre, 30};
    };
    Receive(Standing(AGENT, {1000, 1000}, AG_SOLID));
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{2000, 1000}});
    for (int i = 0; i < 400; ++i)
    {
        Pass(50);
        // Checks may come a block of 64 ms late.
        ASSERT_GT(Vec2LengthSquared(AgGetAgentPoint(AGENT) - Vec2{1500, 1010}), 40 * 40.0f);
    }
    EXPECT_EQ(AgGetAgentPoint(AGENT), (Vec2{2000, 1000}));

    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1510, 1000}});
    Pass(10000);
    EXPECT_NEAR(AgGetAgentPoint(AGENT).x, 1550, 7);
}

TEST_F(AgentTest, CoversTheCellsAroundIt)
{
    Receive(Standing(AGENT, {2000, 1000}));
    EXPECT_EQ(Server(AGENT).covered[0], (AgCells{0, 0, 2, 1}));
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{9000, 1000}});
    EXPECT_EQ(Server(AGENT).crossingTime - AgGetServerTime(), 20480u);
    Receive(In::AgentFlags{.agent = AGENT, .flags = AG_PASSABLE});
    EXPECT_TRUE(Server(AGENT).covered[0].IsEmpty());
    EXPECT_FALSE(Server(AGENT).covered[1].IsEmpty());
    EXPECT_TRUE(Server(AGENT).IsMoving());

    AgSetMapBounds({-1e9f, -1e9f, 1e9f, 1e9f});
    const AgCells& cells = AgGetContext()->server.map.Cells();
    EXPECT_LE(cells.x1 - cells.x0, 256);
}

TEST_F(AgentTest, NoticesOfCallbacksWaitForTheNextTime)
{
    AgRegisterAgentType(AgentType::CHARACTER,
                        [](AgentId, uint32_t)
                        {
                            return AgMade{.proc = [](const AgNotice& notice)
                                          {
                                              Heard();
                                              if (notice.kind == AgNoticeKind::CREATED)
                                                  AgPredictStop(notice.agent, 3);
                                              AgNotifyFlush();
                                              EXPECT_TRUE(AgGetContext()->notices.isDelivering);
                                          }};
                        });
    Receive(Standing(AGENT, {1000, 1000}));
    EXPECT_EQ(AgGetContext()->notices.waiting.size(), 1u);
    AgAdvanceTime(0);
    EXPECT_TRUE(AgGetContext()->notices.waiting.empty());
}

// Whatever a server sends, the store goes on, and its own checks hold.
TEST_F(AgentTest, LivesThroughAnyMessages)
{
    RandomMinStd random;
    RandomMinStdSeed(random, 5);
    const auto any = [&](uint32_t end) { return RandomMinStdNext(random) % end; };
    const auto word = [&]() -> uint32_t
    {
        const float floats[] = {0,
                                1,
                                -1,
                                0.5f,
                                1000,
                                1500,
                                2000,
                                1e-30f,
                                1e30f,
                                AG_INFINITE,
                                -AG_INFINITE,
                                0.001f,
                                288,
                                -5000,
                                20000,
                                21024,
                                std::numeric_limits<float>::quiet_NaN()};
        const uint32_t numbers[] = {0, 1, 2, 3, 9, 100, 1000, 65535, 65536, 0x7FFFFFFF, 0x80000000, ~0u};
        return any(3) ? std::bit_cast<uint32_t>(floats[any(std::size(floats))]) : numbers[any(std::size(numbers))];
    };
    for (int i = 0; i < 20000; ++i)
    {
        const uint32_t id = 31 + any(18);
        uint32_t record[sizeof(In::AgentSpawn) / 4];
        for (uint32_t& field : record)
            field = word();
        if (id == In::AgentSpawn::ID && any(2))
        {
            // Most would be refused otherwise.
            auto in = Standing(AGENT, {1000 + static_cast<float>(any(500)), 1000}, any(256));
            in.arrival = any(2) * (AgGetServerTime() + any(5000));
            in.velocity = {static_cast<float>(any(200)), 5};
            in.goal = in.leg = PathPos{1500, 1000};
            in.turnEnd = word();
            in.baseTime = word();
            std::memcpy(record, &in, sizeof in);
        }
        record[0] = id;
        if (id > In::ClockBase::ID)
            record[1] = any(8) ? 1 + any(12) : word();
        if (id == In::ClockStep::ID && any(8))
            record[1] = any(200);
        ReceiveRecord(record);
        if (any(4) == 0)
            AgAdvanceTime(any(60));
        if (any(10) == 0)
            AgPredictMove(AgentId(1 + any(12)), {1000 + static_cast<float>(any(900)), 1100}, 1, any(16), 1);
        const Vec2 place = AgGetAgentPoint(AgentId(1 + any(12)));
        ASSERT_TRUE(std::isfinite(place.x) && std::isfinite(place.y)) << "after message " << id;
    }
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(AgentTest, ACrowdTakesNoMemoryFrameByFrame)
{
    for (uint32_t i = 1; i <= 3000; ++i)
        Receive(
            Standing(AgentId(i), {1000 + static_cast<float>(i % 60) * 200, 1000 + static_cast<float>(i / 60) * 200}));
    for (uint32_t i = 10; i <= 3000; i += 10)
        Receive(In::AgentMove{.agent = AgentId(i), .goal = PathPos{9000, 9000}});
    Pass(6000);     // until the history is as long as it gets
    EXPECT_EQ(CountSteadyAllocations([&] { Pass(16); }), 0u);
}
#endif
