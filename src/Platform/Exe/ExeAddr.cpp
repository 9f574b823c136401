#include "Platform/Exe/ExeAddr.h"

#include "Base/Error/Check.h"

uint32_t ExeAddrLookup(ExeAddrLookupProc, const char16_t*, uint16_t, uintptr_t)
{
    ED_NOT_IMPLEMENTED();
    return 0;
}
void ExeAddrCancelLookup(ExeAddrLookupProc, uint32_t)
{
}
void ExeAddrStopThread(uint32_t)
{
}
