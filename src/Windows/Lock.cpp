#include "Win/Lock.h"

#include "Win/Kernel.h"

namespace
{
SRWLOCK* System(void*& lock)
{
    static_assert(sizeof(SRWLOCK) == sizeof(lock));
    return reinterpret_cast<SRWLOCK*>(&lock);
}
}

void WinLock::lock()
{
    if (m_owner.load(std::memory_order_relaxed) != GetCurrentThreadId())
    {
        AcquireSRWLockExclusive(System(m_lock));
        m_owner.store(GetCurrentThreadId(), std::memory_order_relaxed);
    }
    ++m_count;
}

bool WinLock::try_lock()
{
    if (m_owner.load(std::memory_order_relaxed) != GetCurrentThreadId())
    {
        if (!TryAcquireSRWLockExclusive(System(m_lock)))
            return false;
        m_owner.store(GetCurrentThreadId(), std::memory_order_relaxed);
    }
    ++m_count;
    return true;
}

void WinLock::unlock()
{
    if (--m_count)
        return;
    m_owner.store(0, std::memory_order_relaxed);
    ReleaseSRWLockExclusive(System(m_lock));
}
