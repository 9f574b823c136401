// Counts the blocks of ordinary alignment that any thread takes from the heap, ours and the rivals'.
//
// Only programs that include this are watched: the others measure their rivals with the heap as it is.
#pragma once

#include "Base/rtl/Mem.h"
#include "Support/Figure.h"

#include <atomic>
#include <cstdlib>

inline constinit std::atomic<bool> g_countsAllocations = false;     // counting would slow down what is timed
inline constinit std::atomic<size_t> g_allocations = 0;

inline void NoteAllocation()
{
    if (g_countsAllocations.load(std::memory_order_relaxed))
        ++g_allocations;
}

extern "C" void* __libc_malloc(size_t size);
extern "C" void* __libc_calloc(size_t count, size_t size);
extern "C" void* __libc_realloc(void* block, size_t size);

// Weak, so that several sources of a program may include them.
extern "C" [[gnu::weak]] void* malloc(size_t size) noexcept
{
    NoteAllocation();
    return __libc_malloc(size);
}
extern "C" [[gnu::weak]] void* calloc(size_t count, size_t size) noexcept
{
    NoteAllocation();
    return __libc_calloc(count, size);
}
extern "C" [[gnu::weak]] void* realloc(void* block, size_t size) noexcept
{
    NoteAllocation();
    return __libc_realloc(block, size);
}

// The allocations of so many calls, after one that may set things up.
template <typename Work>
size_t CountAllocations(Work&& work, int calls)
{
    work();
    g_allocations = 0;
    g_countsAllocations = true;
    MemFree(MemAlloc(1));
    Require(g_allocations.exchange(0) == 1, "counting allocations");
    for (int i = 0; i < calls; ++i)
        work();
    g_countsAllocations = false;
    return g_allocations;
}
