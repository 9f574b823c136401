// The connections from inside, for tests that play the sockets: they hold g_fcLock, and their servers have none.
#pragma once

#include "Download/Client/FcServers.h"

#include <span>

// Uses an announced server from now on.
void FcSrvSelect(FcServer& server);

// Takes what it has handled off the front of the bytes. False when the server broke a rule.
bool FcSrvOnData(FcServer& server, std::span<const uint8_t>& bytes);

// The servers behind the host name of a number, from 0 on; none when the look-up failed.
void FcSrvOnLookup(uintptr_t number, const char16_t* host, std::span<const ExeAddress> addresses);
