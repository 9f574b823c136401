// Does many like things at once, one on each processor.
#pragma once

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

// False when one of them failed.
template <typename Work>
bool WorkOnAll(size_t count, const Work& work)
{
    std::atomic<size_t> next = 0;
    std::atomic<bool> isFine = true;
    const auto run = [&]
    {
        for (size_t i = next++; i < count && isFine; i = next++)
            if (!work(i))
                isFine = false;
    };
    std::vector<std::jthread> threads(std::min<size_t>(std::thread::hardware_concurrency(), count));
    for (std::jthread& thread : threads)
        thread = std::jthread(run);
    threads.clear();
    return isFine;
}
