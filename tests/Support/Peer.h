// The other end of a connection, on this machine: it listens and does what the test tells it to.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class Peer
{
public:
    // At 127.0.0.HOST, and any port. A small buffer makes a sender wait soon.
    explicit Peer(int receiveBuffer = 0, uint32_t host = 1, uint16_t port = 0);
    ~Peer();
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    uint16_t Port() const { return m_port; }

    // One connection each; the caller ends it.
    int Accept();
    static std::string Receive(int connection, size_t size);      // less when the other side closes
    static bool Send(int connection, std::string_view bytes);     // false when the other side closes before
    static void CloseSending(int connection);
    static void Close(int connection);
    static void Reset(int connection);     // without an orderly end

    void StopListening();     // connects are refused from now on
    void StopAnswering();     // connects get no answer from now on

private:
    int m_listener;
    int m_waiting[2] = {-1, -1};
    uint16_t m_port;
};
