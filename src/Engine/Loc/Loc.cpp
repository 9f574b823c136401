// Not built yet.
#include "Engine/Loc/Loc.h"

#include "Engine/Map/MapFormat.h"

struct LocSet
{
};

void LocDestroy(LocSet* places)
{
    delete places;
}

OwnedLoc LocCreate()
{
    return OwnedLoc(new LocSet);
}

OwnedLoc LocImport(std::span<const uint8_t>)
{
    return LocCreate();
}

bool LocBloat(std::span<const uint8_t>, ByteWriter&)
{
    return true;
}

std::span<const LocPoint> LocGetPoints(const LocSet&, uint32_t)
{
    return {};
}
