// Not built yet.
#include "Engine/Zones/Zones.h"

OwnedZones ZnImport(const Rect& rect, uint32_t mapFlags, std::span<const uint8_t>, const MsNames&)
{
    return ZnCreate(rect, mapFlags);
}

bool ZnBloat(const Rect&, uint32_t, std::span<const uint8_t>, ByteWriter&)
{
    return true;
}
