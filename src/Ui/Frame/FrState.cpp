// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrShow(FrameId, uint32_t)
{
}

void FrEnable(FrameId, uint32_t)
{
}

bool FrIsShown(FrameId)
{
    return false;
}

bool FrIsVisible(FrameId)
{
    return false;
}

bool FrIsEnabled(FrameId)
{
    return false;
}

bool FrIsEnabledInWindow(FrameId)
{
    return false;
}

bool FrHasKeyFocus(FrameId)
{
    return false;
}

bool FrIsHovered(FrameId)
{
    return false;
}

void FrEnableCacheMessage(FrameId, bool)
{
}

void FrShowInterface(bool)
{
}

bool FrIsInterfaceShown()
{
    return false;
}

void FrSetInterfaceFrame(FrameId, bool)
{
}

void FrStateOnReady(FrFrame&)
{
}

void FrStateChange(FrFrame&, uint32_t, uint32_t)
{
}

bool FrIsSeen(const FrFrame&)
{
    return false;
}

bool FrCanBeUsed(const FrFrame&)
{
    return false;
}
