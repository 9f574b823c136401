// Threads that sleep until something is so. Whoever makes it so wakes them. The library's own would let him wait now and
// then, for a thread that was woken before and has no processor yet.
#pragma once

#include <atomic>
#include <cstdint>

class WinSleepers
{
public:
    // Several may ask at once whether it is so.
    template <typename Condition>
    void SleepUntil(Condition&& isSo)
    {
        ++m_count;
        for (uint32_t wakes = m_wakes; !isSo(); wakes = m_wakes)
            Sleep(wakes);
        --m_count;
    }
    void Wake(uint32_t most);

private:
    void Sleep(uint32_t wakes);     // unless somebody was woken since

    std::atomic<uint32_t> m_count = 0;
    std::atomic<uint32_t> m_wakes = 0;
};
