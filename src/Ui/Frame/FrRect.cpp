// Not built yet.
#include "Ui/Frame/FrInt.h"

void FrSetPlacement(FrameId, const Rect&)
{
}

void FrSetPlacementEx(FrameId, const Rect&, uint32_t)
{
}

void FrSetPosition(FrameId, Vec2)
{
}

void FrSetSize(FrameId, FrArea)
{
}

void FrSetWidth(FrameId, float)
{
}

void FrSetHeight(FrameId, float)
{
}

void FrSetPlacementRecord(FrameId, const FrPlacementRecord&)
{
}

FrPlacementRecord FrGetPlacementRecord(FrameId)
{
    return {};
}

void FrSetPositionFromTop(FrameId, Vec2)
{
}

Vec2 FrGetPositionFromTop(FrameId)
{
    return {};
}

void FrSetChildOffset(FrameId, Vec2)
{
}

void FrSetMinSize(FrameId, FrArea)
{
}

FrArea FrGetMinSize(FrameId)
{
    return {};
}

void FrSetMaxSize(FrameId, FrArea)
{
}

FrArea FrGetMaxSize(FrameId)
{
    return {};
}

FrMetrics FrGetMetrics(FrameId)
{
    return {};
}

FrArea FrGetSize(FrameId)
{
    return {};
}

Rect FrGetVisibleRect(FrameId)
{
    return {};
}

FrArea FrMeasure(FrameId, FrArea)
{
    return {};
}

Rect FrGetMargins(FrameId)
{
    return {};
}

void FrUpdateRect(FrameId)
{
}

void FrInvalidateRect(FrameId)
{
}

void FrRectOnCreate(FrFrame&)
{
}

void FrRectOnReady(FrFrame&)
{
}

void FrRectOnGone(FrFrame&)
{
}

void FrRectQueue(FrFrame&)
{
}

void FrRectResetAll()
{
}

void FrLayoutPending()
{
}

FrZone FrRectHitTest(FrFrame&, Vec2)
{
    return {};
}

Rect FrGetClipRect(const FrFrame&)
{
    return {};
}
