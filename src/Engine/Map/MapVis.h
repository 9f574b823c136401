// What can be seen of the ground: columns of 192 units around the camera, as hills hide them from it.
//
// View 0 is what the eye sees, view 1 what the water mirrors. Whatever stands on the map is asked about by its cell.
// The answers are good for the last MapVisUpdate; before the first one all is visible.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Engine/Services/MsOwned.h"
#include "Graphics/Core/GrHandle.h"

#include <cstdint>
#include <span>
#include <vector>

struct MapParams;

enum MapView : uint32_t
{
    MAP_VIEW_EYE = 0,
    MAP_VIEW_WATER = 1,
    MAP_VIEWS = 2
};

// Cells are twice as wide on each level: 192 units on the first, 3072 on the last.
constexpr uint32_t MAP_VIS_LEVELS = 5;

// A bit for each view that shows some of a cell: bit 0 for the eye, bit 1 for the water. Columns count from the west edge
// of the map, rows from its north edge. What lies too far away to be known is visible.
uint32_t MapVisViews(uint32_t level, int32_t column, int32_t row);

// --- For the map itself ---

// What a map's file says of columns that something hides for good.
struct MapVisData;
void MapVisDataDestroy(MapVisData* data);
using OwnedVisData = MsOwned<MapVisData, MapVisDataDestroy>;

// Null for a damaged chunk.
OwnedVisData MapVisDataImport(const MapParams& params, std::span<const uint8_t> bytes);

struct MapVisUpdated
{
    bool isNew = false;     // what can be seen was found anew, not just for another direction
    bool showsWater = false;
};
MapVisUpdated MapVisUpdate(const Vec3& eye, float waterZ);     // for the current camera of the graphics core

void MapVisReset();          // looks at the whole loaded map anew
void MapVisRelease();        // when it goes: all is visible until the next update
void MapVisToggleData();     // leaves out what the file says, to compare

// To look at what is known: boxes around the camera, green where something can be seen, and a picture of all of it, which
// is bound to the screen.
void MapVisDebugUpdate();
void MapVisDebugCollect(std::vector<HGrModel>& models);
void MapVisDebugOverlay(std::vector<HGrModel>& models);
