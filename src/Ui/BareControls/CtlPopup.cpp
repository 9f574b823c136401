#include "Ui/BareControls/CtlPopup.h"

void CtlPlacePopup(FrameId control, FrameId popup, const Rect& outer, const CtlPopupPlace& place, float mostHeight)
{
    const float width = std::max(outer.x1 - outer.x0 - place.inset + place.extraWidth, 0.0f);
    const float height = FrMeasure(popup, {width, mostHeight}).height;
    const float x = outer.x0 + place.inset;
    float y = outer.y0 - height + place.upBelow;
    if (FrMapPoint(control, {x, y}).y < 0)
        y = outer.y1 + place.upAbove;
    FrSetPlacement(popup, {x, y, x + width, y + height});
}
