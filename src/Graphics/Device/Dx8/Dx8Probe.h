// While frames take long, Direct3D 8 draws a tiny picture with each and reads it back: so the device never falls further
// behind than one frame, and the mouse with it.
#pragma once

#include "Win/Direct3D9.h"

#include <cstdint>

struct Dx9Device;

struct Dx8Probe
{
    IDirect3DSurface9* target = nullptr;     // null where it can't be had: then nothing is drawn
    IDirect3DSurface9* copy = nullptr;
    uint64_t lastPresent = 0;     // file time
    bool isOn = false;
};

// Around each creation and reset.
void Dx8ProbeCreate(Dx9Device& device);
void Dx8ProbeRelease(Dx9Device& device);

void Dx8ProbeNoteFrame(Dx9Device& device, uint64_t milliseconds);     // how long the last one took
void Dx8ProbeDraw(Dx9Device& device);                                 // in each new scene
void Dx8ProbeRead(Dx9Device& device);                                 // after the last scene of a frame
