// Scratch memory for short work, which each frame needs again: buffers up to 64 KiB are kept for the next caller.
//
// Any thread may take and give back buffers.
#pragma once

#include "Base/rtl/Types.h"

#include <vector>

// A buffer of at least that many bytes; with zero set, those are zeroed.
void* SpaceAlloc(size_t size, bool zero = false);
void SpaceFree(void* buffer);

// A list whose room is such a buffer, for a function that fills one at each call.
template <typename T>
struct SpaceAllocator
{
    using value_type = T;

    SpaceAllocator() = default;
    template <typename U>
    SpaceAllocator(const SpaceAllocator<U>&)
    {
    }
    T* allocate(size_t count)
    {
        static_assert(alignof(T) <= alignof(std::max_align_t));
        return static_cast<T*>(SpaceAlloc(count * sizeof(T)));
    }
    void deallocate(T* place, size_t) { SpaceFree(place); }
    bool operator==(const SpaceAllocator&) const = default;
};
template <typename T>
using SpaceVector = std::vector<T, SpaceAllocator<T>>;

// Frees the buffers that are kept. At the program's end none may be in use.
void SpaceShutdown();
