// The entries of the Direct3D layer, which the graphics core finds in the table of layers.
#pragma once

#include "Graphics/Core/Ddi.h"

// Executes a buffer of packets for one device, and answers what the last one gave. The first thread that calls owns
// the layer until its last device is gone.
DdiResult Dx9DdiExecute(uint32_t device, uint32_t byteCount, const void* packets);
DdiResult Dx8DdiExecute(uint32_t device, uint32_t byteCount, const void* packets);     // through Direct3D 8
