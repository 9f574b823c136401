// TCP connections whose news arrive on the socket thread, "W9xSock".
//
// The notify procedure runs there with no lock held; it copies what it needs and posts events. A socket is created by
// SocketConnect, reported connected or failed, and after that reported closed once; its user then destroys it.
#pragma once

#include "Base/rtl/Types.h"
#include "Platform/Exe/ExeAddr.h"

struct W9xSocketRec;

enum class SocketNotice
{
    CONNECT_FAILED = 0,     // there is no socket, and none to destroy
    CONNECTED = 1,
    CLOSED = 2,
    DATA = 4,
};

struct SocketInfo
{
    // CONNECT_FAILED and CONNECTED
    uintptr_t connectParameter;
    ExeAddress peer;         // zero when the connect failed
    uint8_t initialByte;     // the first of the initial data, 0 without any

    // DATA
    const uint8_t* data;
    uint32_t size;
    uint32_t consumed;     // set by the procedure; the rest is offered again together with the next bytes
};

// Answers whether to keep the socket. The user word is the socket's own, 0 at first. The procedure may destroy the
// socket on CLOSED, or leave that to another thread.
using SocketNotifyProc = bool (*)(W9xSocketRec* socket, SocketNotice notice, SocketInfo* info, uintptr_t* userWord);

// Answers 0 or the system's error; a connect that goes on answers "would block" (10035). The id is stored before any
// notice can come. Initial data is sent first. Buffer sizes of 0 leave the system's.
int SocketConnect(uint32_t* id, const ExeAddress& address, SocketNotifyProc notify, uintptr_t connectParameter,
                  const void* initialData, uint32_t initialSize, uint32_t sendBufferSize, uint32_t receiveBufferSize);

// Ends a connect that has not completed, or with id 0 all those of the procedure. Connected sockets stay.
void SocketCancelConnect(SocketNotifyProc notify, uint32_t id);

// From any thread. False when the socket is closed; else everything goes out in order, now or later.
bool SocketSend(W9xSocketRec* socket, const void* data, uint32_t size);

// Ends both directions; with the flag the close is then reported on the socket thread.
void SocketShutdown(W9xSocketRec* socket, bool notify);

void SocketDestroy(W9xSocketRec* socket);                    // only after CLOSED
void SocketSetNoDelay(W9xSocketRec* socket, bool delay);     // the system's no-delay option becomes NOT delay
