// What shining things mirror: small pictures of the sky, in all directions around some places.
#pragma once

#include "../Support/MapWriter.h"
#include "Land.h"

std::vector<uint8_t> MakeReflection(const WorldDescription& world);
void AddMirrors(const WorldDescription& world, const Land& land, MapFileMaker& file);
