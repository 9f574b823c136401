#include "Net/Client/NetRun.h"

#include <thread>

namespace
{
std::string s_told;      // what the player heard of
uint32_t s_left = 0;     // requests to make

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
        EvtType::FRAME, [](const EvtInfo&, const void*) { GcFlushSends(); }, 0);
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
}

// The recording holds what the server sent, enciphered: a replay agrees on the same key and needs no server.
TEST(GcReplay, TellsWhatTheServerToldThen)
{
    const TestRoot root;
    const ServerKeys keys(root);
    const HArchive archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
    FileSetDefaultArchive(archive);

    Server server(keys, MSG_PROTOCOL_AUTH);
    server.UseForClient();
    std::thread answers(
        [&]
        {
            server.Greet({.region = 4});
            server.Send(AuthDone{.request = ReceiveQuestion(server), .result = 5});
            ReceiveQuestion(server);
            server.Close();
            server.Greet({.region = 4});
            server.Send(AuthDone{.request = ReceiveQuestion(server)});
        });
    EvtRun(Start, 0, nullptr, u"C:\\record");
    RunToItsEnd();
    answers.join();
    const std::string told = s_told;
    EXPECT_TRUE(told == "5 58 0 " || told == "5 7 0 ") << told;

    server.StopListening();
    EvtRunPlayback(Start, u"C:\\record");
    RunToItsEnd();
    EXPECT_EQ(s_told, told);
    HandleClose(archive);
}
