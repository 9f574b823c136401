// Not built yet.
#include "Engine/Controls/CtlPage.h"

constinit const FrClass CtlPageProc{};

FrameId CtlPageAdd(FrameId, CodedText, const FrNew&)
{
    return {};
}

void CtlPageShow(FrameId, int32_t)
{
}

int32_t CtlPageGetShown(FrameId)
{
    return 0;
}

FrameId CtlPageGet(FrameId, int32_t)
{
    return {};
}
