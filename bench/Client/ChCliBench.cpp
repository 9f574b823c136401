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
constexpr uint32_t SKILL_USED = 48, MOST_HEALTH = 42;
constexpr uint32_t WOUND = 16, HEALTH_RATE = 44;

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

// The same bookkeeping with what the language brings: handlers by message, and by agent its pools, its record on the map
// and what is shown of it.
class PlainClient
{
public:
    PlainClient()
    {
        for (uint32_t i = 1; i <= AGENTS; ++i)
            m_records[i] = std::make_unique<CharAgentRecord>();
        Take<In::AgentEvent>(
            [this](const In::AgentEvent& in)
            {
                const uint32_t agent = IdNumber(in.agent);
                VitalsApplyKindA(m_vitals[agent], in.kind, in.value);
                if (CharAgentKeepsValue(in.kind))
                    CharAgentSetValue(*m_records.at(agent), in.kind, {}, in.value);
                if (in.kind == MOST_HEALTH)
                    m_shown[agent].SetMaximum(METER_HEALTH, in.value);
                if (in.kind == SKILL_USED)
                    GamePost(SkillUsed{in.agent, SkillId{in.value}});
            });
        Take<In::AgentValue>(
            [this](const In::AgentValue& in)
            {
                const uint32_t agent = IdNumber(in.agent);
                VitalsApplyKindB(m_vitals[agent], in.kind, in.value);
                CharMeter& meter = m_shown[agent].meters[METER_HEALTH];
                if (in.kind == WOUND)
                    meter.Adjust(in.value);
                if (in.kind == HEALTH_RATE)
                    meter.adjustRate = in.value;
            });
    }

    template <uint32_t ID>
    void Receive(const GameIn<ID>& message) const
    {
        m_handlers.at(ID)(&message.messageId);
    }

private:
    template <typename Message, typename Handler>
    void Take(Handler handler)
    {
        m_handlers[Message::ID] = [handler](const uint32_t* record)
        { handler(*reinterpret_cast<const Message*>(record)); };
    }

    std::unordered_map<uint32_t, std::function<void(const uint32_t* record)>> m_handlers;
    std::unordered_map<uint32_t, CharVitals> m_vitals;
    std::unordered_map<uint32_t, std::unique_ptr<CharAgentRecord>> m_records;
    std::unordered_map<uint32_t, CCharData> m_shown;
};

template <typename Side>
void Fight(const Side& side)
{
    for (uint32_t i = 1; i <= AGENTS; ++i)
    {
        const AgentId agent{i};
        side.Receive(In::AgentEvent{.kind = MOST_HEALTH, .agent = agent, .value = 100 + i % 7});
        side.Receive(In::AgentEvent{.kind = SKILL_USED, .agent = agent, .value = i});
        side.Receive(In::AgentValue{.kind = WOUND, .agent = agent, .value = -0.01f});
        side.Receive(In::AgentValue{.kind = HEALTH_RATE, .agent = agent, .value = 0.01f});
    }
}
}

// Each of a thousand uses a skill, is wounded and recovers.
BENCH(AgentEvents)
{
    const Client client;
    const PlainClient plain;
    Fight(client);
    Require(s_posted >= AGENTS, "agents whose skills are told");
    CompareSpeed(
        "1000 agents fight", 1.5, [&] { Fight(client); }, [&] { Fight(plain); });
}
