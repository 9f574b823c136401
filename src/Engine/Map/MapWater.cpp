// Not built yet.
#include "Engine/Map/MapWater.h"

struct MapWater
{
    float level = 0;
};

void MapWaterDestroy(MapWater* water)
{
    delete water;
}

OwnedWater MapWaterCreate()
{
    return OwnedWater(new MapWater);
}

OwnedWater MapWaterImport(std::span<const uint8_t>, const MsNames&)
{
    return MapWaterCreate();
}

bool MapWaterUpdate(MapWater& water, const Vec3&, float, const Vec3&, uint32_t, const MapWaterLook& look)
{
    water.level = -look.level;
    return false;
}

void MapWaterSetBaseTextureName(MapWater&, const char16_t*)
{
}

void MapWaterSetBumpTextureName(MapWater&, const char16_t*)
{
}

float MapWaterGetLevel(const MapWater& water)
{
    return water.level;
}

void MapWaterAddToRenderList(MapWater&, std::vector<HGrModel>&)
{
}

void MapWaterRenderReflection(MapWater&, std::span<const HGrModel>)
{
}
