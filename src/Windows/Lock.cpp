#include "Win/Lock.h"

#include "Win/Kernel.h"
#include "Win/Sleepers.h"

namespace
{
SRWLOCK* System(void*& lock)
{
    static_assert(sizeof(SRWLOCK) == sizeof(lock));
    return reinterpret_cast<SRWLOCK*>(&lock);
}

CONDITION_VARIABLE* Condition(void*& condition)
{
    static_assert(sizeof(CONDITION_VARIABLE) == sizeof(condition));
    return reinterpret_cast<CONDITION_VARIABLE*>(&condition);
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

void WinSleepers::Wake(uint32_t most)
{
    if (!m_count)
        return;
    Lock();     // whoever counts sleeps then
    const uint32_t count = m_count;
    Unlock();
    if (most >= count)
        return WakeAllConditionVariable(Condition(m_isWoken));
    for (; most > 0; --most)
        WakeConditionVariable(Condition(m_isWoken));
}

void WinSleepers::Lock()
{
    AcquireSRWLockExclusive(System(m_lock));
}

void WinSleepers::Unlock()
{
    ReleaseSRWLockExclusive(System(m_lock));
}

void WinSleepers::Sleep()
{
    SleepConditionVariableSRW(Condition(m_isWoken), System(m_lock), INFINITE, 0);
}
