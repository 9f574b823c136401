// Not built yet.
#include "Engine/Terrain/TrnTex.h"

std::shared_ptr<const TrnSource> TrnTexFileLoad(const char16_t* name)
{
    TrnSource source;
    source.name = name;
    return std::make_shared<const TrnSource>(source);
}

bool TrnTexBloat(std::span<const uint8_t>, ByteWriter&)
{
    return false;
}
