// The plain records of graphics maths that the core and the device layers share.
#pragma once

#include "Base/rtl/Types.h"

// What a matrix holds besides a translation; the fast paths choose by these bits.
enum GrMatrixFlags : uint32_t
{
    GR_MATRIX_ROTATED = 0x1,
    GR_MATRIX_SCALED = 0x2,
    GR_MATRIX_NONUNIFORM = 0x4,     // the scale differs between axes
    GR_MATRIX_SHEARED = 0x8,        // x or y depends on z through an off-centre term
    GR_MATRIX_ORTHO = 0x10,         // an orthographic projection
};

// An affine matrix, three rows of four: a point p becomes (row0.(p,1), row1.(p,1), row2.(p,1)).
struct GrMatrix
{
    float rows[3][4];
    uint32_t flags;     // GrMatrixFlags
};

// A matrix as the device takes it: row vectors, stored row by row.
struct GrMatrix4x4
{
    float rows[4][4];
};

struct GrVector4
{
    float x, y, z, w;
};

// The distance of a point is a x + b y + c z + d.
struct GrPlane
{
    float a, b, c, d;
};
