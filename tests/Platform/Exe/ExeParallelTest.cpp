#include "Platform/Exe/ExeParallel.h"

#include "Platform/Exe/ExeThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <vector>

TEST(ExeParallel, CallsEachOnceAlsoWithinACallAndAfterAShutdown)
{
    for (int start = 0; start < 2; ++start)
    {
        for (uint32_t count = 0; count < 300; ++count)
        {
            std::vector<std::atomic<uint32_t>> calls(count);
            ExeParallelFor(count, [&](uint32_t i) { ExeParallelFor(i % 3, [&](uint32_t) { ++calls[i]; }); });
            for (uint32_t i = 0; i < count; ++i)
                ASSERT_EQ(calls[i], i % 3);
        }
        ExeShutdown();
    }
}
