// Not built yet.
#include "Engine/Zones/Zones.h"

void ZnUpdate(ZoneSet&, const Vec3&, const Vec3&)
{
}

void ZnRender(ZoneSet&, uint32_t, float, float, uint32_t, std::vector<HGrModel>&)
{
}

void ZnEnableUpdates(ZoneSet&, bool)
{
}

void ZnEnumPlacements(ZoneSet&, uint32_t, bool, std::vector<ZnPlacementRecord>&)
{
}
