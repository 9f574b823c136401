// The client modules as they run, with the test in place of the server and of the windows: it gives messages, reads what was
// sent, and hears events.
#pragma once

#include "Client/ClientModule.h"
#include "Messages/Game.h"
#include "Net/Client/GcGameCmd.h"
#include "Net/TestClock.h"
#include "Text/Rules/AgTimer.h"

#include <gtest/gtest.h>

#include <map>
#include <string>
#include <vector>

// Copies of the events of a type. Texts and records that they point to are gone by then.
class Heard
{
public:
    using Proc = void (*)(const void* event);     // null: forget them

    template <typename Event>
    static std::vector<Event> Take()
    {
        (void)KNOWN<Event>;
        return std::exchange(s_copies<Event>, {});
    }

    // The names of all events since the last call, in their order.
    static std::string TakeNames() { return std::exchange(s_names, {}); }

    // Who answers questions of the type, until the test ends.
    template <typename Event>
    static void Answer(void (*answer)(Event& question))
    {
        s_answer<Event> = answer;
        Answers()[&FR_TYPE<Event>] = [](void* event) { s_answer<Event>(*static_cast<Event*>(event)); };
    }

    static void Post(const FrType& type, void* event)
    {
        if (const auto answer = Answers().find(&type); answer != Answers().end())
            answer->second(event);
        s_names += s_names.empty() ? type.name : std::string(" ") + type.name;
        if (const auto proc = Procs().find(&type); proc != Procs().end())
            proc->second(event);
    }
    static void Forget()
    {
        s_names.clear();
        for (const auto& [type, proc] : Procs())
            proc(nullptr);
    }

    static void ForgetAnswers() { Answers().clear(); }

private:
    static std::map<const FrType*, void (*)(void* event)>& Answers()
    {
        static std::map<const FrType*, void (*)(void* event)> answers;
        return answers;
    }
    template <typename Event>
    static inline void (*s_answer)(Event& question) = nullptr;

    static std::map<const FrType*, Proc>& Procs()
    {
        static std::map<const FrType*, Proc> procs;
        return procs;
    }
    template <typename Event>
    static void Copy(const void* event)
    {
        if (event)
            s_copies<Event>.push_back(*static_cast<const Event*>(event));
        else
            s_copies<Event>.clear();
    }

    static inline std::string s_names;
    template <typename Event>
    static inline std::vector<Event> s_copies;
    template <typename Event>
    static inline const bool KNOWN = Procs().emplace(&FR_TYPE<Event>, Copy<Event>).second;
};

class ClientRun : public testing::Test
{
protected:
    ClientRun()
    {
        GcGameRegister();
        m_channel = MsgChannelAcquire(MSG_PROTOCOL_GAME, MsgSide::OWN);
        AgTimerUseSet(&m_serverClock);
        Heard::Forget();
        GameSetPostProc(Heard::Post);
        s_sent.clear();
        GameSetSendProc([](uint32_t size, const uint32_t* record)
                        { s_sent.emplace_back(reinterpret_cast<const char*>(record), size); });
    }
    ~ClientRun() override
    {
        GameSetSendProc(nullptr);
        GameSetPostProc(nullptr);
        Heard::ForgetAnswers();
        AgTimerUseSet(nullptr);
        MsgChannelRelease(m_channel);
        GcGameUnregister();
    }

    // No message of a server breaks the connection.
    template <uint32_t ID>
    void Receive(const GameIn<ID>& message)
    {
        EXPECT_TRUE(m_channel->Incoming(ID)->handler(&message.messageId, nullptr));
    }

    // What a test wrote down that the client should have posted since the last call.
    static std::string Events() { return Heard::TakeNames(); }
    template <typename Event>
    static std::vector<Event> Events()
    {
        return Heard::Take<Event>();
    }

    // The next message that was sent, which must be of this kind.
    template <typename Message>
    static Message Sent()
    {
        Message message{};
        if (s_sent.empty() || s_sent.front().size() != sizeof message ||
            *reinterpret_cast<const uint32_t*>(s_sent.front().data()) != Message::ID)
        {
            ADD_FAILURE() << "message " << Message::ID << " wasn't sent next";
            return message;
        }
        std::memcpy(static_cast<void*>(&message), s_sent.front().data(), sizeof message);
        s_sent.erase(s_sent.begin());
        return message;
    }
    static bool IsAnythingSent() { return !s_sent.empty(); }
    template <typename Message>
    static bool IsNext()
    {
        return IsAnythingSent() && *reinterpret_cast<const uint32_t*>(s_sent.front().data()) == Message::ID;
    }
    static void ForgetSent() { s_sent.clear(); }

    // All messages that the client knows.
    MsgChannel& Channel() const { return *m_channel; }

    // The player comes to a map: 0 is a town, 1 a place where one fights.
    void Enter(uint32_t kind, PlayerId player = PlayerId(1), MapId map = MapId(2))
    {
        Receive(In::InstanceInfo{.instance = {.player = player, .map = map, .kind = kind}});
    }

    TestClock m_clock{1000};
    AgTimerSet m_serverClock;

private:
    static inline std::vector<std::string> s_sent;
    MsgChannel* m_channel;
};

// A coded string that names a text, as servers send them.
inline std::u16string Coded(TextId text)
{
    return std::u16string(TextEncodeString(text));
}
