// The plain records of graphics maths that the core and the device layers share.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Base/rtl/Types.h"

constexpr float GR_FULL_TURN = 6.2831855f;     // radians

// The near plane lies at this part of the far distance. Depths run from there to 1.
constexpr float GR_NEAR_PART = 1.0f / 1024;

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

struct GrPlane
{
    float a, b, c, d;
};

inline float GrPlaneDistance(const GrPlane& plane, const Vec3& p)
{
    return plane.a * p.x + plane.b * p.y + plane.c * p.z + plane.d;
}
