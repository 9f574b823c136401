// The connection to the game server, which runs the shared world of one map. There is at most one.
//
// Client modules send through GcGetGameConnection; what they send before the connection is ready is dropped.
#pragma once

#include "Net/Client/GcAccount.h"
#include "Net/Client/GcSrv.h"
#include "Net/Msg/MsgConn.h"

// Why there is no connection; else the code that the server gave.
enum GcGameStatus : uint32_t
{
    GC_GAME_FINE = 0,
    GC_GAME_GIVEN_UP = 1,
    GC_GAME_CONNECT_FAILED = 5,
    GC_GAME_CLOSED = 7,
};

// What the game server reads first: the program, and what the authentication server gave for this transfer.
struct GcGamePreamble
{
    uint8_t zero = 0;
    uint8_t kind = 5;
    uint16_t size = 12;
    uint32_t build;
    uint32_t one = 1;
    uint32_t values[3];
    GcBlock accountBlock;
    GcBlock characterBlock;
    uint32_t lastValues[2];
};
static_assert(sizeof(GcGamePreamble) == 64);

// What the connection asks of the layers above. They fill in their procedures; what is null is left out.
struct GcGameServices
{
    void (*setConnection)(MsgConn* connection);     // of the agents: null when it is gone
    uint32_t (*getFrameRate)();                     // frames of the last second; 0 when there were none
};
extern GcGameServices g_gcGameServices;

// All messages of the game server, whatever module handles them. Registering again changes nothing.
void GcGameRegister();
void GcGameUnregister();

bool GcGameOnServerEvent(GcLinkEvent event, GcLink* link, std::span<const uint8_t> data);

// Connects for the request that waits for it. No other connect may be in progress.
void GcGameConnect(uint32_t requestId, const ExeAddress& address, const GcGamePreamble& preamble);

// True from a connect until its connection has ended.
bool GcGameConnecting();

// The game connection, or null.
MsgConn* GcGetGameConnection();

// Whether the server has yet to tell how long the client's last answer took: it may hear nothing of what the player does,
// though all that it says arrives. Always false for one that never tells.
bool GcGameIsUnheard();

// Its status, for the request queue. The key of this connection is always 0.
uint32_t GcGameGetStatus(uint32_t* key);

// Tells the server that the player leaves, and closes the connection after it had time to answer.
void GcGameLeave();
