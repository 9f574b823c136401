// The lighting mode (ModelApi.h) for those who show models beside a map. Whoever makes lights for models heeds it.
#pragma once

#include "Model/ModelApi.h"

// The mode is on while anybody holds it, whatever map comes or goes meanwhile. Counts.
void ModelHoldLightingMode(bool on);

// How much of its strength a light for models has now: they take half the light twice.
inline float ModelGetLightShare()
{
    return ModelGetLightingMode() ? 0.5f : 1.0f;
}
