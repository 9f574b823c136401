// Not built yet.
#include "Download/Client/FcInt.h"

void FcArchiveStart(HArchive)
{
}

void FcArchiveStop()
{
}

FcPresence FcArchiveCheck(const FcFile&, uint32_t)
{
    return {.isPresent = true};
}

void FcArchiveReceive(FcReceived&&, FileId)
{
}

bool FcArchiveHasRoom()
{
    return true;
}

FcRoom FcGetLackingRoom()
{
    return {};
}

void FcArchiveSetMode(uint32_t, bool)
{
}

void FcArchiveResetPriorities()
{
}

void FcArchivePurgeStale()
{
}

bool FcArchiveProcess()
{
    return {};
}
