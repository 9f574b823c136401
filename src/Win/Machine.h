// What the machine has beside its processor and memory: its user, connection, drives and display adapter.
#pragma once

#include "Win/Hardware.h"
#include "Win/Types.h"

// The size: characters of the buffer, then those of the name with its end.
BOOL GetUserNameW(WCHAR* buffer, DWORD* size);

constexpr DWORD INTERNET_CONNECTION_MODEM = 1;
constexpr DWORD INTERNET_CONNECTION_LAN = 2;

// Whether there is a way to the Internet, and by what.
BOOL InternetGetConnectedState(DWORD* flags, DWORD reserved);
