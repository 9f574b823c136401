// Threads that sleep until something is so. Whoever makes it so wakes them.
#pragma once

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>

class WinSleepers
{
public:
    template <typename Condition>
    void SleepUntil(Condition&& isSo)
    {
        std::unique_lock lock(m_lock);
        ++m_count;
        m_isWoken.wait(lock, isSo);
        --m_count;
    }
    void Wake(uint32_t most)
    {
        if (!m_count)
            return;
        const std::lock_guard lock(m_lock);     // whoever counts sleeps then
        for (uint32_t i = std::min<uint32_t>(most, m_count); i > 0; --i)
            m_isWoken.notify_one();
    }

private:
    std::mutex m_lock;
    std::condition_variable m_isWoken;
    std::atomic<uint32_t> m_count = 0;
};
