// A picture of the land from above, to judge it by before anybody stands in it.
#pragma once

#include "Describe.h"
#include "Engine/Terrain/Terrain.h"

// As a .ppm file, with four pixels for each side of a cell.
std::vector<uint8_t> DrawFromAbove(const WorldDescription& world, const Terrain& terrain);
