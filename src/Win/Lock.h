// A lock that stands in static objects before any code runs. The thread that holds it may take it again.
#pragma once

#include <immintrin.h>
#include <mutex>

class WinLock
{
public:
    // Most are held for a few microseconds, and a thread that sleeps takes many times longer to wake.
    void lock()
    {
        constexpr int LOOKS = 1000;
        for (int look = 0; look < LOOKS; ++look)
        {
            if (m_mutex.try_lock())
                return;
            _mm_pause();
        }
        m_mutex.lock();
    }
    bool try_lock() { return m_mutex.try_lock(); }
    void unlock() { m_mutex.unlock(); }

private:
    std::recursive_mutex m_mutex;
};
