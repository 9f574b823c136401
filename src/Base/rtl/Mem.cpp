#include "Base/rtl/Mem.h"

#include "Base/Error/Check.h"
#include "Win/Memory.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <new>
#include <thread>

namespace
{
// The thread that reports that memory ran out; only one does.
constinit std::atomic<const void*> s_reporter = nullptr;
constinit thread_local char t_self = 0;

// Objects made with new fail like every other allocation.
[[maybe_unused]] const std::new_handler s_formerNewHandler = std::set_new_handler(
    []
    {
        MemFailOutOfMemory("new", 0);
        throw std::bad_alloc();     // reached only where failed checks are recorded
    });
}

void* MemAlloc(size_t size, uint32_t flags, const char* file, int line)
{
    if (size > MEM_MAX_SIZE)
        EdAssertFailed("size <= MEM_MAX_SIZE", EdSourceName(file), line);

    const size_t asked = size ? size : 1;
    void* block = flags & MEM_ZERO ? std::calloc(1, asked) : std::malloc(asked);
    if (!block)
        MemFailOutOfMemory(file, line);
    return block;
}

void* MemAllocCopy(const void* source, size_t size, uint32_t flags, const char* file, int line)
{
    void* block = MemAlloc(size, flags & ~MEM_ZERO, file, line);
    if (block)
        MemCopy(block, source, size);
    return block;
}

void* MemRealloc(void* block, size_t size, uint32_t flags, const char* file, int line)
{
    if (!block)
        return MemAlloc(size, flags, file, line);
    if (size > MEM_MAX_SIZE)
        EdAssertFailed("size <= MEM_MAX_SIZE", EdSourceName(file), line);
    if (flags & MEM_IN_PLACE)
        return _expand(block, size);

    void* moved = std::realloc(block, size ? size : 1);
    if (!moved)
        MemFailOutOfMemory(file, line);
    return moved;
}

void MemFree(void* block)
{
    std::free(block);
}

size_t MemSize(void* block)
{
    return block ? _msize(block) : 0;
}

void MemFailOutOfMemory(const char* file, int line)
{
    const void* none = nullptr;
    if (!s_reporter.compare_exchange_strong(none, &t_self))
    {
        // The report itself found no memory: nothing more can be told.
        if (none == &t_self)
            std::_Exit(1);
        // Another thread reports and is about to end the process; this one must not run on without its memory.
        for (;;)
            std::this_thread::sleep_for(std::chrono::seconds(1));
    }
    EdAssertFailed("Out of memory", EdSourceName(file), line);
    s_reporter = nullptr;
}

MemStatus MemGetStatus()
{
    MEMORYSTATUSEX status = {};
    status.dwLength = sizeof status;
    if (!GlobalMemoryStatusEx(&status))
        return {};

    const auto mebibytes = [](ULONGLONG bytes) { return static_cast<uint32_t>(bytes >> 20); };
    return {mebibytes(status.ullTotalPhys),
            mebibytes(status.ullAvailPhys),
            mebibytes(status.ullTotalPageFile),
            mebibytes(status.ullAvailPageFile),
            mebibytes(status.ullTotalVirtual),
            mebibytes(status.ullAvailVirtual),
            status.dwMemoryLoad};
}
