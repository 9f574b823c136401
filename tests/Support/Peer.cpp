#include "Support/Peer.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

Peer::Peer(int receiveBuffer, uint32_t host, uint16_t port) : m_listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
{
    if (receiveBuffer)
    {
        // Segments as long as the machine's own would not fit such a window, and every one would wait for a timer.
        const int segment = 1400;
        setsockopt(m_listener, SOL_SOCKET, SO_RCVBUF, &receiveBuffer, sizeof(receiveBuffer));
        setsockopt(m_listener, IPPROTO_TCP, TCP_MAXSEG, &segment, sizeof(segment));
    }
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK - 1 + host);
    socklen_t size = sizeof(address);
    bind(m_listener, reinterpret_cast<sockaddr*>(&address), size);
    listen(m_listener, 1024);
    getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
    m_port = ntohs(address.sin_port);
}

Peer::~Peer()
{
    StopListening();
    for (const int waiting : m_waiting)
        if (waiting >= 0)
            close(waiting);
}

// The shortest queue of waiting connections, filled.
void Peer::StopAnswering()
{
    listen(m_listener, 0);
    sockaddr_in address;
    socklen_t size = sizeof(address);
    getsockname(m_listener, reinterpret_cast<sockaddr*>(&address), &size);
    for (int& waiting : m_waiting)
    {
        waiting = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        connect(waiting, reinterpret_cast<sockaddr*>(&address), size);
    }
}

void Peer::StopListening()
{
    if (m_listener >= 0)
        close(m_listener);
    m_listener = -1;
}

int Peer::Accept()
{
    return accept4(m_listener, nullptr, nullptr, SOCK_CLOEXEC);
}

std::string Peer::Receive(int connection, size_t size)
{
    std::string bytes(size, '\0');
    size_t count = 0;
    while (count < size)
    {
        const ssize_t received = recv(connection, bytes.data() + count, size - count, 0);
        if (received <= 0)
            break;
        count += static_cast<size_t>(received);
    }
    bytes.resize(count);
    return bytes;
}

bool Peer::Send(int connection, std::string_view bytes)
{
    while (!bytes.empty())
    {
        const ssize_t sent = send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent <= 0)
            return false;
        bytes.remove_prefix(static_cast<size_t>(sent));
    }
    return true;
}

void Peer::CloseSending(int connection)
{
    shutdown(connection, SHUT_WR);
}

void Peer::Close(int connection)
{
    close(connection);
}

void Peer::Reset(int connection)
{
    const linger atOnce = {1, 0};
    setsockopt(connection, SOL_SOCKET, SO_LINGER, &atOnce, sizeof(atOnce));
    close(connection);
}
