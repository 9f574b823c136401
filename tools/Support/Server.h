// The game server, played by a board or a test: what it says reaches the client modules, which tell the windows.
//
//     GameServer server;
//     server.Enter(InstanceKind::FIELD);
//     server.Say(In::ClockMessage{...});     // names and fields: data/messages/game.txt
//     EXPECT_EQ(server.Sent<Out::DialogAnswer>().answer, 7u);
#pragma once

#include "Client/Mission/MsCli.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/Client/Groups/GameMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Text/Rules/AgTimer.h"

#include <cstring>
#include <string>
#include <vector>

class GameServer
{
public:
    GameServer()
    {
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        AgTimerUseSet(&m_clock);
        s_sent.clear();
        GameSetSendProc([](uint32_t size, const uint32_t* record)
                        { s_sent.emplace_back(reinterpret_cast<const char*>(record), size); });
    }
    GameServer(const GameServer&) = delete;
    GameServer& operator=(const GameServer&) = delete;
    ~GameServer()
    {
        GameSetSendProc(nullptr);
        AgTimerUseSet(nullptr);
        MsgChannelRelease(m_channel);
        GcGameUnregister();
    }

    // False when the client would leave such a server.
    template <uint32_t ID>
    bool Say(const GameIn<ID>& message)
    {
        return m_channel->Incoming(ID)->handler(&message.messageId, nullptr);
    }

    // The player comes to a map.
    void Enter(InstanceKind kind, MapId map = MapId(2), PlayerId player = PlayerId(1))
    {
        Say(In::InstanceInfo{.instance = {.player = player, .map = map, .kind = uint32_t(kind)}});
    }

    // How often the client has sent such a message, and the last one; an empty one when it hasn't.
    template <typename Message>
    static size_t CountSent()
    {
        size_t count = 0;
        for (const std::string& record : s_sent)
            count += IsA<Message>(record);
        return count;
    }
    template <typename Message>
    static Message Sent()
    {
        Message message{};
        for (const std::string& record : s_sent)
            if (IsA<Message>(record))
                std::memcpy(static_cast<void*>(&message), record.data(), sizeof message);
        return message;
    }
    static void ForgetSent() { s_sent.clear(); }

private:
    template <typename Message>
    static bool IsA(const std::string& record)
    {
        return record.size() == sizeof(Message) && *reinterpret_cast<const uint32_t*>(record.data()) == Message::ID;
    }

    static inline std::vector<std::string> s_sent;
    MsgChannel* m_channel;
    AgTimerSet m_clock;
};
