// Not built yet.
#include "Engine/Map/MapVis.h"

uint32_t MapVisViews(uint32_t, int32_t, int32_t)
{
    return 3;
}
