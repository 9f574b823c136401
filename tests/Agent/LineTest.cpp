// A server at the other end of a line that delays and jitters: agents must be seen to move smoothly whatever it does.
#include "AgentRun.h"

#include "Base/rtl/Random.h"

#include <deque>
#include <functional>
#include <map>

namespace
{
constexpr float SPEED = 288;
constexpr Rect PLAYGROUND = {4000, 4000, 7000, 7000};
constexpr uint32_t WANDERERS = 10;
constexpr AgentId WALKER{50}, PURSUER{60};

struct Line
{
    TimeMs delay, jitter, clockStep;
    uint32_t framesPerSecond;
};

class LineTest : public AgentRun
{
protected:
    // What one side sent, with the time at which it gets there. It stays in order.
    class Wire
    {
    public:
        Wire(const Line& line, RandomMinStd& random) : m_line(line), m_random(random) {}
        void Send(TimeMs now, std::function<void()> deliver)
        {
            const TimeMs jitter = m_line.jitter ? RandomMinStdRange(m_random, 0, m_line.jitter) : 0;
            m_last = std::max(m_last, now + m_line.delay / 2 + jitter);
            m_sent.emplace_back(m_last, std::move(deliver));
        }
        void Deliver(TimeMs now)
        {
            while (!m_sent.empty() && m_sent.front().first <= now)
            {
                const auto deliver = std::move(m_sent.front().second);
                m_sent.pop_front();
                deliver();
            }
        }

    private:
        const Line& m_line;
        RandomMinStd& m_random;
        TimeMs m_last = 0;
        std::deque<std::pair<TimeMs, std::function<void()>>> m_sent;
    };

    LineTest() { RandomMinStdSeed(m_random, 1); }

    Vec2 AnyPoint()
    {
        return {PLAYGROUND.x0 + RandomMinStdFloat(m_random) * (PLAYGROUND.x1 - PLAYGROUND.x0),
                PLAYGROUND.y0 + RandomMinStdFloat(m_random) * (PLAYGROUND.y1 - PLAYGROUND.y0)};
    }

    // Messages of one moment, after a step of the clock that says when it is.
    void Tell(std::function<void()> messages)
    {
        const TimeMs step = m_now - std::exchange(m_toldTime, m_now);
        m_toClient->Send(m_now,
                         [this, step, messages = std::move(messages)]
                         {
                             Receive(In::ClockStep{.milliseconds = step});
                             messages();
                         });
    }

    void ServerMoves(AgentId agent, const Vec2& goal, AgentId target = {})
    {
        AgMotion& motion = m_agents[agent];
        motion.Rebase(m_now);
        motion.StartLeg({goal.x, goal.y}, SPEED);
        Tell(
            [=, this]
            {
                if (target != AgentId{})
                    Receive(In::AgentFollow{.agent = agent, .goal = PathPos{goal.x, goal.y}, .target = target});
                else
                    Receive(In::AgentMove{.agent = agent, .goal = PathPos{goal.x, goal.y}});
            });
    }

    void ServerLives()
    {
        for (auto& [agent, motion] : m_agents)
            if (agent != WALKER && agent != PURSUER && (!motion.arrival || motion.arrival <= m_now) &&
                m_now >= m_rest[agent] && !m_isEnding)
            {
                ServerMoves(agent, AnyPoint());
                m_rest[agent] = m_agents[agent].arrival + RandomMinStdRange(m_random, 0, 1500);
            }
        if (m_now >= m_nextPursuit && !m_isEnding)
        {
            // Somebody who runs in a circle, always a little ahead.
            m_nextPursuit = m_now + 250;
            const float angle = 0.001f * static_cast<float>(m_now) * SPEED / 1000;
            ServerMoves(PURSUER, Vec2{5500, 5500} + Vec2{std::cos(angle), std::sin(angle)} * 1000, WALKER);
        }
        if (m_now - m_toldTime >= m_line.clockStep)
            Tell([] {});
    }

    // A player who presses and releases keys, and turns on the way.
    void WalkerLives()
    {
        if (m_now < m_nextKey)
            return;
        m_nextKey = m_now + RandomMinStdRange(m_random, 300, 2000);
        const Vec2 place = AgGetAgentPoint(WALKER);
        if ((m_isWalking && RandomMinStdRange(m_random, 0, 2) == 0) || m_isEnding)
        {
            m_isWalking = false;
            AgPredictStop(WALKER);
            m_toServer->Send(m_now, [=, this] { ServerMoves(WALKER, place); });
            return;
        }
        m_isWalking = true;
        const Vec2 way = (AnyPoint() - place) * 0.5f;
        AgPredictMove(WALKER, {place.x + way.x, place.y + way.y}, 1, 1, 1);
        m_toServer->Send(m_now, [=, this] { ServerMoves(WALKER, place + way); });
    }

