// What stands and grows on a world, and what lies along its water.
#pragma once

#include "../Support/MapWriter.h"
#include "Land.h"
#include "Shadows.h"

// Where the props stand on that ground.
std::vector<Standing> PlaceProps(const WorldDescription& world, const Terrain& terrain);

void AddThings(const WorldDescription& world, const Land& land, const Terrain& terrain, std::span<const Standing> props,
               MapFileMaker& file);
