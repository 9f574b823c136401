#include "Platform/Exe/ExeSocket.h"

#include "Platform/Exe/ExeThread.h"
#include "Support/ChildProcess.h"
#include "Support/Peer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <fstream>
#include <map>
#include <mutex>
#include <string>
#include <thread>

#include <sched.h>
#include <unistd.h>

namespace
{
using namespace std::chrono_literals;

// What the socket thread told of one connection, by its connect parameter.
struct Connection
{
    W9xSocketRec* socket = nullptr;
    bool failed = false;
    int closed = 0;
    std::string received;
    uint8_t initialByte = 0;
    uint32_t leave = 0;     // bytes that stay unconsumed each time
    int pieces = 0;
    bool refuses = false;     // any more than the first
};

std::mutex s_lock;
std::condition_variable s_news;
std::map<uintptr_t, Connection> s_connections;

bool Notify(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* user)
{
    std::lock_guard guard(s_lock);
    if (notice == SocketNotice::CONNECTED || notice == SocketNotice::CONNECT_FAILED)
        *user = info->connectParameter;
    Connection& connection = s_connections[*user];
    switch (notice)
    {
    case SocketNotice::CONNECTED:
        connection.socket = socket;
        connection.initialByte = info->initialByte;
        break;
    case SocketNotice::CONNECT_FAILED:
        EXPECT_EQ(socket, nullptr);
        connection.failed = true;
        break;
    case SocketNotice::CLOSED:
        ++connection.closed;
        break;
    case SocketNotice::DATA:
        ++connection.pieces;
        info->consumed = info->size - std::min(connection.leave, info->size);
        connection.received.append(reinterpret_cast<const char*>(info->data), info->consumed);
        break;
    }
    s_news.notify_all();
    return notice != SocketNotice::DATA || !connection.refuses;
}

class ExeSocket : public testing::Test
{
protected:
    void SetUp() override { s_connections.clear(); }
    void TearDown() override
    {
        for (auto& [key, connection] : s_connections)
            if (connection.closed)
                SocketDestroy(connection.socket);
        ExeShutdown();
    }

    template <typename Condition>
    static bool Wait(Condition condition)
    {
        std::unique_lock lock(s_lock);
        return s_news.wait_for(lock, 20s, condition);
    }
    static ExeAddress Local(uint16_t port)
    {
        ExeAddress address;
        EXPECT_TRUE(ExeAddrParse(&address, u"127.0.0.1", port));
        return address;
    }
    static uint32_t Connect(uint16_t port, uintptr_t key, std::string_view initial = {})
    {
        uint32_t id = 0;
        SocketConnect(&id, Local(port), Notify, key, initial.data(), static_cast<uint32_t>(initial.size()), 65535,
                      65535);
        return id;
    }
    static bool WaitConnected(uintptr_t key)
    {
        return Wait([=] { return s_connections[key].socket != nullptr; });
    }
    static bool WaitClosed(uintptr_t key)
    {
        return Wait([=] { return s_connections[key].closed > 0; });
    }
    static std::string Pattern(size_t size)
    {
        std::string bytes(size, '\0');
        uint32_t state = 1;
        for (char& byte : bytes)
            byte = static_cast<char>((state = state * 1664525 + 1013904223) >> 24);
        return bytes;
    }
};
}     // namespace

TEST_F(ExeSocket, SendsInitialDataFirstAndKeepsEveryByteInOrder)
{
    Peer peer(16384);
    Connect(peer.Port(), 1, "preamble");
    const int other = peer.Accept();
    ASSERT_TRUE(WaitConnected(1));
    EXPECT_EQ(s_connections[1].initialByte, 'p');

    // Far more than the system takes at once, to a peer that doesn't read yet.
    const std::string data = Pattern(3'000'000);
    for (size_t at = 0; at < data.size(); at += 1000)
        ASSERT_TRUE(SocketSend(s_connections[1].socket, data.data() + at, 1000));

    // Nobody else waits for it.
    Peer brisk;
    Connect(brisk.Port(), 2);
    const int second = brisk.Accept();
    ASSERT_TRUE(WaitConnected(2));
    ASSERT_TRUE(SocketSend(s_connections[2].socket, "ask", 3));
    EXPECT_EQ(Peer::Receive(second, 3), "ask");
    Peer::Send(second, "answer");
    EXPECT_TRUE(Wait([] { return s_connections[2].received == "answer"; }));
    Peer::Close(second);
    ASSERT_TRUE(WaitClosed(2));

    EXPECT_EQ(Peer::Receive(other, 8), "preamble");
    EXPECT_TRUE(Peer::Receive(other, data.size()) == data);
    Peer::Close(other);
    EXPECT_TRUE(WaitClosed(1));
    EXPECT_FALSE(SocketSend(s_connections[1].socket, "x", 1));
}

