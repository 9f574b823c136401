#include "Ui/BareControls/CtlPopup.h"

bool CtlMouseTrail::HasMoved(FrameId frame, const FrMouse& now)
{
    const Vec2 point = FrMapPoint(frame, {now.x, now.y}), before = std::exchange(m_last, point);
    const float least = FrGetPixelSize() / 2;
    return !(std::abs(point.x - before.x) < least && std::abs(point.y - before.y) < least);
}

void CtlPlacePopup(FrameId control, FrameId popup, const Rect& outer, const CtlPopupPlace& place, float mostHeight)
{
    const float width = std::max(outer.x1 - outer.x0 - place.inset + place.extraWidth, 0.0f);
    const float x = outer.x0 + place.inset;
    const float below = outer.y0 + place.upBelow, above = outer.y1 + place.upAbove;     // where the list begins
    const float roomBelow = FrMapPoint(control, {x, below}).y;
    const float roomAbove = FrGetScreenSize().height - FrMapPoint(control, {x, above}).y;

    float height = FrMeasure(popup, {width, mostHeight}).height;
    const bool isBelow = height <= roomBelow || roomBelow >= roomAbove;
    if (const float room = isBelow ? roomBelow : roomAbove; height > room)
        height = FrMeasure(popup, {width, std::max(room, 0.0f)}).height;
    const float y = isBelow ? below - height : above;
    FrSetPlacement(popup, {x, y, x + width, y + height});
}
