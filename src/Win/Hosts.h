// Names of hosts.
#pragma once

#include "Win/Types.h"

// Looks up a host's IPv4 addresses. The message's first parameter is the task, the high half of the second the error;
// the buffer then holds a HOSTENT. After a successful WSACancelAsyncRequest the buffer is not touched any more.
// Where KY_HOSTS names a file, it alone answers: an address and a name on each line.
HANDLE WinFindHost(HWND window, UINT message, const char* name, char* buffer, int size);
