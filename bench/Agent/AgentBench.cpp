#include "Base/rtl/Time.h"
#include "Engine/Agent/agint.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Msg/MsgChannel.h"
#include "Support/Figure.h"

#include <queue>

// A town full of agents, of whom each tenth walks, beside the time that a frame has.
BENCH(AgentFrame)
{
    constexpr uint32_t AGENTS = 3000, FRAMES = 600;
    constexpr double FRAME_MS = 1000.0 / 60;
    GcGameRegister();
    MsgChannel* channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
    const auto receive = [channel](const auto& message)
    { Require(channel->Incoming(message.messageId)->handler(&message.messageId, nullptr), "taking a message"); };
    PropContext* const context = PropContextCreate(0);
    PropSetContext(context);
    TimeSetVirtual(1000, TIME_EPOCH_FILE_TIME);
    AgSetMapBounds({0, 0, 20000, 20000});
    AgRegisterAgentType(AgentType::CHARACTER, [](AgentId, uint32_t) { return AgMade{.proc = [](const AgNotice&) {}}; });
    for (uint32_t i = 1; i <= AGENTS; ++i)
    {
        const auto x = static_cast<float>(1000 + i % 60 * 200), y = static_cast<float>(1000 + i / 60 * 200);
        receive(In::AgentSpawn{.agent = AgentId(i),
                               .type = 1,
                               .place = PathPos{x, y},
                               .facing = {1, 0},
                               .facingMode = 1,
                               .speed = 288,
                               .speedFactor = 1,
                               .radius = 12,
                               .groupRadius = 12});
        if (i % 10 == 0)
            receive(In::AgentMove{.agent = AgentId(i), .goal = PathPos{19000, 19000}});
    }
    std::vector<double> frames;
    for (uint32_t i = 0; i < FRAMES; ++i)
    {
        TimeAdvance(16);
        if (i % 6 == 0)
            receive(In::ClockStep{.milliseconds = 100});
        const auto start = std::chrono::steady_clock::now();
        AgAdvanceTime(16);
        frames.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    Require(AgGetAgentVelocity(AgentId(10)) != Vec2(), "walking");
    const double ours = Median(frames);
    PrintFigure("a frame of 3000 agents, 300 of them walking, against a frame of 60 Hz", ours, FRAME_MS, "ms",
                ours / FRAME_MS, 0.05, Better::LOWER);
    PropSetContext(nullptr);
    PropContextDestroy(context);
    MsgChannelRelease(channel);
    GcGameUnregister();
}

BENCH(AgentTimers)
{
    constexpr uint32_t TIMERS = 20000;
    static uint32_t s_fired;
    struct Timer final : AgTimerNode
    {
        void Fire() override { ++s_fired; }
    };
    const auto due = [](uint32_t i) { return 1 + i * 7919 % TIMERS; };
    std::vector<Timer> timers(TIMERS);
    const auto ours = [&]
    {
        s_fired = 0;
        AgTimerSet set;
        for (uint32_t i = 0; i < TIMERS; ++i)
            set.SetDue(timers[i], due(i));
        set.Advance(TIMERS);
        Require(s_fired == TIMERS, "firing all timers");
    };
    const auto rival = [&]
    {
        s_fired = 0;
        using Entry = std::pair<uint32_t, Timer*>;
        std::priority_queue<Entry, std::vector<Entry>, std::greater<>> queue;
        for (uint32_t i = 0; i < TIMERS; ++i)
            queue.emplace(due(i), &timers[i]);
        for (; !queue.empty(); queue.pop())
            queue.top().second->Fire();
        Require(s_fired == TIMERS, "firing all timers");
    };
    CompareSpeed("20,000 timers set and fired, against std::priority_queue", 1, ours, rival);
}
