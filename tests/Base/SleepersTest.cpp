#include "Win/Sleepers.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

// Each piece of work wakes one of them, and none is forgotten, however early somebody goes to sleep.
TEST(Sleepers, AreWokenWhenThereIsWork)
{
    constexpr int THREADS = 4, PIECES = 2000;
    WinSleepers sleepers;
    std::atomic<int> open = 0, done = 0;
    std::atomic<bool> ends = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < THREADS; ++i)
        threads.emplace_back(
            [&]
            {
                while (!ends)
                {
                    bool has = false;
                    sleepers.SleepUntil(
                        [&]
                        {
                            int left = open;
                            while (left > 0 && !open.compare_exchange_weak(left, left - 1))
                                ;
                            has = left > 0;
                            return has || ends;
                        });
                    done += has;
                }
            });
    for (int i = 0; i < PIECES; ++i)
    {
        ++open;
        sleepers.Wake(1);
        if (i % 3 == 0)     // now and then, all sleep again
            while (done <= i)
                std::this_thread::yield();
    }
    while (done < PIECES)
        std::this_thread::yield();
    ends = true;
    sleepers.Wake(THREADS);
    for (std::thread& thread : threads)
        thread.join();
}
