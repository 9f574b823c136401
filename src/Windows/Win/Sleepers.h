// Threads that sleep until something is so. Whoever makes it so wakes them. The library's own would ask the kernel several
// times for each.
#pragma once

#include <atomic>
#include <cstdint>

class WinSleepers
{
public:
    template <typename Condition>
    void SleepUntil(Condition&& isSo)
    {
        Lock();
        ++m_count;
        while (!isSo())
            Sleep();
        --m_count;
        Unlock();
    }
    void Wake(uint32_t most);

private:
    void Lock();
    void Unlock();
    void Sleep();     // leaves the lock to others meanwhile

    void* m_lock = nullptr;        // an SRWLOCK
    void* m_isWoken = nullptr;     // a CONDITION_VARIABLE
    std::atomic<uint32_t> m_count = 0;
};
