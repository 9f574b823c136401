// Connections to file servers: what goes over the wire, and what a server may not do.
#include "Download/Client/FcSrv.h"
#include "Download/Client/FcInt.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/Peer.h"
#include "Support/TestRoot.h"

#include <gtest/gtest.h>

#include <cstring>
#include <mutex>

namespace
{
using namespace std::string_literals;

std::string Words(std::initializer_list<uint32_t> words)
{
    std::string bytes;
    for (const uint32_t word : words)
        bytes.append(reinterpret_cast<const char*>(&word), sizeof(word));
    return bytes;
}

std::string Message(uint8_t sequence, uint8_t type, const std::string& body = "")
{
    const auto size = static_cast<uint16_t>(4 + body.size());
    return std::string{static_cast<char>(sequence), static_cast<char>(type)} +
           std::string(reinterpret_cast<const char*>(&size), sizeof(size)) + body;
}

std::string Info(uint32_t table, uint32_t program, uint32_t otherProgram = 0)
{
    return Message(0xF1, 2, Words({0, table, program, 0, 0, 0, otherProgram}));
}
const std::string INFO = Info(5001, 5002);
const std::string PREAMBLE = "\1\0\0\0\0"s + Message(0xF1, 0, Words({1, 0, 0}));

std::string Header(uint32_t size, uint32_t transferSize, uint8_t sequence = 0xF1)
{
    return Message(sequence, 5, Words({7, size, transferSize, 0}));
}

// What a server that is in use sends; false when it is to be dropped for that.
bool Accepts(const std::string& stream, bool isSelected = true)
{
    const std::lock_guard guard(g_fcLock);
    FcServer server;
    server.state = FcServerState::ANNOUNCED;
    if (isSelected)
        FcSrvSelect(server);
    FcSrvSendCancel();
    std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(stream.data()), stream.size());
    const bool isAccepted = FcSrvOnData(server, bytes);
    FcSrvDropServer();
    return isAccepted;
}

// A file server that says whatever the test tells it to.
class Server
{
public:
    // Those of the same name belong together. The client must run.
    explicit Server(uint32_t name) : m_peer(0, name + 1)
    {
        ExeAddress address;
        ExeAddrParse(&address, u"127.0.0.1", m_peer.Port());
        address.ip += name << 24;
        FcSrvOnLookup(name, u"", {&address, 1});
        m_connection = m_peer.Accept();
        EXPECT_EQ(Receive(PREAMBLE.size()), PREAMBLE);
    }
    ~Server() { Peer::Close(m_connection); }

    void Send(const std::string& bytes) const { Peer::Send(m_connection, bytes); }
    std::string Receive(size_t size) const { return Peer::Receive(m_connection, size); }

    uint16_t Port() const { return m_peer.Port(); }

    void Announce() const
    {
        Send(INFO);
        while (FcSrvGetState() != FcState::CONNECTED)
            ExeSleep(1);
    }

private:
    Peer m_peer;
    int m_connection;
};

class FcSrv : public testing::Test
{
protected:
    FcSrv()
    {
        FileSetDefaultArchive(m_archive.get());
        FcSrvStart(false);
    }
    ~FcSrv() override
    {
        FcSrvStop();
        m_archive.reset();
        ExeShutdown();
    }

private:
    const TestRoot m_root;
    Owned<HArchive> m_archive{FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE)};
};

void WaitForBytes(uint32_t count)
{
    while (FcSrvGetTransfer().bytes < count)
        ExeSleep(1);
}
}

