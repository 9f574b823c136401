// Keeps the graphics device alive for as long as the events of its game are.
#pragma once

#include "Graphics/Core/GrHandle.h"

struct EvtContext;

// Checks at once that the device accepts its settings.
void EvtGrValidateDevice(EvtContext* context, HGrDevice device);
void EvtGrReleaseDevice();
