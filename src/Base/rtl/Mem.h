// Heap memory and bytes.
//
// An allocation never fails for its caller: running out of memory ends the program with a report that names the
// place that asked. The last two arguments are that place, and callers leave them out.
#pragma once

#include "Base/rtl/Types.h"

#include <cstring>

enum MemFlags : uint32_t
{
    MEM_IN_PLACE = 1,     // MemRealloc: never move the block
    MEM_ZERO = 2          // MemAlloc: fill the new block with zeros
};

// The largest block that may be asked for.
constexpr size_t MEM_MAX_SIZE = 0x7FFFFFFE;

void* MemAlloc(size_t size, uint32_t flags = 0, const char* file = __builtin_FILE(), int line = __builtin_LINE());
void* MemAllocCopy(const void* source, size_t size, uint32_t flags = 0, const char* file = __builtin_FILE(),
                   int line = __builtin_LINE());

// Null only with MEM_IN_PLACE, when the block has no room where it stands; it is then unchanged.
void* MemRealloc(void* block, size_t size, uint32_t flags = 0, const char* file = __builtin_FILE(),
                 int line = __builtin_LINE());

void MemFree(void* block);

// How many bytes the block can hold.
size_t MemSize(void* block);

// Reports that memory ran out, and ends the process.
void MemFailOutOfMemory(const char* file, int line);

// What a heap that keeps a record of its blocks would do; this one doesn't. MemWalk calls the procedure for each live
// block. The others are for a process that ends abnormally: what it leaves behind is no leak to report.
using MemWalkProc = void (*)(void* record, void* block, size_t size, const char* file, int line);
inline void MemWalk(MemWalkProc, void*)
{
}
inline void MemDisableLeakReport()
{
}
inline void RtlSetFatalExit()
{
    MemDisableLeakReport();
}

struct MemStatus     // all but the load in MiB
{
    uint32_t totalPhysical;
    uint32_t freePhysical;
    uint32_t totalPageFile;
    uint32_t freePageFile;
    uint32_t totalVirtual;
    uint32_t freeVirtual;
    uint32_t loadPercent;
};
MemStatus MemGetStatus();

// Bytes. Null pointers are welcome where the count is 0.

inline size_t MemCopy(void* dest, const void* source, size_t count)
{
    if (count)
        std::memcpy(dest, source, count);
    return count;
}

inline void MemMove(void* dest, const void* source, size_t count)
{
    if (count)
        std::memmove(dest, source, count);
}

inline void MemFill(void* dest, uint8_t value, size_t count)
{
    if (count)
        std::memset(dest, value, count);
}

inline void MemZero(void* dest, size_t count)
{
    MemFill(dest, 0, count);
}

// Clears what must not stay in memory, such as a password; the compiler never leaves it out.
inline void MemWipe(void* data, size_t count)
{
    MemZero(data, count);
    asm volatile("" : : "r"(data) : "memory");
}

// -1, 0 or 1 by the first bytes that differ.
inline int MemCompare(const void* a, const void* b, size_t count)
{
    const int order = count ? std::memcmp(a, b, count) : 0;
    return (order > 0) - (order < 0);
}
