// Not built yet.
#include "Engine/Controls/CtlProgress.h"

constinit const FrClass CtlProgressProc{};

void CtlProgressSet(FrameId, uint32_t, uint32_t)
{
}

bool CtlProgressIsVertical(const Rect&)
{
    return false;
}

Rect CtlProgressTurnRect(const Rect&)
{
    return {};
}

void CtlProgressTurnModel(HGrModel)
{
}
