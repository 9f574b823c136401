// The asking side of failures on request.
#pragma once

#include "Win/Direct3D9.h"
#include "Win/Direct3DFaults.h"

extern bool g_gfxFaultsDue;
extern bool g_gfxLimited;     // vertex shaders, to what the oldest cards had
HRESULT GfxTakeFault(GfxCall call);

// Reads KY_D3D_FAIL; once, when Direct3D starts.
void GfxFailFromEnvironment();
