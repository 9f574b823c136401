#include "Net/Client/NetRun.h"

#include <thread>

namespace
{
std::string s_told;        // what the player heard of
uint32_t s_left = 0;       // requests to make
bool s_isSlow = false;     // the game: what a server does between two frames is over when the next one begins

// Asks the server, and when it has the answer asks again.
class Question : public GcRequest
{
public:
    Question() : GcRequest(36) {}
    void Send() override { GcAuthSend(AuthOut::STORE_PLAIN, id); }
    void Complete() override
    {
        s_told += std::to_string(result) + " ";
        if (!--s_left)
            return EvtPostQuit();
        GcRequestAdd(std::make_unique<Question>());
    }
};

void Start(const EvtInfo&, const void*)
{
    s_told.clear();
    s_left = 3;
    EvtRegisterHandler(
        EvtType::FRAME,
        [](const EvtInfo&, const void*)
        {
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
    GcConnInit(1);
    GcSrvRegister();
    GcAuthEnsure();
    GcRequestAdd(std::make_unique<Question>());
}

void RunToItsEnd()
{
    ExeRun();
    ExeShutdown();
    EvtShutdown();
}

uint32_t ReceiveQuestion(Server& server)
{
    EXPECT_TRUE(server.Next(AuthOut::STORE_PLAIN));
    return server.Word(1);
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
                server.Send(AuthDone{.request = ReceiveQuestion(server), .result = 5});
                if (!isSlow)
                    ReceiveQuestion(server);
                server.Close();
                server.Greet({.region = 4});
                server.Send(AuthDone{.request = ReceiveQuestion(server)});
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
