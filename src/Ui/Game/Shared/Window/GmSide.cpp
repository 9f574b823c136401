#include "Ui/Game/Shared/Window/GmSide.h"

#include "Ui/Frame/FrRect.h"
#include "Ui/Frame/FrScreen.h"
#include "Ui/Frame/FrTip.h"

#include <utility>

GmSide::GmSide(const Rect& rect, FrArea around)
    : isLeft(rect.x0 + rect.x1 <= around.width), isLower(rect.y0 + rect.y1 <= around.height),
      isTall(rect.y1 - rect.y0 > rect.x1 - rect.x0)
{
}

Rect GmSide::Mirror(const Rect& rect) const
{
    Rect mirrored = rect;
    if (!isLeft)
        std::swap(mirrored.x0, mirrored.x1);
    if (!isLower)
        std::swap(mirrored.y0, mirrored.y1);
    return mirrored;
}

Rect GmSide::Around(const Rect& rect, const Rect& margins) const
{
    Rect by = margins, around;
    const bool turnsX = isTall && !isLeft, turnsY = !isTall && !isLower;
    if (turnsX)
        std::swap(by.x0, by.x1);
    if (turnsY)
        std::swap(by.y0, by.y1);
    around = {rect.x0 - by.x0, rect.y0 - by.y0, rect.x1 + by.x1, rect.y1 + by.y1};
    if (turnsX)
        std::swap(around.x0, around.x1);
    if (turnsY)
        std::swap(around.y0, around.y1);
    return around;
}

void GmSide::SetTip(FrameId frame, float distance) const
{
    if (isTall)
        SetTipBeside(frame, distance);
    else if (isLower)
        FrTipSetPlacement(frame, FR_TIP_TOP | FR_TIP_LEFT, FR_TIP_BOTTOM | FR_TIP_LEFT, {0, distance});
    else
        FrTipSetPlacement(frame, FR_TIP_BOTTOM | FR_TIP_LEFT, FR_TIP_TOP | FR_TIP_LEFT, {0, -distance});
}

void GmSide::SetTipBeside(FrameId frame, float distance) const
{
    if (isLeft)
        FrTipSetPlacement(frame, FR_TIP_TOP | FR_TIP_RIGHT, FR_TIP_TOP | FR_TIP_LEFT, {distance, 0});
    else
        FrTipSetPlacement(frame, FR_TIP_TOP | FR_TIP_LEFT, FR_TIP_TOP | FR_TIP_RIGHT, {-distance, 0});
}

void GmSide::SetTipAtCorner(FrameId frame) const
{
    const uint32_t edge = isLeft ? FR_TIP_LEFT : FR_TIP_RIGHT;
    const uint32_t upper = FR_TIP_TOP | edge, lower = FR_TIP_BOTTOM | edge;
    FrTipSetPlacement(frame, isLower ? upper : lower, isLower ? lower : upper);
}

GmSide GmSideOnScreen(FrameId frame)
{
    const FrArea size = FrGetSize(frame), screen = FrGetScreenSize();
    const Vec2 corner = FrMapPoint(frame, {});
    return {{corner.x, corner.y, corner.x + size.width, corner.y + size.height}, screen};
}
