#include "Platform/Exe/ExeParallel.h"

#include "Platform/Exe/ExeThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>
#include <utility>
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

namespace
{
using namespace std::chrono_literals;

// Whether the caller had to wait for helpers, who take long: as when other programs have taken their processors.
bool IsHeldUp()
{
    const std::thread::id caller = std::this_thread::get_id();
    std::atomic<bool> isHeldUp = false;
    bool hasGivenTime = false;
    ExeParallelFor(8,
                   [&](uint32_t)
                   {
                       if (std::this_thread::get_id() != caller)
                       {
                           isHeldUp = true;
                           std::this_thread::sleep_for(100ms);
                       }
                       else if (!std::exchange(hasGivenTime, true))
                           std::this_thread::sleep_for(1ms);     // for helpers to come
                   });
    return isHeldUp;
}

std::chrono::nanoseconds ReadClock(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

// What all threads but this one have used of the processors.
std::chrono::nanoseconds TimeOfOthers()
{
    return ReadClock(CLOCK_PROCESS_CPUTIME_ID) - ReadClock(CLOCK_THREAD_CPUTIME_ID);
}
}

TEST(ExeParallel, WaitsSeldomForHelpersThatAreLate)
{
    constexpr int CALLS = 40;
    int late = 0;
    for (int i = 0; i < CALLS; ++i)
        late += IsHeldUp();
    EXPECT_LT(late, CALLS * 3 / 4);
    ExeShutdown();
}

// Neither those who rest nor those who find nothing left to do.
TEST(ExeParallel, HelpersWithoutWorkLeaveTheProcessorsToOthers)
{
    for (const uint32_t count : {2u, 8u})
    {
        IsHeldUp();
        const std::chrono::nanoseconds before = TimeOfOthers();
        for (int i = 0; i < 5; ++i)
            ExeParallelFor(count, [](uint32_t) { std::this_thread::sleep_for(20ms); });
        EXPECT_LT(TimeOfOthers() - before, 50ms) << count;
        ExeShutdown();
    }
}
