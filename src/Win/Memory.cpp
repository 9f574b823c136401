#include "Win/Memory.h"

#include <cstdio>
#include <cstring>
#include <malloc.h>

namespace
{
constexpr ULONGLONG USER_ADDRESS_SPACE = 1ULL << 47;

// Textures pass through buffers of some megabytes, one after the other. Left to itself, the host's heap gives their
// pages back each time, and getting them again takes a third of a texture's time.
[[maybe_unused]] const bool s_isHeapSet = []
{
    constexpr int LARGEST_BLOCK = 16 << 20, MOST_KEPT = 32 << 20;     // bytes; larger blocks are given back at once
    return mallopt(M_MMAP_THRESHOLD, LARGEST_BLOCK) && mallopt(M_TRIM_THRESHOLD, MOST_KEPT);
}();

// The value of a line such as "MemTotal:  16303428 kB", in bytes; 0 when the text lacks it.
ULONGLONG FindKilobytes(const char* text, const char* label)
{
    const char* line = std::strstr(text, label);
    unsigned long long kilobytes = 0;
    if (!line || std::sscanf(line + std::strlen(label), "%llu", &kilobytes) != 1)
        return 0;
    return kilobytes * 1024;
}

bool ReadText(const char* path, char* text, size_t size)
{
    std::FILE* file = std::fopen(path, "r");
    if (!file)
        return false;
    text[std::fread(text, 1, size - 1, file)] = '\0';
    std::fclose(file);
    return true;
}
}

int _heapmin()
{
    malloc_trim(0);
    return 0;
}

size_t _msize(void* block)
{
    return malloc_usable_size(block);
}

void* _expand(void* block, size_t size)
{
    return size <= malloc_usable_size(block) ? block : nullptr;
}

BOOL GlobalMemoryStatusEx(MEMORYSTATUSEX* status)
{
    char machine[8192];
    char process[4096];
    if (!ReadText("/proc/meminfo", machine, sizeof machine) || !ReadText("/proc/self/status", process, sizeof process))
        return FALSE;

    status->ullTotalPhys = FindKilobytes(machine, "MemTotal:");
    status->ullAvailPhys = FindKilobytes(machine, "MemAvailable:");
    status->ullTotalPageFile = status->ullTotalPhys + FindKilobytes(machine, "SwapTotal:");
    status->ullAvailPageFile = status->ullAvailPhys + FindKilobytes(machine, "SwapFree:");
    status->ullTotalVirtual = USER_ADDRESS_SPACE;
    status->ullAvailVirtual = USER_ADDRESS_SPACE - FindKilobytes(process, "VmSize:");
    status->ullAvailExtendedVirtual = 0;
    if (status->ullTotalPhys)
        status->dwMemoryLoad =
            static_cast<DWORD>(100 - 100 * static_cast<double>(status->ullAvailPhys) / status->ullTotalPhys);
    return TRUE;
}
