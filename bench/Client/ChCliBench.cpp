#include "Client/Character/ChCliInt.h"
#include "Net/Client/GcGameCmd.h"
#include "Support/Figure.h"

#include <unordered_map>

namespace
{
constexpr uint32_t AGENTS = 1000;
constexpr uint32_t SKILL_USED = 48, MOST_HEALTH = 42;
constexpr uint32_t WOUND = 16, HEALTH_RATE = 44;

uint32_t s_posted;

// The server's side of the line, and the time that it tells.
class Client
{
public:
    Client()
    {
        PropSetContext(m_context);
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        GameSetPostProc([](const FrType&, void*) { ++s_posted; });
    }
    ~Client()
    {
        GameSetPostProc(nullptr);
        MsgChannelRelease(m_channel);
        GcGameUnregister();
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }
    template <uint32_t ID>
    void Receive(const GameIn<ID>& message) const
    {
        m_channel->Incoming(ID)->handler(&message.messageId, nullptr);
    }

private:
    PropContext* m_context = PropContextCreate(PROP_INTERACTIVE);
    MsgChannel* m_channel;
};

// The same bookkeeping with what the language brings: pools, and what is shown of them.
struct PlainClient
{
    struct Shown
    {
        float fraction = 1, rate = 0;
        uint32_t most = 0;
    };
    std::unordered_map<uint32_t, CharVitals> vitals;
    std::unordered_map<uint32_t, Shown> shown;

    void SetMost(uint32_t agent, uint32_t value)
    {
        VitalsApplyKindA(vitals[agent], MOST_HEALTH, value);
        shown[agent].most = value;
    }
    void Wound(uint32_t agent, float change)
    {
        VitalsApplyKindB(vitals[agent], WOUND, change);
        shown[agent].fraction = std::clamp(shown[agent].fraction + change, 0.0f, 1.0f);
    }
    void SetRate(uint32_t agent, float rate)
    {
        VitalsApplyKindB(vitals[agent], HEALTH_RATE, rate);
        shown[agent].rate = rate;
    }
    void UseSkill(uint32_t agent, uint32_t skill)
    {
        VitalsApplyKindA(vitals[agent], SKILL_USED, skill);
        GamePost(SkillUsed{AgentId{agent}, SkillId{skill}});
    }
};
}

// A fight of a thousand: each uses a skill, is wounded and recovers.
BENCH(AgentEvents)
{
    Client client;
    const auto ours = [&]
    {
        for (uint32_t i = 1; i <= AGENTS; ++i)
        {
            const AgentId agent{i};
            client.Receive(In::AgentEvent{.kind = MOST_HEALTH, .agent = agent, .value = 100 + i % 7});
            client.Receive(In::AgentEvent{.kind = SKILL_USED, .agent = agent, .value = i});
            client.Receive(In::AgentValue{.kind = WOUND, .agent = agent, .value = -0.01f});
            client.Receive(In::AgentValue{.kind = HEALTH_RATE, .agent = agent, .value = 0.01f});
        }
    };
    PlainClient plain;
    const auto rival = [&]
    {
        for (uint32_t i = 1; i <= AGENTS; ++i)
        {
            plain.SetMost(i, 100 + i % 7);
            plain.UseSkill(i, i);
            plain.Wound(i, -0.01f);
            plain.SetRate(i, 0.01f);
        }
    };
    ours();
    Require(s_posted >= AGENTS, "agents whose skills are told");
    CompareSpeed("1000 agents fight", 1.5, ours, rival);
}
