// Not built yet.
#include "Engine/Props/Props.h"

OwnedProps PropsImport(const Rect& map, std::span<const uint8_t>, const MsNames&, bool)
{
    return PropsCreate(map);
}

bool PropsBloat(std::span<const uint8_t>, const MsNames&, MsProgress&, ByteWriter&)
{
    return true;
}
