// The own character among others, on a store of agents that hears a server. Without a map all ground is open, and the tests
// put walls there.
#include "Client/Character/ChCliInt.h"
#include "Client/ClientRun.h"
#include "Engine/Agent/agint.h"

#include <deque>
#include <functional>
#include <numbers>
#include <random>

namespace
{
constexpr AgentId OWN{5}, OTHER{6};
constexpr PlayerId PLAYER{2};
constexpr uint32_t TAG = 77;
constexpr PathPos START{5000, 5000};

class ChCliWalk : public ClientRun
{
protected:
    ChCliWalk()
    {
        AgTimerUseSet(&AgGetContext()->server.timers);
        AgSetMapBounds({0, 0, 20000, 20000});
        Enter(1, PLAYER);
        Receive(In::OwnTag{.tag = TAG});
        Receive(In::ClockBase{.time = 1000});
    }
    ~ChCliWalk() override
    {
        AgRemoveAllAgents(true);
        g_agGround = {};
    }

    void Spawn(AgentId agent, DefinitionId definition)
    {
        Receive(In::AgentSpawn{.agent = agent,
                               .spawnValue = IdNumber(definition),
                               .type = 1,
                               .place = START,
                               .facing = {1, 0},
                               .facingMode = 1,
                               .speed = 100,
                               .speedFactor = 1,
                               .radius = 10,
                               .tag = TAG,
                               .groupRadius = 10,
                               .baseTime = AgGetServerTime()});
    }
    void SpawnOwn()
    {
        Receive(In::PlayerJoin{.player = PLAYER, .agent = OWN, .name = u"Ana"});
        Spawn(OWN, CharCliPlayerDefinition(PLAYER));
        Receive(In::AgentReport{.agent = OWN, .flags = 3});
        Events();
    }
    void Pass(TimeMs milliseconds)
    {
        for (; milliseconds; milliseconds -= 50)
        {
            Receive(In::ClockStep{.milliseconds = 50});
            AgAdvanceTime(50);
        }
    }
    static void ExpectAt(float x, float y)
    {
        const Vec2 place = AgGetAgentPoint(OWN);
        EXPECT_NEAR(place.x, x, 2);
        EXPECT_NEAR(place.y, y, 2);
    }

    // Two walls with a corner between them: everybody has to go round it.
    static void PutCorner()
    {
        g_agGround.findPath = [](const PathPos&, const PathPos& to, float, std::span<PathPos> points)
        {
            points[0] = {5100, 5000};
            points[1] = to;
            return size_t(2);
        };
    }
};
}

TEST_F(ChCliWalk, TheOwnCharacterIsThereOnceItWasReported)
{
    Spawn(OTHER, CharCliNpcDefinition(3));
    Receive(In::PlayerJoin{.player = PLAYER, .agent = OWN, .name = u"Ana"});
    Spawn(OWN, CharCliPlayerDefinition(PLAYER));
    CharCliInteractNpc(OTHER, false);
    EXPECT_FALSE(IsAnythingSent());
    Events();

    Receive(In::AgentReport{.agent = OTHER, .flags = 1});
    EXPECT_EQ(s_client->own, nullptr) << "creatures are nobody's own";
    Events();
    Receive(In::AgentReport{.agent = OWN, .flags = 3});
    EXPECT_EQ(Events<ControlGained>().front().player, PLAYER);
    EXPECT_EQ(Events<WorldReported>().size(), 1u);
    CharCliInteractNpc(OTHER, false);
    EXPECT_EQ(Sent<Out::NpcInteract>().agent, OTHER);

    // It is known again when it comes back.
    for (const bool comesBack : {false, true})
    {
        Receive(In::AgentRemove{.agent = OWN});
        CharCliInteractNpc(OTHER, false);
        EXPECT_FALSE(IsAnythingSent());
        if (!comesBack)
            Spawn(OWN, CharCliPlayerDefinition(PLAYER));
        EXPECT_EQ(s_client->own != nullptr, !comesBack);
    }
}

