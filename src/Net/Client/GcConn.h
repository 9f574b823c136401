// The TCP connections to the servers: where the authentication server is, connecting with retries, and what the socket
// thread has to tell, as events for the game thread.
//
// One lock guards what the socket and look-up threads touch; they only post events. The rest belongs to the game thread.
#pragma once

#include "Net/Client/GcEvent.h"
#include "Platform/Exe/ExeAddr.h"

struct W9xSocketRec;

enum class GcServer : uint32_t
{
    GAME = 0,
    AUTH = 3,
};

struct GcConnectFailed
{
    static constexpr GcEvent EVENT = GcEvent::CONNECT_FAILED;
    GcServer server;
};

// It is recorded, so it names things by number.
struct GcConnected
{
    static constexpr GcEvent EVENT = GcEvent::CONNECTED;
    uint32_t socketId;
    uint32_t record;
    ExeAddress address;
    GcServer server;
    uint32_t key;           // of the connection, in the events that follow
    uint8_t random[20];     // the seed of its secret
};
static_assert(sizeof(GcConnected) == 60);

// The only authentication server from now on; a text that is no numeric address changes nothing. Before GcConnInit.
void GcConnUseAuthServer(const char16_t* address);

void GcConnInit(uint16_t port);

// Connects the authentication server, after looking its addresses up when there are none yet. Another generation than
// the current one starts afresh; 1 stands for the current one. Answers whether the generation changed.
bool GcConnEnsureAuth(uint32_t generation, const ExeAddress& lastGood);

// GC_PENDING while something is under way, else why there is no connection.
uint32_t GcConnAuthStatus();

// Connects a server on the port of the file servers. Nothing happens in a replay.
void GcConnConnect(GcServer server, const ExeAddress& address, std::span<const uint8_t> preamble);

void GcConnCloseKind(GcServer server);

// The authentication connection has failed or is of no use any more: another one may be made, even before the socket
// thread has closed it. The reason is what GcConnAuthStatus answers until then.
void GcConnForget(uint32_t key, uint32_t reason = GC_UNREACHABLE);

// The file servers' port led to somebody else, or the usual one did: the next connection begins with the other one.
void GcConnChangePort();

// The last address at which the authentication server answered, for half a day; else zeros.
const ExeAddress& GcConnLoadLastAddress();
void GcConnSaveLastAddress(const ExeAddress& address);

// The end: closes everything and silences the other threads, then waits until they are done. Links must be gone.
void GcConnShutdown();
void GcConnWaitIdle();

// For links. The socket stays until its link lets it go.
W9xSocketRec* GcConnGetSocket(uint32_t key);
void GcConnCountRead(uint32_t key, size_t size);     // received bytes that wait no longer
void GcConnDrop(uint32_t key);
void GcConnRelease(uint32_t key);
