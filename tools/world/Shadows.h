// What lies in the shade: of the land, and of whatever stands on it.
#pragma once

#include "Catalog.h"
#include "Engine/Terrain/Terrain.h"

// A model where it stands. The turn is clockwise from north, in degrees.
struct Standing
{
    const ModelEntry* model = nullptr;
    Vec3 place;     // z downward, as in the world
    float turn = 0, scale = 1;
    float rise = 0;     // of its right side, for each step that way
};

// The sun stands over the west edge, as high as the terrain says.
void CastShadows(Terrain& terrain, std::span<const Standing> things);
