// Not built yet.
#include "Ui/Frame/FrInt.h"

FrArea FrGetScreenSize()
{
    return {};
}

float FrGetPixelSize()
{
    return 0;
}

void FrSetScreenSize(ImgSize)
{
}

float FrSnapToPixel(float)
{
    return 0;
}

Vec2 FrSnapPointToPixel(Vec2)
{
    return {};
}

Vec2 FrMapPoint(FrameId, Vec2, FrameId)
{
    return {};
}

Vec2 FrPointFromNormalized(FrameId, Vec2)
{
    return {};
}

void FrSetViewProjection(FrameId, float, float)
{
}

Vec2 FrPointToNormalized(const FrFrame&, Vec2)
{
    return {};
}

Vec2 FrPointToScreen(const FrFrame&, Vec2)
{
    return {};
}

Vec2 FrPointFromScreen(const FrFrame&, Vec2)
{
    return {};
}

void FrBeginDrawClient(const FrFrame&)
{
}

void FrBeginDrawClip(const FrFrame&)
{
}
