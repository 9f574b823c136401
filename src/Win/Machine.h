// What the machine has beside its processor and memory: its user, connection, drives and display adapter.
#pragma once

#include "Win/Types.h"

// The size: characters of the buffer, then those of the name with its end.
BOOL GetUserNameW(WCHAR* buffer, DWORD* size);

constexpr DWORD INTERNET_CONNECTION_MODEM = 1;
constexpr DWORD INTERNET_CONNECTION_LAN = 2;

// Whether there is a way to the Internet, and by what.
BOOL InternetGetConnectedState(DWORD* flags, DWORD reserved);

// The optical drives; none when the system has no list of them.
struct WinOpticalDrives
{
    int count;
    bool readDvd;     // at least one does
};
WinOpticalDrives WinGetOpticalDrives();

// The first display adapter; zeros where the system doesn't tell.
struct WinDisplayAdapter
{
    DWORD vendorId;
    DWORD deviceId;
    ULONGLONG localMemory;     // bytes
};
WinDisplayAdapter WinGetDisplayAdapter();

// The version of a system library that this layer stands for, as four 16-bit numbers with the major one on top; 0
// for one that isn't there.
ULONGLONG WinGetLibraryVersion(const char* file);