TEST_F(ChCliWalk, KeysWalkAtOnceAndSayWhereTheyEnd)
{
    SpawnOwn();
    struct
    {
        float forward, strafe;
        uint32_t code;
        float pace;
    } const cases[] = {{1, 0, 1, 1},       {1, -1, 2, 1},     {1, 1, 3, 1},      {-1, 0, 4, 0.66f},
                       {-1, -1, 5, 0.66f}, {-1, 1, 6, 0.66f}, {0, -1, 7, 0.75f}, {0, 1, 8, 0.75f}};
    for (const auto& test : cases)
    {
        const Vec2 from = AgGetAgentPoint(OWN);
        CharCliPlayerWalk({0, 1}, test.forward, 2000, test.strafe, true);
        const auto sent = Sent<Out::Walk>();
        EXPECT_EQ(sent.directionCode, test.code);
        EXPECT_EQ(sent.way, (Vec2{0, 2000}));
        Pass(1000);
        ExpectAt(from.x, from.y + 100 * test.pace);
        CharCliPlayerSyncPosition();
        EXPECT_NEAR(Sent<Out::PositionReport>().place.point.y, AgGetAgentPoint(OWN).y, 1);
        CharCliPlayerSyncPosition();
        EXPECT_FALSE(IsAnythingSent()) << "that is known";
    }
}

TEST_F(ChCliWalk, ClicksGoRoundCorners)
{
    SpawnOwn();
    PutCorner();
    ASSERT_TRUE(CharAgentMoveToward(*s_client->own, {5100, 5200}));
    Pass(1500);
    ExpectAt(5100, 5050);

    // What is told of the former way comes when the new one has begun already.
    AgPredictStop(OWN);
    CharAgentMoveToward(*s_client->own, {5100, 4900});
    Pass(1600);
    ExpectAt(5100, 4900);
    EXPECT_EQ(AgGetAgentVelocity(OWN), Vec2());
}

// There is only room for some corners of it at once.
TEST_F(ChCliWalk, AWayOfManyCornersLeadsToItsGoal)
{
    SpawnOwn();
    g_agGround.findPath = [](const PathPos& from, const PathPos& to, float, std::span<PathPos> points)
    {
        size_t count = 0;
        for (float x = from.x; x < to.x && count < points.size(); ++count)
            points[count] = {x = std::min(x + 20, to.x), to.y};
        return count;
    };
    ASSERT_TRUE(CharAgentMoveToward(*s_client->own, {5400, 5000}));
    Pass(3000);
    ExpectAt(5300, 5000);
    Pass(1500);
    ExpectAt(5400, 5000);
    EXPECT_EQ(AgGetAgentVelocity(OWN), Vec2());
}

TEST_F(ChCliWalk, WallsAreWalkedAlongMoreSlowly)
{
    SpawnOwn();
    g_agGround.goStraight = [](const PathPos& from, const Vec2& way, bool stops, std::span<PathPos> points)
    {
        points[0] = {from.x, from.y + way.y};
        return size_t(!stops);
    };
    CharCliPlayerWalk({0.8f, 0.6f}, 1, 2000, 0, false);
    Pass(1000);
    ExpectAt(5000, 5061);
}

// Else the key that is still held would lead nowhere after the player has turned.
TEST_F(ChCliWalk, WhoRunsIntoACornerDoesNothingElse)
{
    SpawnOwn();
    g_agGround.goStraight = [](const PathPos&, const Vec2&, bool, std::span<PathPos>) { return size_t(0); };
    CharCliPlayerWalk({1, 0}, 1, 2000, 0, true);
    EXPECT_TRUE(Events<OwnStopped>().empty());
}

TEST_F(ChCliWalk, WhoIsDeadOrHeldStaysThere)
{
    SpawnOwn();
    CharAgentRecord& own = *s_client->own;
    for (const uint32_t state : {uint32_t(CHAR_HELD), uint32_t(CHAR_DEAD)})
    {
        CharCliPlayerWalk({1, 0}, 1, 2000, 0, false);
        Pass(100);
        CharAgentSetState(own, state);
        const Vec2 place = AgGetAgentPoint(OWN);
        CharCliPlayerWalk({1, 0}, 1, 2000, 0, false);
        Pass(100);
        ExpectAt(place.x, place.y);
        CharAgentSetState(own, 0);
    }
}

TEST_F(ChCliWalk, ItTurnsToWhereItWantsToLook)
{
    SpawnOwn();
    CharCliOwnSetFacing({0, 1});
    Pass(300);
    EXPECT_FALSE(IsAnythingSent()) << "it may not";
    CharCliOwnEnableTurn(true);
    Pass(300);
    const auto turn = Sent<Out::Turn>();
    EXPECT_NEAR(turn.angle, std::numbers::pi_v<float> / 2, 0.001f);
    EXPECT_EQ(turn.rate, 1);
    Pass(1000);
    EXPECT_NEAR(AgGetAgentDirection(OWN).y, 1, 0.001f);

    CharCliPlayerTurn(-0.5f);
    EXPECT_EQ(Sent<Out::Turn>().angle, -INFINITY);
    CharCliPlayerTurn(-0.5f);
    EXPECT_FALSE(IsAnythingSent()) << "the server knows";
    CharCliPlayerTurn(0);
    EXPECT_EQ(Sent<Out::Turn>().rate, 1);
}

