// The connection to the authentication server, which holds the accounts. One connection is the current one; only it
// carries requests.
#pragma once

#include "Base/rtl/Mem.h"
#include "Net/Client/GcAuthMsg.h"
#include "Net/Client/GcSrv.h"
#include "Net/Msg/MsgArgs.h"

void GcAuthRegister();
void GcAuthUnregister();

bool GcAuthOnServerEvent(GcLinkEvent event, GcLink* link, std::span<const uint8_t> data);

// GC_SUCCESS and the current connection's key; GC_PENDING, or why there is none, and 0.
uint32_t GcAuthGetStatus(uint32_t* key);
bool GcAuthIsLoggedIn();

// Looks the server up and connects, unless it does or has already.
void GcAuthEnsure();

// Closes the connection, and works the queue: the next request makes a new one.
void GcAuthClose();

// Sends on the current connection, or drops what there is none for. The arguments are those of MsgConnSendArgs.
void GcAuthSend(std::span<const uintptr_t> args);

// Nothing of the message stays in memory, since some carry secrets.
template <uint32_t ID>
void GcAuthSend(AuthOut<ID>&& message)
{
    GcAuthSend(MsgArgsOf(message));
    MemWipe(&message, sizeof message);
}

// Tells the server that the player logs out.
void GcAuthLogout();

void GcAuthSetLanguage(uint32_t language);     // 1 to 10
uint32_t GcAuthGetLanguage();                  // 0 until it was set
void GcAuthSetSystemValue(uint32_t value);
inline constexpr auto& GcAuthSetPasswordLength = GcAuthSetSystemValue;

// What the current connection's hello said, for challenges and the form of the log-in.
uint32_t GcAuthGetServerValue();
inline constexpr auto& GcAuthGetChallenge = GcAuthGetServerValue;
bool GcAuthUsesPortal();

// The account region of the server; the status is that of GcAuthGetStatus, and the value then ~0.
uint32_t GcAuthGetHelloValue(uint32_t* value);
inline constexpr auto& GcAuthGetRegion = GcAuthGetHelloValue;

// GC_PENDING until the server's data file has come, or the server has said that it is up to date.
uint32_t GcAuthGetDataPending();
