// The game thread's side of the connections: one link for each socket, which hands what comes in to the protocol of its
// server.
#pragma once

#include "Net/Client/GcConn.h"

#include <span>

class MsgConn;

enum class GcLinkEvent
{
    CONNECT_FAILED,     // there is no link
    CONNECTED,          // the data is a GcConnected
    CLOSED,
    DESTROYED,
    DATA,
};

struct GcLink
{
    uint32_t key;
    W9xSocketRec* socket;     // null in a replay
    void* state;              // the protocol's own
};

// A protocol's procedure. False refuses or drops the connection.
using GcLinkProc = bool (*)(GcLinkEvent event, GcLink* link, std::span<const uint8_t> data);

// Handles the application events of the connections in this context. After each of them the requests go on.
void GcSrvRegister();

// A connection that became ready sends what gathers once a frame, and not too often.
void GcSrvAddReady(MsgConn* connection);

// Sends what waits. Each frame does it when its events are handled, and the end as the last thing.
void GcFlushSends(bool isLast = false);

void GcSrvCloseAll();
void GcSrvDestroyAll();
