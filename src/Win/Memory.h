// The run-time heap's calls beyond malloc, and the state of the machine's memory.
#pragma once

#include "Win/Process.h"
#include "Win/Types.h"

#include <cstddef>

// Bytes that a heap block can hold; at least as many as were asked for.
size_t _msize(void* block);

// Resizes a heap block where it stands; null, and the block unchanged, when there is no room.
void* _expand(void* block, size_t size);

// Gives free memory of the heap back to the system. 0: it could.
int _heapmin();

struct MEMORYSTATUSEX
{
    DWORD dwLength;
    DWORD dwMemoryLoad;     // percent in use
    ULONGLONG ullTotalPhys;
    ULONGLONG ullAvailPhys;
    ULONGLONG ullTotalPageFile;
    ULONGLONG ullAvailPageFile;
    ULONGLONG ullTotalVirtual;
    ULONGLONG ullAvailVirtual;
    ULONGLONG ullAvailExtendedVirtual;
};

BOOL GlobalMemoryStatusEx(MEMORYSTATUSEX* status);
