#include "Win/Memory.h"

#include <cstdio>
#include <cstring>
#include <malloc.h>

namespace
{
constexpr ULONGLONG USER_ADDRESS_SPACE = 1ULL << 47;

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
