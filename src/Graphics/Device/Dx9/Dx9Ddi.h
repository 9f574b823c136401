// The Direct3D 9 layer's entry, which the graphics core finds in the table of layers.
#pragma once

#include "Graphics/Core/Ddi.h"

// Executes a buffer of packets for one device, and answers what the last one gave. The first thread that calls owns
// the layer until its last device is gone.
DdiResult Dx9DdiExecute(uint32_t device, uint32_t byteCount, const void* packets);
