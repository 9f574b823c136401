// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrFade(FrameId, uint32_t, float, float, float)
{
}

void FrSetAlpha(FrameId, float)
{
}

float FrGetAlpha(FrameId)
{
    return 0;
}

void FrSetOwnAlpha(FrameId, bool)
{
}

void FrFadeOnReady(FrFrame&)
{
}

void FrFadeOnState(FrFrame&, uint32_t)
{
}

void FrFadeOnGone(FrFrame&)
{
}

void FrFadeUpdate(float)
{
}

float FrAlphaEffective(const FrFrame&)
{
    return 0;
}

HGrModel FrGetBackdrop(const FrFrame&)
{
    return nullptr;
}
