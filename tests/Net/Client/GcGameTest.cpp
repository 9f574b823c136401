#include "Messages/ConnectionMsg.h"
#include "Messages/ServerResult.h"
#include "Net/Client/NetRun.h"

namespace
{
constexpr uint32_t GAME_CONNECT = 16;

std::vector<uint32_t> s_results;     // of the requests, as they end
std::vector<MsgConn*> s_told;        // what the agents were told

// Enters the game.
class Join : public GcRequest
{
public:
    Join() : GcRequest(GAME_CONNECT | GC_KIND_GAME_CONNECT, GcServer::GAME) {}

    bool Prepare() override
    {
        if (GcGameConnecting())
            return false;
        ExeAddress address;
        ExeAddrParse(&address, u"127.0.0.1", 1);
        GcGameConnect(id, address, {.build = 1, .values = {2, 3, 4}});
        return true;
    }
    void Send() override {}
    void Complete() override { s_results.push_back(result); }
};

class Game : public NetRun
{
protected:
    Game()
    {
        s_results.clear();
        s_told.clear();
        g_gcGameServices.setConnection = [](MsgConn* connection) { s_told.push_back(connection); };
        Do([&] { GcConnInit(server.Port()); });
    }
    ~Game() override
    {
        Do([] { g_gcGameServices = {}; });
    }

    void Request()
    {
        Do([] { GcRequestAdd(std::make_unique<Join>()); });
    }
    void Enter()
    {
        Request();
        EXPECT_EQ(server.Accept().substr(0, 24), std::string("\0\5\x0C\0\1\0\0\0\1\0\0\0\2\0\0\0\3\0\0\0\4\0\0\0", 24));
        server.SendKey();
        EXPECT_TRUE(Ended(GC_SUCCESS));
    }
    bool Ended(uint32_t result)
    {
        const bool ended = Wait([] { return !s_results.empty(); }) && s_results.front() == result;
        s_results.clear();
        return ended;
    }

    Server server{m_keys, MSG_PROTOCOL_GAME};
};
}

// The port is a file server's, of which others need know nothing.
TEST_F(Game, IsFoundOnTheUsualPort)
{
    Peer usual(0, 98, 6112);
    ExeAddress address;
    ExeAddrParse(&address, u"127.0.0.98", 1);
    Do([&] { GcConnConnect(GcServer::GAME, address, std::array<uint8_t, 3>{'g', 'e', 't'}); });
    const int connection = usual.Accept();
    EXPECT_EQ(Peer::Receive(connection, 3), "get");
    Peer::Close(connection);
}

TEST_F(Game, EntersAnswersAndLeaves)
{
    Enter();
    std::string fields;
    for (const uint32_t rate : {0u, 144u})
    {
        static uint32_t s_rate;
        s_rate = rate;
        Do([] { g_gcGameServices.getFrameRate = [] { return s_rate; }; });
        server.Send(In::FrameRateAsked{});
        EXPECT_EQ(server.ReceiveMessage(4, &fields), 0x0Au);
        EXPECT_EQ(fields, Word(rate ? rate : 40));
        Do([] { EXPECT_FALSE(GcGameIsUnheard()) << "a server that never tells"; });
    }

    Do([] { GcGetAccount().latencies = {}; });
    for (const uint32_t ms : {30u, 5001u, 5000u})
        server.Send(In::Latency{.milliseconds = ms});
    EXPECT_TRUE(Wait([] { return GcGetAccount().latencies[0] == 5000 && GcGetAccount().latencies[1] == 30; }));

    // Now that it has told how long answers take, it is expected to do so again.
    Do([] { EXPECT_FALSE(GcGameIsUnheard()); });
    server.Send(In::FrameRateAsked{});
    EXPECT_TRUE(Wait(GcGameIsUnheard));
    server.Send(In::Latency{.milliseconds = 30});
    EXPECT_TRUE(Wait([] { return !GcGameIsUnheard(); }));
    EXPECT_EQ(server.ReceiveMessage(4), 0x0Au);

    // A burst of notices must not fill the memory: an event has the size of its texts.
    server.Send(In::ServerNotice{.value1 = 1, .value2 = 2, .text1 = u"a"});
    EXPECT_TRUE(HasEvent(GcEvent::TEXTS_NOTICE, Word(1) + Word(2) + Word(true) + std::string("a\0\0\0\0\0", 6)));

    Do(
        []
        {
            GcGameLeave();
            GcGameLeave();
        });
    EXPECT_EQ(server.ReceiveMessage(0), 0x08u);

    // It could else lead the player back, so that he never gets out.
    server.Send(In::ServerNotice{.value1 = 3, .text1 = u"Stay"});

    // The next map's server is entered when this connection has ended, and a server that doesn't end it is left alone.
    Request();
    EXPECT_EQ(server.Receive(1), "") << "once is enough";
    EXPECT_TRUE(HasEvent(GcEvent::GAME_CLOSED, Word(GC_GAME_GIVEN_UP)));
    Do([&] { EXPECT_EQ(std::ranges::count(m_events, GcEvent::TEXTS_NOTICE, &Event::code), 1); });
    server.Accept();
    server.SendKey();
    EXPECT_TRUE(Ended(GC_SUCCESS));
    EXPECT_EQ(s_told.size(), 3u);
}

// What a server had said by then may take minutes to work through.
TEST_F(Game, HearsNothingMoreOnceThePlayerHasLeft)
{
    static constexpr uint32_t ASKED = 10'000;     // for a millisecond each
    static uint32_t s_answered;
    s_answered = 0;
    Enter();
    Do(
        []
        {
            g_gcGameServices.getFrameRate = []
            {
                ExeSleep(1);
                return ++s_answered;
            };
        });
    for (uint32_t i = 0; i < ASKED; ++i)
        server.Send(In::FrameRateAsked{});
    Do(GcGameLeave);
    EXPECT_TRUE(HasEvent(GcEvent::GAME_CLOSED, Word(GC_GAME_GIVEN_UP)));
    Do([] { EXPECT_LT(s_answered, ASKED); });
}

TEST_F(Game, TellsWhyItEnded)
{
    // No server gives up for the player, who would be told of nothing.
    for (const auto& [code, result] : {std::pair(11u, 11u), std::pair(GC_CANCELLED, uint32_t{RESULT_IMPOSSIBLE})})
    {
        Request();
        server.Accept();
        server.SendRaw("\2\6" + Word(code));
        EXPECT_TRUE(Ended(result));
    }
    Request();
    server.Accept();
    server.Close();
    EXPECT_TRUE(Ended(GC_GAME_CLOSED));
    Do(
        [&] {
            EXPECT_TRUE(std::ranges::none_of(m_events, [](auto& event) { return event.code == GcEvent::GAME_CLOSED; }));
        });

    Enter();
    server.Send(In::ServerError{.code = 23});
    EXPECT_TRUE(HasEvent(GcEvent::GAME_CLOSED, Word(23)));
    Enter();
    server.SendRaw("\xFF");
    server.Close();
    EXPECT_TRUE(HasEvent(GcEvent::GAME_CLOSED, Word(GC_GAME_CLOSED)));

    // A game server that can't be reached says nothing about the authentication server.
    ExeAddress lastGood;
    ExeAddrParse(&lastGood, u"127.0.0.1", 4);
    Do([&] { GcConnSaveLastAddress(lastGood); });
    server.StopListening();
    Request();
    EXPECT_TRUE(Ended(GC_GAME_CONNECT_FAILED));
    Do([&] { EXPECT_FALSE(ExeAddrCompare(GcConnLoadLastAddress(), lastGood)); });
}
