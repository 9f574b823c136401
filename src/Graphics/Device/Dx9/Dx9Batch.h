// Draw batches: the draws of a frame, in the order that changes the least state.
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Win/Direct3D9.h"

#include <array>

struct Dx9Device;

struct Dx9LightSlot
{
    DdiLightKind kind = DdiLightKind::DIRECTIONAL;
    GrVector4 place = {};       // position, or where the light goes
    GrVector4 diffuse = {};     // red, green, blue, 0
    GrVector4 ambient = {};
    float attenuation = 0;     // intensity at one unit's distance is its reciprocal
    float range = 0;
};

struct Dx9Batch
{
    bool executing = false;     // buffers must stay while it is set

    std::array<Dx9LightSlot, DDI_LIGHT_SLOTS> lights;

    // What the device holds of the states that draws set by themselves. It starts with these after a reset.
    DWORD ambient = 0;
    DWORD colorWrite = 0xF;
    DWORD textureFactor = 0xFFFFFFFF;
    DWORD depthBias = 0;
    DWORD depthFunction = D3DCMP_LESSEQUAL;
    DWORD depthWrite = 1;
    DWORD depthTest = 1;
    DWORD fog = 0;
    DWORD multisample = 1;
};

// Also all packets inside the batch.
DdiResult Dx9DrawBatch(Dx9Device& device, const DdiDrawBatch& packet);
DdiResult Dx9SetLight(Dx9Device& device, const DdiLight& packet);

// After each creation and reset of the device: nothing is known to be set.
void Dx9BatchReset(Dx9Device& device);
