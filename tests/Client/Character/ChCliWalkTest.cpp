// The own character among others, on a store of agents that hears a server. Without a map all ground is open, and the tests
// put walls there.
#include "Client/Character/ChCliInt.h"
#include "Client/ClientRun.h"
#include "Engine/Agent/agint.h"
#include "Support/Realm.h"
#include "Text/Const/ConstSealedDeck.h"

#include <deque>
#include <functional>
#include <numbers>
#include <random>
#include <sstream>
#include <sys/socket.h>

namespace
{
constexpr AgentId OWN{5}, OTHER{6};
constexpr PlayerId PLAYER{2};
constexpr uint32_t TAG = 77;
constexpr PathPos START{5000, 5000};
constexpr SkillId SPELL{907}, BLOW{150};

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
    // Every skill may be used on an open map, whatever the account has.
    void LoadSkills(AgentId agent)
    {
        MapId open{};
        while (!ConstSealedDeckIsOpenMap(open))
            open = MapId{IdNumber(open) + 1};
        Enter(0);
        Receive(In::SkillBarLoad{.agent = agent, .skills = {2, {SPELL, BLOW}}, .isNew = 1});
        Enter(1, PLAYER, open);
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

// Who flees and heals too early doesn't stand there with the key down.
TEST_F(ChCliWalk, KeysLeadOnWhenNoSkillBeginsForWhichTheyStopped)
{
    LoadSkills(OWN);
    SpawnOwn();
    const auto runs = [] { CharCliPlayerWalk({1, 0}, 1, 2000, 0, false); };
    const auto begins = [&]
    {
        Receive(In::AgentEventWithTarget{
            .eventKind = AgentEventKind::SKILL, .agent = OWN, .target = OWN, .value = IdNumber(SPELL)});
    };
    const struct
    {
        const char* name;
        std::function<void()> before, meanwhile;
        bool leadsOn;
    } cases[] = {{"stands", [] {}, [] {}, false},
                 {"runs", runs, [] {}, true},
                 {"begins the skill", runs, begins, false},
                 {"wants to stop", runs, CharCliCancelAction, false},
                 {"attacks instead", runs, [] { CharCliAttack(OTHER, false); }, false}};
    for (const auto& test : cases)
    {
        test.before();
        for (const uint32_t slot : {0, 0, 1})
            CharCliPlayerUseSkill(OWN, slot, OTHER, false);
        Pass(100);
        test.meanwhile();
        for (const SkillId refused : {SPELL, BLOW, SPELL})
        {
            EXPECT_FALSE(CharCliOwnStoppedInVain()) << "another one may begin";
            Receive(In::SkillPendingRemove{.agent = OWN, .skill = refused});
        }
        EXPECT_EQ(CharCliOwnStoppedInVain(), test.leadsOn) << "who " << test.name;
    }
}

// The server only answers after a while, and has them stop where they did it.
TEST_F(ChCliWalk, WhoDoesSomethingElseRunsOnlyToWhomTheyMean)
{
    SpawnOwn();
    Spawn(OTHER, CharCliNpcDefinition(3));
    const struct
    {
        float direction;
        TimeMs time;
        bool runsOn;
    } cases[] = {{1, 4000, false}, {-1, 500, true}, {-1, 2500, false}};     // away, towards them, and nearly there
    for (const auto& test : cases)
    {
        CharCliPlayerWalk({test.direction, 0}, 1, 2000, 0, false);
        Pass(test.time);
        const float place = AgGetAgentPoint(OWN).x;
        CharCliInteractNpc(OTHER, false);
        Pass(200);
        ExpectAt(place + (test.runsOn ? 20 * test.direction : 0), START.y);
    }
}

TEST_F(ChCliWalk, WhomTheServerLeadsStopsAtOnceWhenThePlayerWantsIt)
{
    SpawnOwn();
    Receive(In::AgentMove{.agent = OWN, .goal = PathPos{START.x + 500, START.y}});
    Pass(1000);
    const float place = AgGetAgentPoint(OWN).x;
    EXPECT_GT(place, START.x + 50);
    CharCliPlayerSyncPosition();
    EXPECT_EQ(Sent<Out::PositionReport>().place.point.x, place);
    Pass(200);
    ExpectAt(place, START.y);
}

TEST_F(ChCliWalk, WhomTheServerLedElsewhereLooksWhereTheKeysLead)
{
    SpawnOwn();
    CharCliPlayerWalk({1, 0}, 1, 2000, 0, false);
    Pass(300);
    CharAgentStop(*s_client->own, AgentId{}, 0);
    Receive(In::AgentMove{.agent = OWN, .goal = PathPos{START.x, START.y + 500}});
    Pass(1000);
    EXPECT_GT(AgGetAgentDirection(OWN).y, 0.9f);
    CharCliPlayerWalk({1, 0}, 1, 2000, 0, false);
    Pass(1000);
    EXPECT_GT(AgGetAgentDirection(OWN).x, 0.9f);
}

TEST_F(ChCliWalk, WhoIsDeadOrHeldStaysWhereTheServerHasThem)
{
    SpawnOwn();
    CharAgentRecord& own = *s_client->own;
    for (const uint32_t state : {uint32_t(CHAR_HELD), uint32_t(CHAR_DEAD)})
    {
        CharCliPlayerWalk({1, 0}, 1, 2000, 0, false);
        Pass(100);
        CharAgentSetState(own, state);
        CharCliPlayerWalk({1, 0}, 1, 2000, 0, false);
        Pass(600);
        ExpectAt(START.x, START.y);
        CharAgentSetState(own, 0);
    }
}

// The server says that it begins when pictures still show the last steps.
TEST_F(ChCliWalk, WhoUsesASkillTurnsToTheFoeOnceTheyStand)
{
    SpawnOwn();
    Spawn(OTHER, CharCliNpcDefinition(3));
    for (const bool walksOn : {true, false})
    {
        Receive(In::AgentMove{.agent = OWN, .goal = PathPos{AgGetAgentPoint(OWN).x + 100, START.y}});
        Pass(800);
        Receive(
            In::AgentEventWithTarget{.eventKind = AgentEventKind::SKILL, .agent = OWN, .target = OTHER, .value = 907});
        if (walksOn)
        {
            CharCliPlayerWalk({1, 0}, 1, 2000, 0, false);
            Pass(100);
            CharCliPlayerSyncPosition();
        }
        Pass(2500);
        EXPECT_NEAR(AgGetAgentDirection(OWN).x, walksOn ? 1 : -1, 0.01f);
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
                toServer.emplace_back(now + DELAY,
                                      [&, in = Sent<Out::Walk>()] { move(in.place.point + in.way, in.directionCode); });
            else if (IsNext<Out::PositionReport>())
                toServer.emplace_back(now + DELAY, [&, in = Sent<Out::PositionReport>()] { move(in.place.point, 1); });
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
                CharCliPlayerWalk(way / length, any(-1, 1) > -0.3f ? 1 : -1, length,
                                  static_cast<float>(random() % 3) - 1, true);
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

namespace
{
// The functions of the realm itself (tests/Realm/late_realm.py), at the other end of a line that is late and may pause.
class LateRealm : public ChCliWalk, public testing::WithParamInterface<TimeMs>
{
protected:
    static constexpr AgentId HERO{1}, FOE{2}, THING{3};     // as the realm numbers them
    static constexpr float SPEED = 288;

    LateRealm()
    {
        LoadSkills(HERO);
        Receive(In::PlayerJoin{.player = PLAYER, .agent = HERO, .name = u"Ana"});
        Spawn(HERO, CharCliPlayerDefinition(PLAYER));
        Spawn(FOE, CharCliNpcDefinition(3));
        Spawn(THING, CharCliNpcDefinition(3));
        Receive(In::AgentPlace{.agent = FOE, .place = PathPos{START.x + 700, START.y + 100}});
        Receive(In::AgentSpeed{.agent = HERO, .speed = SPEED});
        Receive(In::AgentReport{.agent = HERO, .flags = 3});
        m_place = AgGetAgentPoint(HERO);
    }
    ~LateRealm() override { std::fclose(m_answers); }

    static void Run(const Vec2& direction) { CharCliPlayerWalk(direction, 1, 768, 0, true); }

    void Click(const Vec2& place)
    {
        CharAgentMoveToward(*s_client->own, {place.x, place.y});
        std::ostringstream text;
        text << "'walk_toward', ((" << place.x << ", " << place.y << ", 0),)";
        m_requests.emplace_back(Arrival(m_requests), text.str());
    }

    // Who stood elsewhere is so far from the hero now, on both sides of the line.
    void Meet(AgentId other, const Vec2& way)
    {
        const Vec2 place = AgGetAgentPoint(HERO) + way;
        std::ostringstream text;
        text << "'meet', (" << IdNumber(other) << ", (" << place.x << ", " << place.y << "))";
        Ask(text.str());
        Receive(In::AgentPlace{.agent = other, .place = PathPos{place.x, place.y}});
    }

    void Ask(const std::string& request)
    {
        dprintf(m_ends[0], "(%u, %s)\n", m_now, request.c_str());
        char line[200];
        while (std::fgets(line, sizeof line, m_answers) && *line != '.')
            if (*line == '!')
                ADD_FAILURE() << "the realm can't do what is asked for" << line + 1;
            else
                m_told.emplace_back(Arrival(m_told), line);
        ASSERT_FALSE(std::feof(m_answers)) << "the realm has ended";
    }

    static float HowFarOff()
    {
        const Vec2 there = AgGetContext()->server.FindActive(HERO)->Position().Point();
        return std::sqrt(Vec2LengthSquared(AgGetAgentPoint(HERO) - there));
    }

    // Answers by how much the figure has jumped at most.
    float Play(TimeMs milliseconds)
    {
        constexpr TimeMs FRAME = 16;
        float most = 0;
        for (const TimeMs end = m_now + milliseconds; m_now < end; m_now += FRAME)
        {
            while (IsAnythingSent())
                if (const std::string request = TakeRequest(); !request.empty())
                    m_requests.emplace_back(Arrival(m_requests), request);
            for (; !m_requests.empty() && m_requests.front().first <= m_now; m_requests.pop_front())
                Ask(m_requests.front().second);
            Ask("'', ()");
            for (; !m_told.empty() && m_told.front().first <= m_now; m_told.pop_front())
                Hear(m_told.front().second);
            AgAdvanceTime(FRAME);
            const Vec2 place = AgGetAgentPoint(HERO);
            const float step = std::sqrt(Vec2LengthSquared(place - std::exchange(m_place, place)));
            most = std::max(most, step - 1.1f * SPEED * FRAME / 1000 - 1);
        }
        return most;
    }

    TimeMs m_now = 0, m_pauseEnds = 0;

private:
    using Line = std::deque<std::pair<TimeMs, std::string>>;
    TimeMs Arrival(const Line& line) const
    {
        const TimeMs arrival = std::max(m_now + GetParam() / 2, m_pauseEnds);
        return line.empty() ? arrival : std::max(arrival, line.back().first);
    }

    // The last value: nobody else hears of it.
    template <typename Message>
    static bool TakeDeed(std::ostream& text, const char* request)
    {
        const bool isNext = IsNext<Message>();
        if (isNext)
            text << "'" << request << "', (" << IdNumber(Sent<Message>().agent) << ", 0)";
        return isNext;
    }
    template <typename Message>
    static bool TakeUse(std::ostream& text, const char* request)
    {
        const bool isNext = IsNext<Message>();
        if (isNext)
        {
            const auto in = Sent<Message>();
            text << "'" << request << "', (" << IdNumber(in.skill) << ", 0, " << IdNumber(in.target) << ", 0)";
        }
        return isNext;
    }
    static std::string TakeRequest()
    {
        std::ostringstream text;
        const auto point = [&](const MsgPlace& place)
        { text << "((" << place.point.x << ", " << place.point.y << ", " << place.plane << "), "; };
        text.precision(9);
        if (IsNext<Out::Walk>())
        {
            const auto in = Sent<Out::Walk>();
            text << "'walk_from', ";
            point(in.place);
            text << "(" << in.way.x << ", " << in.way.y << "), " << in.directionCode << ")";
        }
        else if (IsNext<Out::PositionReport>())
        {
            text << "'end_walk', ";
            point(Sent<Out::PositionReport>().place);
            text << ")";
        }
        else if (IsNext<Out::CharacterInteract>())
            text << "'follow', (" << IdNumber(Sent<Out::CharacterInteract>().agent) << ",)";
        else if (IsNext<Out::ActionCancel>())
        {
            Sent<Out::ActionCancel>();
            text << "'cancel', ()";
        }
        else if (!TakeUse<Out::SkillUse>(text, "use_skill") &&
                 !TakeUse<Out::AttackSkillUse>(text, "use_attack_skill") && !TakeDeed<Out::Attack>(text, "attack") &&
                 !TakeDeed<Out::NpcInteract>(text, "speak") && !TakeDeed<Out::ItemPickUp>(text, "pick_up") &&
                 !TakeDeed<Out::GadgetInteract>(text, "use"))
            Sent<Out::Turn>();
        return text.str();
    }

    void Hear(const std::string& line)
    {
        std::istringstream words(line);
        std::string name;
        AgentId agent{};
        uint32_t number = 0, plane = 0, other = 0;
        float x = 0, y = 0;
        words >> name >> number;
        agent = AgentId{number};
        if (name == "ClockStep")
            return Receive(In::ClockStep{.milliseconds = number});
        words >> x;
        if (name.starts_with("AgentStateFlags"))
            return Receive(In::AgentStateFlags{.agent = agent, .flags = static_cast<uint32_t>(x)});
        if (name == "AgentPace")
        {
            words >> number;
            return Receive(In::AgentPace{.agent = agent, .speedFactor = x, .facingMode = number});
        }
        words >> y >> plane >> plane >> other;
        if (name == "AgentMove")
            Receive(In::AgentMove{.agent = agent, .goal = PathPos{x, y}});
        else if (name == "AgentFollow")
            Receive(In::AgentFollow{.agent = agent, .goal = PathPos{x, y}, .target = AgentId{other}});
        else
            Receive(In::AgentFacing{.agent = agent, .facing = {x, y}, .facingMode = 1});
    }

    static std::array<int, 2> Connect()
    {
        std::array<int, 2> ends = {-1, -1};
        EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends.data()), 0);
        return ends;
    }

    // Other threads may have held the memory when it was copied, so it takes none.
    int BeRealm() const
    {
        dup2(m_ends[1], STDIN_FILENO);
        dup2(m_ends[1], STDOUT_FILENO);
        return execl("/usr/bin/python3", "python3", "-B", m_script.c_str(), nullptr);
    }

    Vec2 m_place;
    Line m_requests, m_told;
    std::array<int, 2> m_ends = Connect();
    const std::string m_script = Realm::ServersFolder().parent_path() / "tests/Realm/late_realm.py";
    ChildProcess m_realm{[this] { return BeRealm(); }};
    FILE* m_answers = (close(m_ends[1]), fdopen(m_ends[0], "r"));
};
}

// The server still tells of the last step or turn when they stand there already.
TEST_P(LateRealm, LetsTheQuickDoAnything)
{
    const struct
    {
        const char* name;
        AgentId other;
        void (*act)();
    } deeds[] = {{"use a spell", FOE, [] { CharCliPlayerUseSkill(HERO, 0, FOE, false); }},
                 {"use an attack", FOE, [] { CharCliPlayerUseSkill(HERO, 1, FOE, false); }},
                 {"attack", FOE, [] { CharCliAttack(FOE, false); }},
                 {"speak", THING, [] { CharCliInteractNpc(THING, false); }},
                 {"pick something up", THING, [] { CharCliPickUpItem(THING, false); }},
                 {"open a chest", THING, [] { CharCliInteractGadget(THING, false); }},
                 {"follow", THING, [] { CharCliInteractCharacter(THING); }}};
    for (const auto& deed : deeds)
        for (const Vec2& way : {Vec2{60, 40}, Vec2{-600, 300}})
            for (const TimeMs step : {100, 600})
            {
                Run({1, 0});
                Play(step);
                Run({0.6f, 0.8f});
                Play(90);
                Meet(deed.other, way);
                deed.act();
                EXPECT_LE(Play(600), 0) << "who turns after " << step << " ms to " << deed.name << " at " << way.x;
                CharCliCancelAction();
                CharCliPlayerSyncPosition();
                Play(600);
            }
}

// It does so from where it had them a round trip ago.
TEST_P(LateRealm, LeadsThePlayerOnFromWhereTheyAre)
{
    Receive(In::ClockStep{.milliseconds = 330});     // as in play, where pictures are behind it
    Meet(FOE, {1000, 0});
    Run({1, 0});
    Play(700);
    CharCliAttack(FOE, false);
    EXPECT_LE(Play(700), 0) << "who runs straight at a foe";
    Run({0, 1});
    Play(300);
    CharCliAttack(FOE, false);
    EXPECT_LE(Play(1000), 0) << "who steps aside on the way there";
    CharCliCancelAction();
    CharCliPlayerSyncPosition();
    Play(1000);

    Click(START.Point());
    Play(150);
    const Vec2 place = AgGetAgentPoint(HERO);
    CharCliPlayerUseSkill(HERO, 0, FOE, false);
    for (int frame = 0; frame < 60; ++frame)
    {
        EXPECT_LE(Play(16), 0) << "who clicks on the ground and then uses a skill";
        EXPECT_LE(Vec2LengthSquared(AgGetAgentPoint(HERO) - place), 25 * 25) << "who should stand there";
    }
}

// Each step back is a round trip that they are behind it.
TEST_P(LateRealm, LetsThePlayerCatchUp)
{
    static PathPos corner;
    Meet(FOE, {4000, 0});
    CharCliAttack(FOE, false);
    Play(700);
    const auto stepBack = [this]
    {
        CharCliPlayerWalk({-1, 0}, -1, 768, 0, true);
        Play(300);
        CharCliAttack(FOE, false);
    };
    for (int step = 0; step < 3; ++step)
    {
        stepBack();
        EXPECT_LE(Play(1200), 0);
        EXPECT_LE(HowFarOff(), 30) << "after step " << step;
    }

    for (int step = 0; step < 3; ++step)
    {
        stepBack();
        EXPECT_LE(Play(300), 0);
    }
    corner = AgGetContext()->server.FindActive(HERO)->Position();
    g_agGround.findPath = [](const PathPos& from, const PathPos& to, float, std::span<PathPos> points)
    {
        points[0] = corner;
        points[1] = to;
        return from.x < corner.x - 1 ? size_t(2) : (points[0] = to, size_t(1));
    };
    Meet(FOE, {0, 1500});
    EXPECT_LE(Play(2000), 0) << "who is behind at a corner";
}

// It has run on meanwhile.
TEST_P(LateRealm, HasThePlayerWhereTheyStandAlsoAfterAPause)
{
    Run({1, 0});
    Play(600);
    Meet(FOE, {60, 40});
    m_pauseEnds = m_now + 400;
    CharCliPlayerUseSkill(HERO, 0, FOE, false);
    EXPECT_LE(Play(2500), 0);
    EXPECT_LE(HowFarOff(), 1);
}

TEST_P(LateRealm, HasTheFallenWhereTheyLie)
{
    for (const char* fall : {"'be_thrown', (2,)", "'die', ()"})
    {
        Run({1, 0});
        Play(1000);
        Ask(fall);
        for (int i = 0; i < 16; ++i)     // the key is still held
        {
            EXPECT_LE(Play(50), 0) << fall;
            Run({1, 0});
        }
        EXPECT_LE(HowFarOff(), 1) << fall;
        Play(1500);
    }
}

TEST_P(LateRealm, HasTheFallenThereWhateverThePlayerDidLast)
{
    Run({1, 0});
    Play(1000);
    Ask("'be_thrown', (2,)");
    Play(GetParam() / 2 + 100);
    CharCliPlayerSyncPosition();
    Play(1500);
    EXPECT_LE(HowFarOff(), 1) << "who breaks off what they do";

    Play(2000);
    Meet(FOE, {3000, 0});
    Run({1, 0});
    Play(60);
    CharCliAttack(FOE, false);
    Ask("'die', ()");
    Play(2500);
    EXPECT_LE(HowFarOff(), 1) << "who attacks right after a step";
}

TEST_P(LateRealm, ThrowsNobodyBack)
{
    Run({1, 0});
    EXPECT_LE(Play(1060), 0) << "who runs";
    CharCliPlayerUseSkill(HERO, 0, FOE, false);
    EXPECT_LE(Play(1000), 0) << "who uses a skill on the way";
    Run({0, 1});
    Play(1000);
    CharCliAttack(FOE, false);
    EXPECT_LE(Play(1000), 0) << "who attacks somebody who isn't ahead";
    CharCliCancelAction();
    CharCliPlayerSyncPosition();
    EXPECT_LE(Play(1000), 0) << "who stops on the way to them";

    Run({-1, 0});
    Play(600);
    m_pauseEnds = m_now + 1200;
    Play(100);
    Run({0.6f, 0.8f});
    EXPECT_LE(Play(5000), 0) << "who turns while the line pauses";
    EXPECT_LE(HowFarOff(), 1);
}

INSTANTIATE_TEST_SUITE_P(, LateRealm, testing::Values(0, 80, 200, 250));
