#include "Win/Memory.h"

#include "Win/Detach.h"

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <mutex>
#include <sys/mman.h>
#include <unistd.h>

namespace
{
constexpr ULONGLONG USER_ADDRESS_SPACE = 1ULL << 47;

// What is loaded passes through many megabytes, and the host hands out memory page by page: that can take more time than
// all that is done with it. So the heap is one, with room that WinWarmHeap gives large pages, and keeps what it had until
// _heapmin.
constexpr int ROOM = 256 << 20;             // bytes
constexpr int LARGEST_BLOCK = 16 << 20;     // larger ones lie by themselves, and are given back at once

[[maybe_unused]] const bool s_isHeapSet = mallopt(M_ARENA_MAX, 1) && mallopt(M_MMAP_THRESHOLD, LARGEST_BLOCK) &&
                                          mallopt(M_TRIM_THRESHOLD, 2 * ROOM) && mallopt(M_TOP_PAD, ROOM);

// The heap may shrink before it is warm, and what it gave back can't be touched.
constinit std::mutex s_warmLock;
constinit bool s_isWarming = false;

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
    {
        const std::lock_guard guard(s_warmLock);
        s_isWarming = false;
    }
    malloc_trim(0);
    return 0;
}

void WinWarmHeap()
{
    constexpr size_t WARM = 96 << 20, PAGE = 2 << 20, LEAST = 1 << 20;
    constexpr size_t NOTES = 32;     // the heap's own, around a block
    const size_t left = mallinfo2().keepcost;
    if (!left)
        return;     // a sanitizer has a heap of its own
    // This block is never used: it fills what lies before the first large page. It is more than what is left, so it makes
    // the room, and nothing touches that before it has large pages.
    const uintptr_t unused = reinterpret_cast<uintptr_t>(sbrk(0)) - left;
    const uintptr_t start = (unused + LEAST + PAGE - 1) & ~(PAGE - 1);
    [[maybe_unused]] void* volatile const gap = std::malloc(start - unused - NOTES);
    const auto end = reinterpret_cast<uintptr_t>(sbrk(0));
    if (end < start + WARM || madvise(reinterpret_cast<void*>(start), end - start, MADV_HUGEPAGE) != 0)
        return;
    s_isWarming = true;
    // Touching a page leaves the address space to others, which MADV_POPULATE_WRITE would lock: the program starts its
    // threads meanwhile. Whoever has the page already keeps what is in it.
    WinDetach(
        [start]
        {
            for (uintptr_t page = start; page < start + WARM; page += PAGE)
            {
                const std::lock_guard guard(s_warmLock);
                if (!s_isWarming)
                    return;
                asm volatile("lock orl $0, (%0)" : : "r"(page) : "memory");
            }
        });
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
