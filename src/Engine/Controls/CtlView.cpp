// Not built yet.
#include "Engine/Controls/CtlView.h"

constinit const FrClass CtlViewProc{};

FrameId CtlViewSetContent(FrameId, const CtlViewContent&)
{
    return {};
}

FrameId CtlViewSetHeader(FrameId, const CtlViewContent&)
{
    return {};
}

FrameId CtlViewGetContent(FrameId)
{
    return {};
}

FrameId CtlViewGetHeader(FrameId)
{
    return {};
}