// Two minutes of keys and clicks, with a server that is a tenth of a second away in each direction.
TEST_F(ChCliWalk, NobodyDrawsThePlayerBackOnASlowLine)
{
    constexpr TimeMs DELAY = 100, FRAME = 16;
    constexpr float SPEED = 100, LONGEST_STEP = 1.1f * SPEED * FRAME / 1000 + 0.5f;
    constexpr float PACES[] = {1, 1, 1, 1, 0.66f, 0.66f, 0.66f, 0.75f, 0.75f};
    SpawnOwn();
    TimeMs now = AgGetServerTime(), told = now, nextInput = now + 500;
    std::deque<std::pair<TimeMs, std::function<void()>>> toServer, toClient;
    const auto deliver = [&](auto& line)
    {
        while (!line.empty() && line.front().first <= now)
        {
            const auto act = std::move(line.front().second);
            line.pop_front();
            act();
        }
    };
    AgMotion server;
    server.position = START;
    const auto move = [&](const Vec2& goal, uint32_t code)
    {
        server.Rebase(now);
        server.StartLeg({goal.x, goal.y}, SPEED * PACES[code]);
        toClient.emplace_back(now + DELAY,
                              [=, this, step = now - std::exchange(told, now)]
                              {
                                  Receive(In::ClockStep{.milliseconds = step});
                                  Receive(In::AgentPace{.agent = OWN, .speedFactor = PACES[code], .facingMode = code});
                                  Receive(In::AgentMove{.agent = OWN, .goal = PathPos{goal.x, goal.y}});
                              });
    };
    const auto hear = [&]
    {
        while (IsAnythingSent())
            if (IsNext<Out::Walk>())
                toServer.emplace_back(now + DELAY, [&, in = Sent<Out::Walk>()]
                                      { move(in.place.point + in.way, in.directionCode); });
            else if (IsNext<Out::PositionReport>())
                toServer.emplace_back(now + DELAY,
                                      [&, in = Sent<Out::PositionReport>()] { move(in.place.point, 1); });
            else
                Sent<Out::Turn>();
    };

    std::mt19937 random(7);
    const auto any = [&](float least, float most) { return std::uniform_real_distribution(least, most)(random); };
    Vec2 former = AgGetAgentPoint(OWN);
    int jumps = 0;
    bool walks = false;
    float walked = 0;
    for (const TimeMs end = now + 123000; now < end; now += FRAME)
    {
        deliver(toServer);
        if (now - told >= 100)
            toClient.emplace_back(now + DELAY, [=, this, step = now - std::exchange(told, now)]
                                  { Receive(In::ClockStep{.milliseconds = step}); });
        deliver(toClient);
        if (const bool isEnding = end - now < 3000; now >= nextInput && (!isEnding || walks))
        {
            nextInput = now + static_cast<TimeMs>(any(200, 2000));
            const Vec2 way = START.Point() + Vec2{any(-900, 900), any(-900, 900)} - former;
            const float length = std::sqrt(Vec2LengthSquared(way));
            if (isEnding || random() % 4 == 0)
                CharCliPlayerSyncPosition();
            else if (random() % 3 == 0)
            {
                CharAgentMoveToward(*s_client->own, {former.x + way.x, former.y + way.y});
                toServer.emplace_back(now + DELAY, [&, goal = former + way] { move(goal, 1); });
            }
            else
                CharCliPlayerWalk(way / length, any(-1, 1) > -0.3f ? 1 : -1, length, static_cast<float>(random() % 3) - 1,
                                  true);
            walks = !isEnding;
            hear();
        }
        AgAdvanceTime(FRAME);
        const Vec2 place = AgGetAgentPoint(OWN);
        const float step = std::sqrt(Vec2LengthSquared(place - former));
        jumps += step > LONGEST_STEP;
        walked += step;
        former = place;
    }
    EXPECT_EQ(jumps, 0);
    EXPECT_GT(walked, 5000);
    const Vec2 there = server.PositionAt(now).Point();
    ExpectAt(there.x, there.y);
}
