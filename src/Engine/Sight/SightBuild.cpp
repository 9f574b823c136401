// Not built yet.
#include "Engine/Sight/Sight.h"

bool StBloat(const Rect&, std::span<const uint8_t>, const PropSet&, ZoneSet&, ByteWriter&)
{
    return true;
}
