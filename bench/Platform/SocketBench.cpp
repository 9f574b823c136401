// Connections of the client beside a plain epoll program, against the same peer on this machine.
#include "Platform/Exe/ExeSocket.h"
#include "Platform/Exe/ExeThread.h"
#include "Support/Figure.h"
#include "Support/OnProcessor.h"

#include <atomic>
#include <semaphore>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
constexpr size_t FLOOD = 8 << 20;
constexpr size_t MESSAGE = 64;
constexpr int ROUND_TRIPS = 500;
constexpr int BUFFER = 65535;     // of both kinds of connection, as the network layer asks for them

// Both kinds of connection run on the same two processors. Left to the scheduler, the round trips of two copies of the
// plain program differ by up to 15 %; so placed, by 1 %.
constexpr int SERVER_PROCESSOR = 1;
constexpr int READER_PROCESSOR = 2;

// Serves one connection after the other: floods it when the first byte asks for that, else gives back what it gets.
class Server
{
public:
    Server() : m_listener(socket(AF_INET, SOCK_STREAM, 0))
    {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof(address);
        bind(m_listener, reinterpret_cast<sockaddr*>(&address), size);
        listen(m_listener, 16);
        getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        const OnProcessor processor(SERVER_PROCESSOR);
        std::thread([listener = m_listener] { Run(listener); }).detach();
    }
    uint16_t port;

private:
    static void Run(int listener)
    {
        for (;;)
            std::thread(Serve, accept(listener, nullptr, nullptr)).detach();
    }
    static void Serve(int connection)
    {
        const int noDelay = 1;
        setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &noDelay, sizeof(noDelay));
        std::vector<char> bytes(1 << 16);
        for (;;)
        {
            const ssize_t got = recv(connection, bytes.data(), bytes.size(), 0);
            if (got <= 0)
                break;
            if (bytes[0] != 'f')
            {
                send(connection, bytes.data(), static_cast<size_t>(got), MSG_NOSIGNAL);
                continue;
            }
            for (size_t sent = 0; sent < FLOOD; sent += bytes.size())
                for (size_t at = 0; at < bytes.size();)
                {
                    const ssize_t now = send(connection, bytes.data() + at, bytes.size() - at, MSG_NOSIGNAL);
                    if (now <= 0)
                        return;
                    at += static_cast<size_t>(now);
                }
        }
        close(connection);
    }
    int m_listener;
};

// The bytes that a run still waits for, and its round trips that are still to begin.
struct Run
{
    std::atomic<size_t> waitFor = 0;
    int roundTrips = 0;
    std::binary_semaphore done{0};
};

// True when another message is to be sent.
bool Arrived(Run& run, size_t size)
{
    if ((run.waitFor -= size) > 0)
        return false;
    if (run.roundTrips == 0)
    {
        run.done.release();
        return false;
    }
    --run.roundTrips;
    run.waitFor = MESSAGE;
    return true;
}

const char ECHO[MESSAGE] = "echo";

// ---------------------------------------------------------------------------------------- ours

Run s_ours;
std::atomic<W9xSocketRec*> s_socket = nullptr;

bool Notify(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t*)
{
    if (notice == SocketNotice::CONNECTED)
        s_socket = socket;
    if (notice != SocketNotice::DATA)
        return true;
    info->consumed = info->size;
    if (Arrived(s_ours, info->size))
        SocketSend(socket, ECHO, MESSAGE);
    return true;
}

void Connect(uint16_t port)
{
    ExeAddress address;
    ExeAddrParse(&address, u"127.0.0.1", port);
    uint32_t id;
    const OnProcessor processor(READER_PROCESSOR);     // the first connect starts the socket thread
    SocketConnect(&id, address, Notify, 0, nullptr, 0, BUFFER, BUFFER);
    while (!s_socket)
        std::this_thread::yield();
    SocketSetNoDelay(s_socket, false);
}

// ---------------------------------------------------------------------------------------- the plain epoll program

class Plain
{
public:
    explicit Plain(uint16_t port) : m_socket(socket(AF_INET, SOCK_STREAM, 0))
    {
        setsockopt(m_socket, SOL_SOCKET, SO_RCVBUF, &BUFFER, sizeof(BUFFER));
        setsockopt(m_socket, SOL_SOCKET, SO_SNDBUF, &BUFFER, sizeof(BUFFER));
        const int noDelay = 1;
        setsockopt(m_socket, IPPROTO_TCP, TCP_NODELAY, &noDelay, sizeof(noDelay));
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_port = htons(port);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        connect(m_socket, reinterpret_cast<sockaddr*>(&address), sizeof(address));
        fcntl(m_socket, F_SETFL, O_NONBLOCK);
        const OnProcessor processor(READER_PROCESSOR);
        std::thread([this] { Loop(); }).detach();
    }
    void Send(const char* bytes, size_t size) { send(m_socket, bytes, size, MSG_NOSIGNAL); }
    Run run;

private:
    void Loop()
    {
        const int set = epoll_create1(0);
        epoll_event event = {.events = EPOLLIN, .data = {.fd = m_socket}};
        epoll_ctl(set, EPOLL_CTL_ADD, m_socket, &event);
        std::vector<char> bytes(1 << 16);
        while (epoll_wait(set, &event, 1, -1) == 1)
        {
            const ssize_t got = recv(m_socket, bytes.data(), bytes.size(), 0);
            if (got <= 0)
                return;
            if (Arrived(run, static_cast<size_t>(got)))
                Send(ECHO, MESSAGE);
        }
    }
    int m_socket;
};

template <typename Send>
void Flood(Run& run, Send send)
{
    run.waitFor = FLOOD;
    send("f", 1);
    run.done.acquire();
}

template <typename Send>
void Echo(Run& run, Send send)
{
    run.waitFor = MESSAGE;
    run.roundTrips = ROUND_TRIPS - 1;
    send(ECHO, MESSAGE);
    run.done.acquire();
}
}     // namespace

BENCH(Sockets)
{
    static Server* server = new Server;
    Connect(server->port);
    static Plain* plain = new Plain(server->port);
    const auto ours = [](const char* bytes, size_t size) { SocketSend(s_socket, bytes, static_cast<uint32_t>(size)); };
    const auto theirs = [](const char* bytes, size_t size) { plain->Send(bytes, size); };

    CompareSpeed(
        "sockets, 8 MB received", 0.9, [&] { Flood(s_ours, ours); }, [&] { Flood(plain->run, theirs); }, 161);
    CompareSpeed(
        "sockets, 500 round trips of 64 bytes", 0.9, [&] { Echo(s_ours, ours); }, [&] { Echo(plain->run, theirs); },
        161);
    ExeShutdown();
}
