// What the machine is made of, as far as the Windows interfaces have no single call for it.
#pragma once

#include "Win/Types.h"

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
    WORD driverBuild;          // the last number of its driver's version
    bool isProcessor;          // which should be spared what only cards do quickly, such as reading compressed textures
};
WinDisplayAdapter WinGetDisplayAdapter();

// The version of a system library, as four 16-bit numbers with the major one on top; 0 for one that isn't there.
ULONGLONG WinGetLibraryVersion(const char* file);

// What the file of an output's driver says of itself. False for any other file.
struct WinSoundDriver
{
    DWORD versionHigh;
    DWORD versionLow;
    char company[48];
};
bool WinGetSoundDriver(const char* module, WinSoundDriver* driver);
