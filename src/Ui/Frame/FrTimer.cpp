// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrTimerSet(FrameId, uint32_t, float)
{
}

void FrTimerKill(FrameId, uint32_t)
{
}

void FrTimerOnGone(FrFrame&)
{
}

void FrTimerAdvance(float)
{
}
