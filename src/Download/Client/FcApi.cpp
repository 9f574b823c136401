// Not built yet.
#include "Download/Client/FcInt.h"

constinit ExeLock g_fcLock(LockRank::CONTENT);

void FcStart(HArchive, bool)
{
}

void FcStop()
{
}

uint32_t FcRequestFiles(std::span<const FileId>, uint32_t)
{
    return 1;
}

void FcReleaseRequest(uint32_t)
{
}

FcState FcGetRequestStatus(uint32_t)
{
    return FcState::DONE;
}

FcProgram FcGetServerStatus()
{
    return {};
}

uint32_t FcRequestExecutable()
{
    return 1;
}

FcState FcGetProgress(FcProgress& progress)
{
    progress = {};
    return FcState::DONE;
}

void FcSetMode(const FcMode&)
{
}

uint16_t FcGetPort()
{
    return FcSrvGetPort();
}

void FcOnServer(const FcServerInfo&)
{
}

bool FcOnFileReceived(FcReceived&&)
{
    return {};
}

void FcOnCancelReply(FileId)
{
}

void FcRefetchFile(const FcFile&)
{
}

bool FcApplyDependencyTable(std::span<const uint8_t>)
{
    return {};
}

void FcPump(bool)
{
}
