// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrSetMouseMask(FrameId, uint32_t, uint32_t)
{
}

FrameId FrGetHoverFrame()
{
    return {};
}

void FrMouseBeginRelative(OsMouseButton)
{
}

bool FrIsMouseButtonDown(OsMouseButton)
{
    return false;
}

void FrMouseOnReady(FrFrame&)
{
}

void FrMouseOnState(FrFrame&, uint32_t)
{
}

void FrMouseOnDestroy(FrFrame&)
{
}

void FrMouseEvent(EvtType, const EvtMouse&)
{
}

void FrMouseInvalidate()
{
}

void FrMouseDeferredMove()
{
}

bool FrMouseCancelKey()
{
    return false;
}
