// Sockets whose readiness arrives as window messages, and host look-up that answers the same way.
//
// The names stand in a namespace of their own that is open here, because the host's headers use the same ones.
#pragma once

#include "Win/Hosts.h"
#include "Win/Types.h"

struct sockaddr;     // an address of any family: calls take a SOCKADDR_IN as this

namespace WinSocket
{
using SOCKET = uintptr_t;
constexpr SOCKET INVALID_SOCKET = ~SOCKET{0};
constexpr int SOCKET_ERROR = -1;

constexpr int AF_INET = 2;
constexpr int SOCK_STREAM = 1;
constexpr int IPPROTO_TCP = 6;

constexpr int SOL_SOCKET = 0xFFFF;
constexpr int SO_SNDBUF = 0x1001;
constexpr int SO_RCVBUF = 0x1002;
constexpr int SO_ERROR = 0x1007;
constexpr int TCP_NODELAY = 1;

constexpr int SD_RECEIVE = 0;
constexpr int SD_SEND = 1;
constexpr int SD_BOTH = 2;

constexpr int WSAEINTR = 10004;
constexpr int WSAEFAULT = 10014;
constexpr int WSAEINVAL = 10022;
constexpr int WSAEMFILE = 10024;
constexpr int WSAEWOULDBLOCK = 10035;
constexpr int WSAEINPROGRESS = 10036;
constexpr int WSAEALREADY = 10037;
constexpr int WSAENOTSOCK = 10038;
constexpr int WSAEADDRNOTAVAIL = 10049;
constexpr int WSAENETUNREACH = 10051;
constexpr int WSAECONNABORTED = 10053;
constexpr int WSAECONNRESET = 10054;
constexpr int WSAENOBUFS = 10055;
constexpr int WSAEISCONN = 10056;
constexpr int WSAENOTCONN = 10057;
constexpr int WSAESHUTDOWN = 10058;
constexpr int WSAETIMEDOUT = 10060;
constexpr int WSAECONNREFUSED = 10061;
constexpr int WSAEHOSTUNREACH = 10065;
constexpr int WSAHOST_NOT_FOUND = 11001;

struct WSADATA
{
    WORD wVersion;
    WORD wHighVersion;
};

struct IN_ADDR
{
    uint32_t s_addr;
};

// An IPv4 address: port and address in network order.
struct SOCKADDR_IN
{
    int16_t sin_family;
    uint16_t sin_port;
    IN_ADDR sin_addr;
    char sin_zero[8];
};

struct HOSTENT
{
    char* h_name;
    char** h_aliases;
    int16_t h_addrtype;
    int16_t h_length;
    char** h_addr_list;     // ends with null
};

constexpr int MAXGETHOSTSTRUCT = 1024;

int WSAStartup(WORD version, WSADATA* data);
int WSACleanup();
int WSAGetLastError();     // the calling thread's

SOCKET socket(int family, int type, int protocol);
int connect(SOCKET socket, const sockaddr* address, int size);
int bind(SOCKET socket, const sockaddr* address, int size);
int send(SOCKET socket, const char* data, int size, int flags);
int recv(SOCKET socket, char* data, int size, int flags);
int shutdown(SOCKET socket, int how);
int closesocket(SOCKET socket);     // messages about it that still wait in a queue are dropped
int getpeername(SOCKET socket, sockaddr* address, int* size);
int getsockopt(SOCKET socket, int level, int option, char* value, int* size);
int setsockopt(SOCKET socket, int level, int option, const char* value, int size);

constexpr uint16_t htons(uint16_t value)
{
    return static_cast<uint16_t>(value << 8 | value >> 8);
}
constexpr uint16_t ntohs(uint16_t value)
{
    return htons(value);
}
constexpr uint32_t htonl(uint32_t value)
{
    return __builtin_bswap32(value);
}
constexpr uint32_t ntohl(uint32_t value)
{
    return __builtin_bswap32(value);
}

// What happened, in the low half of the message's second parameter; the high half is the error. The first parameter
// is the socket.
constexpr int FD_READ = 0x01;
constexpr int FD_WRITE = 0x02;
constexpr int FD_CONNECT = 0x10;
constexpr int FD_CLOSE = 0x20;

// Makes the socket non-blocking and has the events reported as this message of the window. From one happening they
// come in the order connect, write, close, read: whoever hears of the end reads what is left, or loses it.
int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events);

// A look-up of WinFindHost (Win/Hosts.h).
int WSACancelAsyncRequest(HANDLE task);

HOSTENT* gethostbyname(const char* name);     // waits; the answer is the thread's own until its next call
}     // namespace WinSocket

using namespace WinSocket;
