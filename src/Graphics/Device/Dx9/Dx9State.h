// Render, sampler, stage and shader state of a Direct3D 9 device, and the programs of its materials.
//
// States go to the device only when it does not hold them already.
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Win/Direct3D9.h"

struct Dx9Device;

struct Dx9State
{
};

// Around each creation and reset of the device. A reset leaves the device with the default states.
void Dx9ShaderStateReset(Dx9Device& device);
void Dx9ShaderStateRelease(Dx9Device& device);

// Makes the programs of a material ready; FAILED when none of them runs on this device.
DdiResult Dx9MaterialPrepare(Dx9Device& device, uint32_t material);
void Dx9MaterialProgramDestroy(Dx9Device& device, uint32_t material);
