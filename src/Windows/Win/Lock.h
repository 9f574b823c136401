// A lock that stands in static objects before any code runs, as the library's own can't here. The thread that holds it may
// take it again.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

class WinLock
{
public:
    constexpr WinLock() = default;
    WinLock(const WinLock&) = delete;
    WinLock& operator=(const WinLock&) = delete;

    void lock();
    bool try_lock();
    void unlock();

private:
    void* m_lock = nullptr;     // an SRWLOCK
    std::atomic<uint32_t> m_owner = 0;
    uint32_t m_count = 0;
};
