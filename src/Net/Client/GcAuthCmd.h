// The connection to the authentication server, which holds the accounts. One connection is the current one; only it
// carries requests.
#pragma once

#include "Net/Client/GcAuthMsg.h"
#include "Net/Client/GcSrv.h"

void GcAuthRegister();
void GcAuthUnregister();

bool GcAuthOnServerEvent(GcLinkEvent event, GcLink* link, std::span<const uint8_t> data);

// GC_SUCCESS and the current connection's key; GC_PENDING, or why there is none, and 0.
uint32_t GcAuthGetStatus(uint32_t* key);
bool GcAuthIsLoggedIn();

// Starts afresh: looks the server up and connects. A current connection no longer is.
void GcAuthEnsure();

// Closes the connection; the next request makes a new one.
void GcAuthClose();

// Sends on the current connection. Texts, blocks and data are pointers that need to hold only for the call.
void GcAuthSendArgs(std::span<const uintptr_t> args);

template <typename... Args>
void GcAuthSend(AuthOut message, Args... args)
{
    const auto toSlot = [](auto value) -> uintptr_t
    {
        if constexpr (std::is_pointer_v<decltype(value)>)
            return reinterpret_cast<uintptr_t>(value);
        else
            return static_cast<uintptr_t>(value);
    };
    const uintptr_t slots[] = {static_cast<uintptr_t>(message), toSlot(args)...};
    GcAuthSendArgs(slots);
}

// Tells the server that the player logs out.
void GcAuthLogout();

void GcAuthSetLanguage(uint32_t language);     // 1 to 10
void GcAuthSetSystemValue(uint32_t value);

// What the current connection's hello said, for challenges and the form of the log-in.
uint32_t GcAuthGetServerValue();
bool GcAuthUsesPortal();

// The account region of the server; the status is that of GcAuthGetStatus, and the value then ~0.
uint32_t GcAuthGetHelloValue(uint32_t* value);

// GC_PENDING until the server's data file has come, or the server has said that it is up to date.
uint32_t GcAuthGetDataPending();
