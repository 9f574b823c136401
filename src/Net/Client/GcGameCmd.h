// The connection to the game server, which runs the shared world of one map. There is at most one.
//
// Client modules send through GcGetGameConnection; what they send before the connection is ready is dropped.
#pragma once

#include "Net/Msg/MsgConn.h"
#include "Platform/Exe/ExeAddr.h"

// Why there is no connection; else the code that the server gave.
enum GcGameStatus : uint32_t
{
    GC_GAME_FINE = 0,
    GC_GAME_GIVEN_UP = 1,
    GC_GAME_CONNECT_FAILED = 5,
    GC_GAME_CLOSED = 7,
};

void GcGameRegister();
void GcGameUnregister();     // takes the client modules' messages with it

// Connects for the request that waits for it. The preamble is what the server reads first. No other connect may be
// in progress.
void GcGameConnect(uint32_t requestId, const ExeAddress& address, std::span<const uint8_t> preamble);
bool GcGameConnecting();

// The game connection, or null.
MsgConn* GcGetGameConnection();

// Its status, for the request queue. The key of this connection is always 0.
uint32_t GcGameGetStatus(uint32_t* key);

// Tells the server that the player leaves, and closes the connection after it had time to answer.
void GcGameLeave();