TEST(FcSrvRules, ServersThatBreakARuleAreDropped)
{
    constexpr uint32_t MOST = 0x3F00000;
    const std::string file = Header(100, 50), many = Message(0xF1, 1, std::string(20000, 'x'));
    const struct
    {
        const char* what;
        std::string stream;
        bool isAccepted;
    } cases[] = {
        {"a notice, the info again, a reply", Message(0xF1, 1, "abcd") + INFO + Message(0xF1, 9), true},
        {"a file that begins", file + Message(0xF1, 6, "some"), true},
        {"the largest file", Header(MOST, MOST), true},
        {"a reply to the cancel", Message(0xF1, 15, Words({7})), true},
        {"one more", Message(0xF1, 15, Words({7})) + Message(0xF1, 15, Words({7})), false},
        {"the next sequence", Message(0xF2, 9) + Message(0xF2, 9) + Message(0xF3, 9), true},
        {"a sequence too far", Message(0xF3, 9), false},
        {"the sequence before", Message(0xF0, 9), false},
        {"many notices", many, false},
        {"the same beside a file", Header(50000, 50000) + Message(0xF1, 6, std::string(30000, 'x')) + many, true},
        {"a short notice", Message(0xF1, 1), false},
        {"a short info", INFO.substr(0, 2) + "\x1F\0"s + INFO.substr(4, 27), false},
        {"another program's version counts", Info(5001, 0, 5002), true},
        {"a table with the id of an older file", Info(4096, 5002), false},
        {"a program that can't be stored", Info(5001, 0x40000000), false},
        {"no program", Info(5001, 0), false},
        {"a short header", Message(0xF1, 5, Words({7, 100, 50})), false},
        {"a short reply to the cancel", Message(0xF1, 15, "abc"), false},
        {"a message of the client's", Message(0xF1, 7, "abcd"), false},
        {"an unknown message", Message(0xF1, 16, "abcdefgh"), false},
        {"data without a file", Message(0xF1, 6, "some"), false},
        {"no data", file + Message(0xF1, 6), false},
        {"data past the file's end", file + Message(0xF1, 6, std::string(51, 'x')), false},
        {"a file within a file", file + file, false},
        {"an empty file", Header(0, 50), false},
        {"a file that takes no bytes", Header(100, 0), false},
        {"too large a file", Header(MOST + 1, 50), false},
        {"too many bytes", Header(100, MOST + 1), false},
        {"a file that nobody wants", file + Message(0xF1, 6, std::string(50, 'x')), false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Accepts(c.stream), c.isAccepted) << c.what;

    EXPECT_TRUE(Accepts(Message(0xF1, 1, "abcd"), false));
    for (const std::string& message : {file, Message(0xF1, 9), Message(0xF1, 15, Words({7}))})
        EXPECT_FALSE(Accepts(message, false)) << "not in use, and sends type " << int{message[1]};
}

// Beside the one in use, it may send only what it was asked for.
TEST_F(FcSrv, ARivalBringsOneFile)
{
    for (const FcRace& race : {FcRace{{FileId{7}}}, FcRace{{FileId{8}}}, FcRace{.file = {FileId{7}}, .isThere = true}})
    {
        const std::lock_guard guard(g_fcLock);
        FcServer server = {.state = FcServerState::ANNOUNCED, .race = race};
        const std::string stream = Header(100, 50);
        std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(stream.data()), stream.size());
        EXPECT_EQ(FcSrvOnData(server, bytes), race.file.version == FileId{7} && !race.isThere);
    }
}

// Each start would else begin with the same server.
TEST_F(FcSrv, WhoGivesUpHasWaitedWhateverHasCome)
{
    const std::lock_guard guard(g_fcLock);
    FcServer server = {.state = FcServerState::ANNOUNCED};
    FcSrvSelect(server);
    FcSrvSetBusy(true);
    server.wait.Pass(20000);
    server.wait.AddData(1000000);
    FcStopWaiting();
    EXPECT_EQ(server.wait.Ms(), 20000u);
    FcSrvSetBusy(false);
    FcSrvDropServer();
}

