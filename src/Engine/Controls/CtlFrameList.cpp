// Not built yet.
#include "Engine/Controls/CtlFrameList.h"

constinit const FrClass CtlFrameListProc{};
constinit const FrClass CtlFrameListSelectProc{};

FrameId CtlFrameListAddItem(FrameId, const FrNew&)
{
    return {};
}

FrameId CtlFrameListGetItem(FrameId, uint32_t)
{
    return {};
}

Rect CtlFrameListGetItemRect(FrameId, uint32_t)
{
    return {};
}

CtlFrameListSelection CtlFrameListGetSelection(FrameId)
{
    return {};
}
