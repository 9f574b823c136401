// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrTipSet(FrameId, const FrClass*, const FrParam&, uint32_t)
{
}

void FrTipClear(FrameId)
{
}

bool FrTipHas(FrameId)
{
    return false;
}

void FrTipSetPlacement(FrameId, uint32_t, uint32_t, Vec2)
{
}

void FrTipShowFor(FrFrame*)
{
}

void FrTipOnDestroy(FrFrame&)
{
}