TEST_F(FcSrv, AsksForFilesAndAcknowledgesThem)
{
    const Server server(0);
    server.Announce();
    FcSrvSetBusy(true);
    const FcWanted wanted[] = {{FileId{7}, FileId{6}}, {FileId{8}, FILE_ID_NONE}};
    EXPECT_TRUE(FcSrvSendRequest(wanted));
    EXPECT_EQ(server.Receive(20), Message(0xF2, 3, Words({7, 6, 8, 0})));

    // The window is 16384 bytes at first.
    server.Send(Header(40000, 40000) + Message(0xF1, 6, std::string(16383, 'x')) + Message(0xF2, 6, "x"));
    EXPECT_EQ(server.Receive(8), Message(0xF3, 7, Words({16384})));

    // By a smaller one, the server would wait already.
    server.Send(Message(0xF3, 6, std::string(1000, 'x')));
    WaitForBytes(17384);
    FcSrvSetWindow(1);
    EXPECT_EQ(server.Receive(20), Message(0xF3, 16, Words({4, 512})) + Message(0xF4, 7, Words({1000})));
    FcSrvSetWindow(1);     // the server knows it

    // What is pending goes out in front of the next request.
    server.Send(Message(0xF4, 6, std::string(100, 'x')));
    WaitForBytes(17484);
    EXPECT_EQ(FcSrvGetTransfer().fileBytesDone, 17484u);
    EXPECT_TRUE(FcSrvSendRequest({wanted, 1}));
    EXPECT_EQ(server.Receive(20), Message(0xF5, 7, Words({100})) + Message(0xF5, 3, Words({7, 6})));
    EXPECT_TRUE(FcSrvSendCancel());
    EXPECT_EQ(server.Receive(4), Message(0xF5, 15));
}

TEST_F(FcSrv, OnlyTheServerInUseStaysConnected)
{
    const Server one(0), other(1);
    other.Announce();
    one.Send(INFO);
    EXPECT_EQ(one.Receive(1), "");
    EXPECT_TRUE(FcSrvSendCancel());
    EXPECT_EQ(other.Receive(4), Message(0xF1, 15));
    EXPECT_EQ(FcSrvGetPort(), other.Port());

    FcSrvDropServer();
    EXPECT_EQ(FcSrvGetState(), FcState::CONNECTING);
    EXPECT_EQ(FcSrvGetPort(), 6112) << "others may listen only there";
    EXPECT_EQ(other.Receive(1), "");
    EXPECT_FALSE(FcSrvSendCancel());
}

// What it has sent may turn out to be of no use only then.
TEST_F(FcSrv, AServerIsLeftAlsoAfterItHasHungUp)
{
    const Server other(1);
    Server(0).Announce();
    while (FcSrvGetState() == FcState::CONNECTED)
        ExeSleep(1);
    EXPECT_TRUE(FcLeaveServer());
}

// Only those that never announced anything are forgotten when their name leads elsewhere.
TEST_F(FcSrv, AServerIsLeftAlsoAfterItHasTakenBackItsProgram)
{
    {
        const Server server(0);
        server.Announce();
        server.Send(Info(5001, 0));
        EXPECT_EQ(server.Receive(1), "");
    }
    ExeSleep(100);     // until its line is gone
    ExeAddress elsewhere;
    ExeAddrParse(&elsewhere, u"127.0.0.9", 1);
    FcSrvOnLookup(0, u"", {&elsewhere, 1});
    EXPECT_TRUE(FcLeaveServer());
}

// Or each start would wait anew for quicker ones that send nothing of use.
TEST_F(FcSrv, BeginsWithTheServerThatWasOfUseAfterOthersHadFailed)
{
    {
        const Server bad(0), alsoBad(1), sound(2);
        for (const Server* server : {&bad, &alsoBad})
        {
            server->Send("no message");
            EXPECT_EQ(server->Receive(1), "");
        }
        sound.Announce();
        FcSrvStop();
    }
    FcSrvStart(false);
    const Server quick(0), sound(2);
    quick.Send(INFO);
    ExeSleep(50);
    sound.Announce();
    EXPECT_EQ(FcSrvGetPort(), sound.Port());
}

TEST_F(FcSrv, BeginsWithAnotherServerThanTheOneThatItHasLeft)
{
    {
        const Server left(0), other(1);
        left.Announce();
        EXPECT_TRUE(FcLeaveServer());
        FcSrvStop();
    }
    FcSrvStart(false);
    const Server quick(0), other(1);
    quick.Send(INFO);
    ExeSleep(50);
    other.Announce();
    EXPECT_EQ(FcSrvGetPort(), other.Port());
}
