// Vertex formats: each bit adds one attribute, and the attributes follow each other in bit order, unpadded.
#pragma once

#include "Base/rtl/Types.h"

using GrFvf = uint32_t;

enum : GrFvf
{
    GR_FVF_POSITION = 0x1,          // 3 floats
    GR_FVF_MATRIX_INDEX = 0x2,      // a word whose low byte chooses the vertex's matrix
    GR_FVF_NORMAL = 0x4,            // 3 floats
    GR_FVF_COLOR = 0x8,             // ARGB
    GR_FVF_TANGENT = 0x10,          // 3 floats
    GR_FVF_BINORMAL = 0x20,         // 3 floats
    GR_FVF_PACKED_FRAME = 0x40,     // normal, tangent and binormal, a packed word each
    GR_FVF_TEXCOORD0 = 0x100,       // 2 floats; sets 1 to 7 in the bits that follow
};

constexpr uint32_t GR_FVF_TEXCOORD_SETS = 8;
constexpr uint32_t GR_FVF_TEXCOORD_SHIFT = 8;
