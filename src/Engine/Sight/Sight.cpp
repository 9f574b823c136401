// Not built yet.
#include "Engine/Sight/Sight.h"

struct SightSet
{
};

void StDestroy(SightSet* sight)
{
    delete sight;
}

OwnedSight StCreate(const PathGuid&, const Rect&)
{
    return OwnedSight(new SightSet);
}

OwnedSight StImport(const PathGuid& guid, const Rect& map, std::span<const uint8_t>)
{
    return StCreate(guid, map);
}

float StQuerySegment(SightSet&, const Vec3&, const Vec3&, uint32_t, float)
{
    return 1;
}

void StSetBlockerState(SightSet&, uint32_t, uint32_t)
{
}
