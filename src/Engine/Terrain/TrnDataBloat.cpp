// Not built yet.
#include "Engine/Terrain/Terrain.h"

bool TrnBloat(const Rect&, std::span<const uint8_t>, MsProgress&, ByteWriter&)
{
    return true;
}
