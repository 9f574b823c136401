// Not built yet.
#include "Engine/Controls/CtlScroll.h"

constinit const FrClass CtlScrollProc{};

CtlScrollInfo CtlScrollGetRange(FrameId)
{
    return {};
}

bool CtlScrollIsNeeded(FrameId)
{
    return false;
}
