#include "Platform/Os/OsLock.h"

#include "Base/Error/Check.h"

void OsLockCreate(OsLock* lock)
{
    constexpr LONG MOST_HOLDERS = 1024;
    lock->holders = 0;
    lock->semaphore = CreateSemaphoreW(nullptr, 0, MOST_HOLDERS, nullptr);
    lock->event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
}

void OsLockDestroy(OsLock* lock)
{
    ED_CHECK(lock->holders == 0);
    CloseHandle(lock->semaphore);
    CloseHandle(lock->event);
}
