#include "Net/Client/NetRun.h"

#include <thread>

namespace
{
std::string s_told;      // what the player heard of
uint32_t s_left = 0;     // requests to make
uint32_t s_frame = 0;
uint16_t s_gamePort = 0;     // of the server that the player joins again and again; else he asks questions
bool s_isSlow = false;       // the game: what a server does between two frames is over when the next one begins

// Asks the server, and when it has the answer asks again.
class Question : public GcRequest
{
public:
    Question() : GcRequest(36) {}
    void Send() override { GcAuthSend(Out::AuthStorePlain{.request = id}); }
    void Complete() override
    {
        s_told += std::to_string(result) + " ";
        if (!--s_left)
            return EvtPostQuit();
        GcRequestAdd(std::make_unique<Question>());
    }
};

// Enters the game, and tells in which frame it could begin.
class Join : public GcRequest
{
public:
    Join() : GcRequest(16, GcServer::GAME) {}
    bool Prepare() override
    {
        if (GcGameConnecting())
            return false;
        s_told += std::to_string(s_frame) + " ";
        ExeAddress address;
        ExeAddrParse(&address, u"127.0.0.1", 1);
        GcGameConnect(id, address, {});
        return true;
    }
    void Send() override {}
    void Complete() override
    {
        if (!--s_left)
            EvtPostQuit();
    }
};

void Start(const EvtInfo&, const void*)
{
    s_told.clear();
    s_left = 3;
    s_frame = 0;
    EvtRegisterHandler(
        EvtType::FRAME,
        [](const EvtInfo&, const void*)
        {
            ++s_frame;
            GcFlushSends();
            if (s_isSlow)
                ExeSleep(50);
        },
        0);
    EvtRegisterHandler(
        EvtType::QUIT,
        [](const EvtInfo&, const void*)
        {
            GcRequestDestroyAll();
            GcSrvCloseAll();
            GcConnShutdown();
            GcSrvDestroyAll();
            GcConnWaitIdle();
            GcAuthUnregister();
        },
        0);
    GcAuthRegister();
    GcGameRegister();
    GcConnInit(s_gamePort);
    GcSrvRegister();
    GcAuthEnsure();
    if (!s_gamePort)
        return GcRequestAdd(std::make_unique<Question>());
    for (uint32_t i = 0; i < 3; ++i)
        GcRequestAdd(std::make_unique<Join>());
}

void RunToItsEnd()
{
    ExeRun();
    ExeShutdown();
    EvtShutdown();
}

uint32_t ReceiveQuestion(Server& server)
{
    EXPECT_TRUE(server.Next<Out::AuthStorePlain>());
    return server.Request();
}

class GcReplay : public testing::Test
{
protected:
    GcReplay() { FileSetDefaultArchive(m_archive); }
    ~GcReplay() override { HandleClose(m_archive); }

    static std::string Record()
    {
        EvtRun(Start, 0, nullptr, u"C:\\record");
        RunToItsEnd();
        return s_told;
    }
    static std::string Replay()
    {
        s_told.clear();     // of the recorded run
        EvtRunPlayback(Start, u"C:\\record");
        RunToItsEnd();
        return s_told;
    }

    const TestRoot m_root;
    const ServerKeys m_keys{m_root};

private:
    const HArchive m_archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
};
}

// The recording holds what the server sent, enciphered: a replay agrees on the same key and needs no server.
TEST_F(GcReplay, TellsWhatTheServerToldThen)
{
    for (const bool isSlow : {false, true})
    {
        s_isSlow = isSlow;
        Server server(m_keys, MSG_PROTOCOL_AUTH);
        server.UseForClient();
        std::thread answers(
            [&]
            {
                server.Greet({.region = 4});
                server.Send(In::AuthDone{.request = ReceiveQuestion(server), .result = 5});
                if (!isSlow)
                    ReceiveQuestion(server);
                server.Close();
                server.Greet({.region = 4});
                server.Send(In::AuthDone{.request = ReceiveQuestion(server)});
            });
        EXPECT_EQ(Record(), "5 58 0 ");
        answers.join();
        server.StopListening();
        EXPECT_EQ(Replay(), "5 58 0 ");
    }
    s_isSlow = false;
}

// The settings name no domain.
TEST_F(GcReplay, TellsThatThereWasNoServer)
{
    EXPECT_EQ(Record(), "26 26 26 ");
    EXPECT_EQ(Replay(), "26 26 26 ");
}

// Each game connection waits until the one before has ended.
TEST_F(GcReplay, GoesOnInTheSameFrames)
{
    Server server(m_keys, MSG_PROTOCOL_GAME);
    s_gamePort = server.Port();
    std::thread answers(
        [&]
        {
            for (int i = 0; i < 3; ++i)
            {
                server.Accept();     // closes the connection before
                server.SendKey();
            }
        });
    const std::string told = Record();
    answers.join();
    EXPECT_EQ(Replay(), told);
    s_gamePort = 0;
}
