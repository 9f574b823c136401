// Not built yet.
#include "Engine/Controls/CtlTextSelectable.h"

constinit const FrClass CtlTextSelectableProc{};

bool CtlTextSelectableIsSelectable(FrameId)
{
    return false;
}

bool CtlTextSelectableIsSelected(FrameId)
{
    return false;
}

const char16_t* CtlTextSelectableGetText(FrameId)
{
    return u"";
}

void CtlTextSelectableSetNumber(FrameId, int32_t, float)
{
}

int32_t CtlTextSelectableNaturalCompare(const char16_t*, const char16_t*)
{
    return 0;
}

bool CtlTextSelectableCompareFrames(FrameId, FrameId)
{
    return false;
}
