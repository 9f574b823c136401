// Locks of the system: critical sections, and the lock object that counts its holders.
#pragma once

#include "Win/Kernel.h"

inline void OsCriticalSectionInit(CRITICAL_SECTION* section)
{
    InitializeCriticalSection(section);
}
inline void OsCriticalSectionDelete(CRITICAL_SECTION* section)
{
    DeleteCriticalSection(section);
}
inline void OsCriticalSectionEnter(CRITICAL_SECTION* section)
{
    EnterCriticalSection(section);
}
inline void OsCriticalSectionLeave(CRITICAL_SECTION* section)
{
    LeaveCriticalSection(section);
}

struct OsLock
{
    LONG holders;
    HANDLE semaphore;
    HANDLE event;
};

void OsLockCreate(OsLock* lock);
void OsLockDestroy(OsLock* lock);     // nobody may hold it
