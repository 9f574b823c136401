#include "Win/Memory.h"

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <sys/mman.h>
#include <thread>

namespace
{
constexpr ULONGLONG USER_ADDRESS_SPACE = 1ULL << 47;

// What is loaded passes through many megabytes, and the host hands out memory page by page: that can take more time than
// all that is done with it. So the heap is one, with room that WinWarmHeap can fill, and keeps what it had until _heapmin.
constexpr int ROOM = 256 << 20;             // bytes
constexpr int LARGEST_BLOCK = 16 << 20;     // larger ones lie by themselves, and are given back at once

[[maybe_unused]] const bool s_isHeapSet = mallopt(M_ARENA_MAX, 1) && mallopt(M_MMAP_THRESHOLD, LARGEST_BLOCK) &&
                                          mallopt(M_TRIM_THRESHOLD, 2 * ROOM) && mallopt(M_TOP_PAD, ROOM);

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

void WinWarmHeap()
{
    constexpr size_t WARM = 96 << 20, STEP = 1 << 20;     // others who change the address space wait for a step
    void* volatile const block = std::malloc(LARGEST_BLOCK / 2);     // where the room begins
    char* const start = static_cast<char*>(block);
    std::free(block);
    std::thread(
        [start]
        {
            const uintptr_t page = reinterpret_cast<uintptr_t>(start) & ~uintptr_t{4095};
            for (size_t done = 0; done < WARM; done += STEP)
                if (madvise(reinterpret_cast<void*>(page + done), STEP, MADV_POPULATE_WRITE) != 0)
                    return;
        })
        .detach();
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
