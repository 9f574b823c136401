#include "Platform/Exe/ExeIo.h"

#include "Base/Error/Check.h"

W9xFileRec* ExeIoOpen(const char16_t*, ExeIoDoneProc, ExeFileError*, uint32_t, uintptr_t, uint64_t*, uint64_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

void ExeIoRelease(W9xFileRec*, uint64_t)
{
    ED_NOT_IMPLEMENTED();
}

uint32_t ExeIoRead(W9xFileRec*, void*, uint64_t, uint32_t, uint32_t, uintptr_t, ExeFileError*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t ExeIoWrite(W9xFileRec*, const void*, uint64_t, uint32_t, uint32_t, uintptr_t, ExeFileError*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t ExeIoFlush(W9xFileRec*, bool, uint64_t, uintptr_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t ExeIoQueueMarker(W9xFileRec*, bool, uintptr_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeIoWait(W9xFileRec*, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

bool ExeIoDelete(const char16_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
