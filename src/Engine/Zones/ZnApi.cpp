// Not built yet.
#include "Engine/Zones/Zones.h"

struct ZoneContent
{
};

ZoneSet::ZoneSet(const Rect& world, uint32_t mapFlags) : rect(world), flags(mapFlags)
{
}

ZoneSet::~ZoneSet() = default;

OwnedZones ZnCreate(const Rect& rect, uint32_t mapFlags)
{
    return OwnedZones(new ZoneSet(rect, mapFlags));
}

void ZnDestroy(ZoneSet* zones)
{
    delete zones;
}
