#include "AgentView/AvCharInt.h"
#include "Base/rtl/Time.h"
#include "Client/Character/ChCliInt.h"
#include "Messages/AgentMsg.h"
#include "ServerSide.h"
#include "Support/Figure.h"

#include <functional>
#include <unordered_map>

namespace
{
constexpr uint32_t AGENTS = 1000;
using enum AgentEventKind;

uint32_t s_posted;

// Everybody stands on the map.
class Client : public ServerSide
{
public:
    Client()
    {
        TimeSetVirtual(1, TIME_EPOCH_FILE_TIME);
        AgSetMapBounds({0, 0, 20000, 20000});
        for (uint32_t i = 1; i <= AGENTS; ++i)
            Receive(In::AgentSpawn{.agent = AgentId{i},
                                   .type = static_cast<uint32_t>(AgentType::CHARACTER),
                                   .place = PathPos{1000 + 100.0f * static_cast<float>(i % 100), 1000},
                                   .facing = {1, 0},
                                   .facingMode = 1,
                                   .speed = 288,
                                   .speedFactor = 1,
                                   .radius = 12,
                                   .groupRadius = 12});
        Require(CharAgentFind(AgentId{AGENTS}) != nullptr, "agents on the map");
        GameSetPostProc([](const FrType&, void*) { ++s_posted; });
    }
    ~Client() { GameSetPostProc(nullptr); }
};

// The same bookkeeping with what the language brings, and all of an agent in one place. For each message both sides find its handler, find what is kept of the
// agent, refuse what can't be, bring its pools up to date, change the meters that windows ask for, and look whether somebody
// sees it happen; or they post the event. Pools, meters and events are the same code.
class PlainClient
{
public:
    PlainClient()
    {
        for (uint32_t i = 1; i <= AGENTS; ++i)
            m_agents[i].record = std::make_unique<CharAgentRecord>();
        Take<In::AgentEvent>(
            [this](const In::AgentEvent& in)
            {
                const uint32_t agent = IdNumber(in.agent);
                if (agent >= AGENTS_MOST || (in.eventKind == SKILL_USED && in.value >= SKILL_COUNT))
                    return;
                Agent& known = m_agents[agent];
                VitalsApplyKindA(known.vitals, in.eventKind, in.value);
                if (CharAgentKeepsValue(in.eventKind))
                    CharAgentSetValue(*known.record, in.eventKind, {}, in.value);
                if (in.eventKind == MOST_HEALTH)
                {
                    known.shown.SetMaximum(METER_HEALTH, in.value);
                    Show(known, EvMeterMax{METER_HEALTH, in.value});
                }
                if (in.eventKind == SKILL_USED)
                    GamePost(SkillUsed{in.agent, SkillId{in.value}});
            });
        Take<In::AgentValue>(
            [this](const In::AgentValue& in)
            {
                const uint32_t agent = IdNumber(in.agent);
                if (agent >= AGENTS_MOST || !std::isfinite(in.value))
                    return;
                Agent& known = m_agents[agent];
                VitalsApplyKindB(known.vitals, in.eventKind, in.value);
                CharMeter& meter = known.shown.meters[METER_HEALTH];
                if (in.eventKind == WOUND)
                    Show(known, EvHealth{{}, in.value, meter.Adjust(in.value), 0, 0});
                if (in.eventKind == HEALTH_RATE)
                {
                    meter.adjustRate = in.value;
                    Show(known, EvMeterRate{METER_HEALTH, in.value});
                }
            });
    }

    template <uint32_t ID>
    void Receive(const GameIn<ID>& message) const
    {
        m_handlers.at(ID)(&message.messageId);
    }

private:
    struct Agent
    {
        CharVitals vitals;
        std::unique_ptr<CharAgentRecord> record;
        CCharData shown;
        CharView* view = nullptr;     // nobody is in sight, on either side
    };

    template <typename Event>
    static void Show(const Agent& agent, const Event& event)
    {
        if (agent.view)
            agent.view->QueueEvent(event);
    }

    template <typename Message, typename Handler>
    void Take(Handler handler)
    {
        m_handlers[Message::ID] = [handler](const uint32_t* record)
        { handler(*reinterpret_cast<const Message*>(record)); };
    }

    std::unordered_map<uint32_t, std::function<void(const uint32_t* record)>> m_handlers;
    std::unordered_map<uint32_t, Agent> m_agents;
};

// What the connection has made of the bytes of the server: both sides take the same records.
struct Deeds
{
    In::AgentEvent health, skill;
    In::AgentValue wound, recovery;
};
std::vector<Deeds> MakeFight()
{
    std::vector<Deeds> fight;
    for (uint32_t i = 1; i <= AGENTS; ++i)
        fight.push_back({{.eventKind = MOST_HEALTH, .agent = AgentId{i}, .value = 100 + i % 7},
                         {.eventKind = SKILL_USED, .agent = AgentId{i}, .value = i},
                         {.eventKind = WOUND, .agent = AgentId{i}, .value = -0.01f},
                         {.eventKind = HEALTH_RATE, .agent = AgentId{i}, .value = 0.01f}});
    return fight;
}

template <typename Side>
void Fight(const Side& side, std::span<const Deeds> fight)
{
    for (const Deeds& deeds : fight)
    {
        side.Receive(deeds.health);
        side.Receive(deeds.skill);
        side.Receive(deeds.wound);
        side.Receive(deeds.recovery);
    }
}
}

// Each of a thousand uses a skill, is wounded and recovers.
BENCH(AgentEvents)
{
    const Client client;
    const PlainClient plain;
    const std::vector<Deeds> fight = MakeFight();
    Fight(client, fight);
    Require(s_posted >= AGENTS, "agents whose skills are told");
    CompareSpeed(
        "1000 agents fight", 1.5, [&] { Fight(client, fight); }, [&] { Fight(plain, fight); });
}
