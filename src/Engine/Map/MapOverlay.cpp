// Not built yet.
#include "Engine/Map/MapRecord.h"

struct MapOverlaySet
{
};

void MapOverlaysDestroy(MapOverlaySet* overlays)
{
    delete overlays;
}
