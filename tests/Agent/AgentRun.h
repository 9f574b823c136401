// A store of agents that hears a server.
#pragma once

#include "Engine/Agent/agint.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Net/TestClock.h"

#include <gtest/gtest.h>

#include <string>

class AgentRun : public testing::Test
{
protected:
    static constexpr AgentId AGENT{7}, OTHER{9};

    explicit AgentRun(bool hasMap = true)
    {
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        if (hasMap)
            AgSetMapBounds({0, 0, 20000, 20000});
        AgRegisterAgentType(AgentType::CHARACTER, [](AgentId, uint32_t)
                            { return AgMade{.proc = [](const AgNotice& notice) { Hear(notice); }}; });
        s_heard.clear();
    }
    ~AgentRun() override
    {
        g_agGround = {};
        MsgChannelRelease(m_channel);
        GcGameUnregister();
    }

    template <uint32_t ID>
    void Receive(const GameIn<ID>& message)
    {
        ReceiveRecord(&message.messageId);
    }
    void ReceiveRecord(const uint32_t* record) { EXPECT_TRUE(m_channel->Incoming(*record)->handler(record, nullptr)); }

    // One that stands, as servers send it.
    static In::AgentSpawn Standing(AgentId agent, const PathPos& place, uint32_t flags = 0)
    {
        return {.agent = agent,
                .type = 1,
                .flags = flags,
                .place = place,
                .facing = {1, 0},
                .facingMode = 1,
                .speed = 100,
                .speedFactor = 1,
                .radius = 20,
                .groupRadius = 20,
                .baseTime = AgGetServerTime(),
                .goal = AG_NOWHERE,
                .leg = AG_NOWHERE};
    }

    // Both clocks, in frames.
    void Pass(TimeMs milliseconds)
    {
        for (TimeMs step = 0; milliseconds; milliseconds -= step)
        {
            step = std::min<TimeMs>(milliseconds, 50);
            Receive(In::ClockStep{.milliseconds = step});
            AgAdvanceTime(step);
        }
    }

    static AgAgent& Server(AgentId agent) { return *AgGetContext()->server.Find(agent); }
    static AgAgent& Shown(AgentId agent) { return *AgGetContext()->shown.Find(agent); }

    // What was told since the last call, as kind:agent:other:value.
    static std::string Heard() { return std::exchange(s_heard, ""); }

private:
    static void Hear(const AgNotice& notice)
    {
        for (const uint32_t part : {static_cast<uint32_t>(notice.kind), IdNumber(notice.agent), IdNumber(notice.other)})
            s_heard += std::to_string(part) + ":";
        s_heard += std::to_string(notice.value) + " ";
    }

    static inline std::string s_heard;
    TestClock m_clock{1000};
    MsgChannel* m_channel;
};