    struct Seen
    {
        int jumps = 0;
        float furthest = 0;
        int stops = 0;     // of the pursuer
    };

    Seen Run(const Line& line)
    {
        m_line = line;
        Wire toClient(m_line, m_random), toServer(m_line, m_random);
        m_toClient = &toClient;
        m_toServer = &toServer;
        Receive(In::ClockBase{.time = 0});
        for (uint32_t i = 1; i <= WANDERERS + 2; ++i)
        {
            const AgentId agent = i <= WANDERERS ? AgentId(i) : i == WANDERERS + 1 ? WALKER : PURSUER;
            const Vec2 place = agent == PURSUER ? Vec2{6500, 5400} : AnyPoint();
            m_agents[agent].position = {place.x, place.y};
            In::AgentSpawn in = Standing(agent, m_agents[agent].position);
            in.speed = SPEED;
            Receive(in);
        }

        Seen seen;
        std::map<AgentId, Vec2> former;
        double clientTime = 0, passed = 0;
        const double frame = 1000.0 / m_line.framesPerSecond;
        for (m_now = 1; m_now < 49000; ++m_now)
        {
            m_isEnding = m_now > 33000;
            toServer.Deliver(m_now);
            ServerLives();
            for (; clientTime + frame <= m_now; clientTime += frame)
            {
                toClient.Deliver(m_now);
                WalkerLives();
                passed += frame;
                const auto step = static_cast<TimeMs>(passed);
                passed -= step;
                AgAdvanceTime(step);
                for (const auto& [agent, motion] : m_agents)
                {
                    const Vec2 place = AgGetAgentPoint(agent);
                    if (former.contains(agent))
                    {
                        const float way = std::sqrt(Vec2LengthSquared(place - former[agent]));
                        const float allowed = 1.1f * SPEED * 0.001f * static_cast<float>(std::max<TimeMs>(step, 1)) + 1;
                        seen.jumps += way > allowed;
                        seen.furthest = std::max(seen.furthest, way - allowed);
                    }
                    former[agent] = place;
                }
                const bool isPursuing = m_now > 3000 && !m_isEnding;
                seen.stops += isPursuing && AgGetAgentVelocity(PURSUER) == Vec2();
            }
        }
        for (const auto& [agent, motion] : m_agents)
        {
            const Vec2 off = AgGetAgentPoint(agent) - Server(agent).Position().Point();
            EXPECT_LE(std::sqrt(Vec2LengthSquared(off)), agent == WALKER ? 1 : 25) << "agent " << IdNumber(agent);
            const bool looksThere = Vec2Dot(AgGetAgentDirection(agent), Server(agent).motion.facing) > 0.99f;
            EXPECT_TRUE(agent == WALKER || looksThere) << "agent " << IdNumber(agent);
        }
        return seen;
    }

    RandomMinStd m_random;
    Line m_line{};
    Wire *m_toClient = nullptr, *m_toServer = nullptr;
    TimeMs m_now = 0, m_toldTime = 0, m_nextPursuit = 1000, m_nextKey = 500;
    std::map<AgentId, AgMotion> m_agents;     // as the server has them
    std::map<AgentId, TimeMs> m_rest;
    bool m_isWalking = false, m_isEnding = false;
};

class Lines : public LineTest, public testing::WithParamInterface<Line>
{
};
}

TEST_P(Lines, ShowNoJumps)
{
    const Seen seen = Run(GetParam());
    // Only where somebody turns sharply while the line is bad.
    const bool isBad = GetParam().jitter > 50;
    EXPECT_LE(seen.jumps, isBad ? 6 : 0) << "the furthest by " << seen.furthest;
    EXPECT_LE(seen.furthest, isBad ? 90 : 0);
    EXPECT_EQ(seen.stops, 0);
}

INSTANTIATE_TEST_SUITE_P(, Lines,
                         testing::Values(Line{0, 0, 100, 60}, Line{100, 0, 100, 30}, Line{600, 0, 100, 60},
                                         Line{200, 50, 100, 30}, Line{200, 50, 50, 144}, Line{300, 50, 100, 1500},
                                         Line{100, 20, 100, 300}, Line{300, 200, 100, 60}),
                         [](const auto& info)
                         {
                             const Line& line = info.param;
                             return "Delay" + std::to_string(line.delay) + "Jitter" + std::to_string(line.jitter) +
                                    "Step" + std::to_string(line.clockStep) + "At" +
                                    std::to_string(line.framesPerSecond);
                         });
