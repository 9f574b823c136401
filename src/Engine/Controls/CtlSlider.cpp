// Not built yet.
#include "Engine/Controls/CtlSlider.h"

constinit const FrClass CtlSliderProc{};

void CtlSliderSetValue(FrameId, int32_t)
{
}

int32_t CtlSliderGetValue(FrameId)
{
    return 0;
}
