// Not built yet.
#include "Engine/Map/MapVis.h"

struct MapVisData
{
};

void MapVisDataDestroy(MapVisData* data)
{
    delete data;
}

OwnedVisData MapVisDataImport(const MapParams&, std::span<const uint8_t>)
{
    return nullptr;
}

uint32_t MapVisViews(uint32_t, int32_t, int32_t)
{
    return 3;
}
