// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrLayoutAddRule(FrameId, uint32_t, uint32_t, uint32_t)
{
}

void FrLayoutPlaceChildren(FrFrame&, FrArea)
{
}

FrArea FrLayoutMeasure(FrFrame&, FrArea)
{
    return {};
}
