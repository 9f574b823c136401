// Ends that nobody planned: files, addresses, a time limit and a helping process for the crash report.
//
// These calls use no heap memory and no lock that the failing thread may hold. Paths are the host's: WinPathToHost
// makes one from a path of the client, while the process is still sound.
#pragma once

#include "Win/Types.h"

#include <cstddef>

// Adds to the end of a file, or makes the file.
bool WinAppendFile(const char* hostPath, const void* data, size_t size);

// Where the texts of the command line begin and end in memory. Those of the environment follow; the main thread's stack
// lies right below both. Both 0 when the system doesn't tell.
struct WinProcessTexts
{
    uint64_t arguments;
    uint64_t argumentsEnd;
};
WinProcessTexts WinFindProcessTexts();

// The machine's IPv4 addresses but that of the loopback, each as in a.b.c.d with a in the low byte; their count.
size_t WinGetLocalAddresses(DWORD* addresses, size_t most);

// Calls the procedure in that many milliseconds, whatever the threads do meanwhile, from a signal handler.
// Null takes the call back.
void WinCallLater(DWORD milliseconds, void (*procedure)());

// From now on an exit runs the exit routines on the main thread only. Libraries call it on other threads when something
// breaks, as that of the display does when the display goes away, with all threads at work: then the process ends at
// once.
void WinGuardExit();

// Starts this program anew and hands it the data, one part behind the other. The new process lives on when this one
// ends. In it, WinTakeHandedData answers them, once; null in a process that got none.
struct WinData
{
    const void* bytes;
    size_t size;
};
bool WinStartAnew(const WinData* parts, size_t count);
WinData WinTakeHandedData();
