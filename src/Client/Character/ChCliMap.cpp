// Not built yet.
#include "Client/Character/ChCliInt.h"

std::span<const CharCliMarker> CharCliMarkerEnum()
{
    return {};
}

const CharCliMarker* CharCliMarkerGet(uint32_t)
{
    return {};
}

const CharCliExploreMap& CharCliExploreMapGet()
{
    static const CharCliExploreMap NONE{};
    return NONE;
}

PathPos CharCliGetMarkedPosition()
{
    return {};
}

void CharCliMarkerSelect(uint32_t)
{
}

void CharCliCompassSendDrawing(uint32_t stroke, std::span<const CompassPoint> points)
{
    Out::CompassDraw out{.stroke = stroke};
    if (!ED_CHECK(points.size() <= std::size(out.cells.items)))
        return;
    for (const CompassPoint& point : points)
        out.cells.items[out.cells.count++] = {static_cast<int16_t>(point.x), static_cast<int16_t>(point.y)};
    GameSend(out);
}
