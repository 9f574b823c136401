// Not built yet.
#include "Ui/Frame/FrInt.h"

constinit const FrClass FrColorFillProc{};

FrameId FrCreate(FrameId, const FrNew&)
{
    return {};
}

void FrCreateChildren(FrameId, std::span<const FrChild>)
{
}

bool FrClose(FrameId)
{
    return false;
}

void FrDestroy(FrameId)
{
}

void FrDestroyChildren(FrameId)
{
}

bool FrIsValid(FrameId)
{
    return false;
}

bool FrIsDestroying(FrameId)
{
    return false;
}

uint32_t FrTestStyle(FrameId, uint32_t)
{
    return 0;
}

void FrSetUserValue(FrameId, uint32_t)
{
}

uint32_t FrGetUserValue(FrameId)
{
    return 0;
}

uint32_t FrHandlerPush(FrameId, const FrClass*, uint32_t)
{
    return 0;
}

void FrHandlerReplace(FrameId, uint32_t, const FrClass*, uint32_t)
{
}

void FrHandlerPop(FrameId, uint32_t)
{
}

bool FrHandlerHas(FrameId, const FrClass*)
{
    return false;
}

void FrHandlerSetFlags(FrameId, const FrClass*, uint32_t, uint32_t)
{
}
