#include "Platform/Exe/ExeParallel.h"

#include "Platform/Exe/ExeThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>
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

// As when other programs have taken their processors.
TEST(ExeParallel, WaitsSeldomForHelpersThatAreLate)
{
    using namespace std::chrono_literals;
    constexpr int CALLS = 40;
    const std::thread::id caller = std::this_thread::get_id();
    int late = 0;
    for (int i = 0; i < CALLS; ++i)
    {
        std::atomic<bool> isLate = false;
        ExeParallelFor(8,
                       [&](uint32_t)
                       {
                           if (std::this_thread::get_id() != caller)
                               isLate = true;
                           std::this_thread::sleep_for(std::this_thread::get_id() == caller ? 50us : 100ms);
                       });
        late += isLate;
    }
    EXPECT_LT(late, CALLS / 2);
    ExeShutdown();
}
