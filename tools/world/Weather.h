// The air of a world: skies, light, fog, clouds, wind and water.
#pragma once

#include "../Support/MapWriter.h"
#include "Describe.h"

void AddWeather(const WorldDescription& world, MapFileMaker& file);
