// Whether code takes memory while it only goes on, and how much it keeps. Builds that check addresses can tell.
#pragma once

#include <cstddef>

extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

// What the process has from the heap; 0 where the build doesn't count it.
inline size_t AllocatedBytes()
{
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : 0;
}

#ifdef __SANITIZE_ADDRESS__
#include "Base/rtl/Mem.h"

#include <gtest/gtest.h>

#include <algorithm>

extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*onMalloc)(const volatile void*, size_t),
                                                         void (*onFree)(const volatile void*));

template <typename Body>
uint32_t CountAllocations(Body&& body)
{
    static uint32_t s_allocations = 0;
    [[maybe_unused]] static const int s_hook = __sanitizer_install_malloc_and_free_hooks(
        [](const volatile void*, size_t) { ++s_allocations; }, [](const volatile void*) {});
    MemFree(MemAlloc(1));
    EXPECT_GT(s_allocations, 0u) << "they aren't counted";
    s_allocations = 0;
    body();
    return s_allocations;
}

// The fewest allocations of several rounds of frames: a history may still grow by a chunk, but not in each round.
template <typename Frame>
uint32_t CountSteadyAllocations(Frame&& frame)
{
    constexpr int ROUNDS = 4, FRAMES = 10;
    const auto round = [&]
    {
        for (int i = 0; i < FRAMES; ++i)
            frame();
    };
    uint32_t fewest = ~0u;
    for (int i = 0; i < ROUNDS; ++i)
        fewest = std::min(fewest, CountAllocations(round));
    return fewest;
}
#endif
