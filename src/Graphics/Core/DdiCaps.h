// What an adapter can do, as its device layer answers it and reports it in GR_SET_CAPS.
#pragma once

#include "Base/rtl/Types.h"

enum DdiCaps : uint32_t
{
    DDI_CAP_CUBE_MIPS = 0x1,
    DDI_CAP_ANISOTROPIC = 0x2,
    DDI_CAP_TRILINEAR = 0x4,
    DDI_CAP_GAMMA = 0x8,     // full-screen only
    DDI_CAP_HARDWARE = 0x10,
    DDI_CAP_RASTERIZER = 0x20,
    DDI_CAP_TRANSFORM = 0x40,
    DDI_CAP_DIRECT3D_8 = 0x80,
    DDI_CAP_SAMPLES_2 = 0x100,     // level 1 of GR_SET_MULTISAMPLE; the next two are levels 2 and 3
    DDI_CAP_SAMPLES_3 = 0x200,
    DDI_CAP_SAMPLES_4 = 0x400,
    DDI_CAP_ANY_SIZE = 0x800,     // textures whose sides are no powers of two
    DDI_CAP_PIXEL_SHADERS = 0x1000,
    DDI_CAP_PIXEL_SHADERS_1_4 = 0x2000,
    DDI_CAP_PIXEL_SHADERS_2 = 0x4000,
    DDI_CAP_REFERENCE = 0x8000,
    DDI_CAP_TARGETS = 0x10000,           // textures can be drawn to
    DDI_CAP_ALPHA_TARGETS = 0x20000,     // also those with alpha
    DDI_CAP_STENCIL = 0x40000,
    DDI_CAP_VERTEX_SHADERS_USED = 0x80000,
    DDI_CAP_VERTEX_SHADERS = 0x100000,
    DDI_CAP_BYTE_VERTICES = 0x200000,     // shaders read four bytes as numbers
    DDI_CAP_WINDOWED = 0x400000,

    DDI_CAPS_SAMPLES = DDI_CAP_SAMPLES_2 | DDI_CAP_SAMPLES_3 | DDI_CAP_SAMPLES_4,
};
