// What the system's own sockets do otherwise than those of src/Win.
#include "Platform/Exe/ExeSocket.h"

#include "Platform/Exe/ExeThread.h"
#include "Win/Socket.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace
{
struct Line
{
    W9xSocketRec* socket = nullptr;
    std::atomic<uint64_t> received = 0;
    std::atomic<bool> isClosed = false;
    bool refuses = false;     // what comes

    std::atomic<uint64_t>* counted = nullptr;     // what another line had received when something came on this one
    std::atomic<uint64_t> countedAt = 0;
};

bool Notify(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* user)
{
    if (notice == SocketNotice::CONNECTED || notice == SocketNotice::CONNECT_FAILED)
        *user = info->connectParameter;
    Line& line = *reinterpret_cast<Line*>(*user);
    line.socket = socket;
    if (notice == SocketNotice::CLOSED)
        line.isClosed = true;
    if (notice != SocketNotice::DATA)
        return true;
    info->consumed = info->size;
    if (line.counted && line.received == 0)
        line.countedAt = line.counted->load();
    line.received += info->size;
    return !line.refuses;
}

class Sockets : public testing::Test
{
protected:
    Sockets()
    {
        WSADATA data;
        WSAStartup(0x0101, &data);
        m_listener = socket(AF_INET, SOCK_STREAM, 0);
        SOCKADDR_IN address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = inet_addr("127.0.0.1");
        bind(m_listener, reinterpret_cast<sockaddr*>(&address), sizeof address);
        int size = sizeof address;
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        listen(m_listener, SOMAXCONN);
        m_server = {AF_INET, address.sin_port, address.sin_addr.s_addr, {}};
    }
    ~Sockets() override
    {
        ExeShutdown();
        closesocket(m_listener);
    }

    // The server's end of it.
    SOCKET Open(Line& line) const
    {
        constexpr uint32_t BUFFER = 0xFFFF;
        uint32_t id = 0;
        SocketConnect(&id, m_server, Notify, reinterpret_cast<uintptr_t>(&line), nullptr, 0, BUFFER, BUFFER);
        return accept(m_listener, nullptr, nullptr);
    }

    template <typename Condition>
    static bool Wait(Condition condition)
    {
        for (int i = 0; i < 2000 && !condition(); ++i)
            Sleep(10);
        return condition();
    }

private:
    SOCKET m_listener;
    ExeAddress m_server = {};
};
}

// Each piece that is taken off a line may bring another message about it.
TEST_F(Sockets, HearOfEachOtherWhileOneReceivesMuch)
{
    constexpr uint64_t MUCH = 400 << 20, LITTLE = 50 << 20;
    Line busy, quiet;
    quiet.counted = &busy.received;
    const SOCKET flood = Open(busy), word = Open(quiet);
    std::atomic<bool> ends = false;
    std::thread server(
        [&]
        {
            const std::vector<char> piece(1 << 20);
            bool hasSpoken = false;
            for (uint64_t sent = 0; !ends; sent += piece.size())
            {
                if (sent >= MUCH && !std::exchange(hasSpoken, true))
                    send(word, "!", 1, 0);
                send(flood, piece.data(), static_cast<int>(piece.size()), 0);
            }
        });
    EXPECT_TRUE(Wait([&] { return quiet.received != 0; }));
    ends = true;
    server.join();
    EXPECT_LT(quiet.countedAt, MUCH + LITTLE);
    closesocket(flood);
    closesocket(word);
}

TEST_F(Sockets, AreClosedOnceNobodyTakesWhatComesThoughThePeerStays)
{
    Line line;
    line.refuses = true;
    const SOCKET peer = Open(line);
    send(peer, "!", 1, 0);
    EXPECT_TRUE(Wait([&] { return line.isClosed.load(); }));
    closesocket(peer);
}
