// What the client asks of the system about its own process, and the Windows interfaces have no call for.
#pragma once

#include "Win/Types.h"

#include <string>

// Filters may run on the thread that failed, which may hold any lock.
using ExceptionFilter = LONG (*)(struct _EXCEPTION_POINTERS* exception);

// Calls the body. When a processor exception in it is given to the handler by the filter, the body is left where
// it stands, without destructors, and the exception's code is the answer; else 0.
DWORD CallGuarded(void (*body)(void*), void* parameter, ExceptionFilter filter);

// Nobody is there who could answer: KY_UNATTENDED is set, or there is no display.
BOOL WinIsUnattended();

// Overwrites the value of an option, -NAME=VALUE and the like, where the list of processes shows it to every user of the
// machine.
void WinForgetOption(const char* name);

// Has memory ready for what a program is about to load. It returns at once.
void WinWarmHeap();

// The path as WinAppendFile and other calls for crash reports take it; empty when it can't name a file. On Linux it is that
// of the host, with the letter case of what exists there.
std::string WinPathToHost(const WCHAR* path);

// A list for the security descriptors of new files and objects: who may open them besides their owner.
enum class WinAccess
{
    OWNER_ONLY,
    PROGRAM     // everyone may read and run it
};
using ACL = struct _ACL;
ACL* WinAccessList(WinAccess access);
