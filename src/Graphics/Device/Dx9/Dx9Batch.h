// Draw batches: the draws of a frame, in the order that changes the least state.
#pragma once

#include "Graphics/Core/Ddi.h"

struct Dx9Device;

struct Dx9Batch
{
    bool executing = false;     // buffers must stay while it is set
};

// Also all packets inside the batch.
DdiResult Dx9DrawBatch(Dx9Device& device, const DdiDrawBatch& packet);
DdiResult Dx9SetLight(Dx9Device& device, const DdiLight& packet);

// After each creation and reset of the device: nothing is known to be set.
void Dx9BatchReset(Dx9Device& device);
