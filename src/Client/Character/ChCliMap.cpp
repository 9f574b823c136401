// Not built yet.
#include "Client/Character/ChCli.h"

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

void CharCliCompassSendDrawing(uint32_t, std::span<const CompassPoint>)
{
}
