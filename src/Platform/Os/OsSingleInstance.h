// One running client for each user.
#pragma once

#include "Win/Types.h"

enum class OsInstance
{
    ONLY,            // this process is the only one, and others find it from now on
    SHOWN,           // another one runs, and its window is in front now
    UNREACHABLE,     // another one runs, or may run, but no window of it was found
};

// Waits for up to a minute while another process is starting or ending.
OsInstance OsSingleInstanceCheck(const char* windowTitle);

// For EnumWindows with the title as parameter: ends at the client's window, which comes to the front.
BOOL OsSingleInstanceEnumProc(HWND window, LPARAM title);