TEST_F(ExeSocket, ReceivesWhatAPeerSendsInDropsAndThenHalfCloses)
{
    Peer peer;
    Connect(peer.Port(), 1);
    const int other = peer.Accept();
    ASSERT_TRUE(WaitConnected(1));
    const std::string drops = Pattern(500), flood = Pattern(700'000);
    for (const char& byte : drops)
        Peer::Send(other, {&byte, 1});
    Peer::Send(other, flood);
    Peer::CloseSending(other);
    ASSERT_TRUE(WaitClosed(1));
    EXPECT_TRUE(s_connections[1].received == drops + flood);
    EXPECT_EQ(s_connections[1].closed, 1);
    Peer::Close(other);
}

TEST_F(ExeSocket, HandsNothingOnAfterARefusal)
{
    Peer peer;
    s_connections[1].refuses = true;
    Connect(peer.Port(), 1);
    const int other = peer.Accept();
    ASSERT_TRUE(WaitConnected(1));
    Peer::Send(other, Pattern(700'000));
    Peer::Close(other);
    ASSERT_TRUE(WaitClosed(1));
    EXPECT_EQ(s_connections[1].pieces, 1);
}

TEST_F(ExeSocket, OffersUnconsumedBytesAgainAndClosesWhenNobodyTakesThem)
{
    Peer peer;
    s_connections[1].leave = 3;
    Connect(peer.Port(), 1);
    const int other = peer.Accept();
    ASSERT_TRUE(WaitConnected(1));
    Peer::Send(other, "abcde");
    ASSERT_TRUE(Wait([] { return s_connections[1].received == "ab"; }));
    Peer::Send(other, "fg");
    ASSERT_TRUE(Wait([] { return s_connections[1].received == "abcd"; }));
    {
        std::lock_guard guard(s_lock);
        s_connections[1].leave = 0xFFFFFFFF;
    }
    Peer::Send(other, Pattern(4000));
    EXPECT_TRUE(WaitClosed(1));
    Peer::Close(other);
}

TEST_F(ExeSocket, ReportsRefusedAndCancelledConnectsOnceAndResetsAsClosed)
{
    Peer peer;
    const uint16_t port = peer.Port();
    Connect(port, 1);
    const int other = peer.Accept();
    ASSERT_TRUE(WaitConnected(1));
    peer.StopListening();
    Connect(port, 2);
    EXPECT_TRUE(Wait([] { return s_connections[2].failed; }));

    for (const uint16_t family : {0, 2})     // what a server gives that has no address to give
    {
        uint32_t nobody = 0;
        const uintptr_t key = 10u + family;
        SocketConnect(&nobody, {.family = family, .port = 0x1234, .ip = 0, .zero = {}}, Notify, key, nullptr, 0, 0, 0);
        EXPECT_TRUE(Wait([=] { return s_connections[key].failed; })) << family;
    }

    Peer silent;
    silent.StopAnswering();
    const uint32_t id = Connect(silent.Port(), 3);
    SocketCancelConnect(Notify, id);
    EXPECT_TRUE(Wait([] { return s_connections[3].failed; }));
    SocketCancelConnect(Notify, 0);     // connected ones stay
    ASSERT_TRUE(SocketSend(s_connections[1].socket, "still", 5));
    EXPECT_EQ(Peer::Receive(other, 5), "still");

    Peer::Reset(other);
    EXPECT_TRUE(WaitClosed(1));
    EXPECT_EQ(s_connections[1].closed, 1);
}

TEST_F(ExeSocket, GivesUpAPeerThatReadsNoLonger)
{
    Peer peer;
    Connect(peer.Port(), 1);
    const int other = peer.Accept();
    ASSERT_TRUE(WaitConnected(1));
    const std::string megabyte = Pattern(1 << 20);
    int sent = 0;
    while (sent < 100 && SocketSend(s_connections[1].socket, megabyte.data(), 1 << 20))
        ++sent;
    EXPECT_GE(sent, 4);
    EXPECT_LT(sent, 30);
    EXPECT_TRUE(WaitClosed(1));
    Peer::Close(other);
}

TEST_F(ExeSocket, ShutdownByItsUserIsReportedOnce)
{
    Peer peer;
    Connect(peer.Port(), 1);
    const int other = peer.Accept();
    ASSERT_TRUE(WaitConnected(1));
    SocketShutdown(s_connections[1].socket, true);
    SocketShutdown(s_connections[1].socket, true);
    ASSERT_TRUE(WaitClosed(1));
    EXPECT_EQ(Peer::Receive(other, 1), "");
    Peer::Close(other);
    std::this_thread::sleep_for(20ms);
    EXPECT_EQ(s_connections[1].closed, 1);
}

TEST_F(ExeSocket, KeepsFiveHundredConnectionsApart)
{
    constexpr uintptr_t COUNT = 500;
    constexpr int ROUNDS = 20;
    Peer peer;
    std::thread server(
        [&]
        {
            std::vector<int> others;
            for (uintptr_t i = 0; i < COUNT; ++i)
                others.push_back(peer.Accept());
            for (int round = 0; round < ROUNDS; ++round)
                for (const int other : others)
                    Peer::Send(other, Peer::Receive(other, 4));
            for (const int other : others)
                Peer::Close(other);
        });
    for (uintptr_t key = 1; key <= COUNT; ++key)
        Connect(peer.Port(), key);
    for (uintptr_t key = 1; key <= COUNT; ++key)
        ASSERT_TRUE(WaitConnected(key));
    for (int round = 0; round < ROUNDS; ++round)
        for (uintptr_t key = 1; key <= COUNT; ++key)
        {
            const uint32_t word = static_cast<uint32_t>(key * 1000 + static_cast<uintptr_t>(round));
            ASSERT_TRUE(SocketSend(s_connections[key].socket, &word, sizeof(word)));
        }
    for (uintptr_t key = 1; key <= COUNT; ++key)
    {
        ASSERT_TRUE(WaitClosed(key));
        std::string expected;
        for (int round = 0; round < ROUNDS; ++round)
        {
            const uint32_t word = static_cast<uint32_t>(key * 1000 + static_cast<uintptr_t>(round));
            expected.append(reinterpret_cast<const char*>(&word), sizeof(word));
        }
        ASSERT_EQ(s_connections[key].received, expected) << key;
    }
    server.join();
}

// The layer starts and ends with connections in every state.
TEST_F(ExeSocket, EndsWithConnectionsOpen)
{
    const std::string data = Pattern(1'000'000);
    for (uintptr_t turn = 1; turn <= 20; ++turn)
    {
        Peer peer(16384);
        Connect(peer.Port(), turn);
        if (turn % 2)
        {
            ASSERT_TRUE(WaitConnected(turn));
            // The peer never reads, so some of it always waits.
            const size_t size = turn % 4 == 1 ? data.size() : 1;
            SocketSend(s_connections[turn].socket, data.data(), static_cast<uint32_t>(size));
        }
        ExeShutdown();
    }
}

// Another user of the machine may listen where the player's own server has ended, and would give the game files of theirs.
TEST_F(ExeSocket, IsRefusedByServersOfOtherUsersOnThisMachine)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root can be another user";
    int news[2];
    ASSERT_EQ(pipe(news), 0);
    const ChildProcess other(
        [&]
        {
            constexpr uid_t NOBODY = 65534;
            if (setuid(NOBODY) != 0)
                return 1;
            Peer takes, waits;
            for (const uint16_t port : {takes.Port(), waits.Port()})
                EXPECT_EQ(write(news[1], &port, sizeof port), ssize_t{sizeof port});
            for (;;)
                takes.Accept();
        });
    for (const uintptr_t key : {1, 2})
    {
        uint16_t port = 0;
        ASSERT_EQ(read(news[0], &port, sizeof port), ssize_t{sizeof port});
        Connect(port, key, "secret");
        ASSERT_TRUE(Wait([=] { return s_connections[key].failed || s_connections[key].socket; }));
        EXPECT_TRUE(s_connections[key].failed) << (key == 1 ? "takes the call" : "lets it wait");
    }
    close(news[0]);
    close(news[1]);
}

// Another user of the machine may keep a line to the player's server from each port that there is.
TEST_F(ExeSocket, ReachesAServerOfThisMachineThoughAllPortsAreTaken)
{
    ChildProcess player(
        []
        {
            constexpr int FORBIDDEN = 2, PORTS = 4;
            if (unshare(CLONE_NEWNET) != 0 || std::system("ip link set lo up") != 0 ||
                !(std::ofstream("/proc/sys/net/ipv4/ip_local_port_range")
                  << "40000 " << 40000 + PORTS - 1 << std::flush))
                return FORBIDDEN;
            Peer server(0, 1, 6112);
            for (uintptr_t line = 0; line <= PORTS; ++line)
            {
                Connect(server.Port(), line);
                EXPECT_TRUE(WaitConnected(line)) << line;
            }
            return 0;
        });
    const int result = player.Wait();
    if (result == 2)
        GTEST_SKIP() << "only root can have a network of few ports";
    EXPECT_EQ(result, 0);
}
