// Not built yet.
#include "Download/Client/FcInt.h"

void FcSrvStart(bool)
{
}

void FcSrvStop()
{
}

FcState FcSrvGetState()
{
    return FcState::NO_SERVER;
}

bool FcSrvSendRequest(std::span<const FcWanted>)
{
    return {};
}

bool FcSrvSendCancel()
{
    return {};
}

void FcSrvSetBusy(bool)
{
}

void FcSrvDropServer()
{
}

void FcSrvSetWindow(uint32_t)
{
}

uint16_t FcSrvGetPort()
{
    return 6112;
}

FcTransfer FcSrvGetTransfer()
{
    return {};
}
