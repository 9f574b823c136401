// Affine matrices: p' = R p + t, with flags that let inverses and normals take the cheap way.
//
// A product has the flags of both factors. Only GrMatrixStrip takes flags away.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrMath.h"

constexpr GrMatrix GR_MATRIX_IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0};

using GrMatrixRows = float[3][4];

void GrMatrixSetIdentity(GrMatrix& m);
GrMatrix GrMatrixMultiply(const GrMatrix& a, const GrMatrix& b);
GrMatrix GrMatrixMultiplyRows(const GrMatrix& a, const GrMatrixRows& rows, uint32_t flags);
GrMatrix GrMatrixPreMultiplyRows(const GrMatrixRows& rows, uint32_t flags, const GrMatrix& b);

// For rotations with an even scale.
void GrMatrixInvertRigid(GrMatrix& m);

// For any matrix; one that has no inverse, or mirrors, becomes all zero.
void GrMatrixInvert(GrMatrix& m);

float GrMatrixGetMaxScale(const GrMatrix& m);

// These find the flags themselves.
GrMatrix GrMatrixFromRows(const GrVector4& x, const GrVector4& y, const GrVector4& z);
GrMatrix GrMatrixFromAxes2d(const Vec3& x, const Vec3& y);     // each (x, y, translation)

// The matrix of an eye at a position that looks in a direction, of which z becomes the multiple.
GrMatrix GrMatrixLookTowards(const Vec3& position, const Vec3& direction, const Vec3& up);

enum GrMatrixParts : uint32_t
{
    GR_STRIP_TRANSLATION = 1,
    GR_STRIP_ROTATION = 2,
    GR_STRIP_SCALE = 4
};
void GrMatrixStrip(GrMatrix& m, uint32_t parts);

GrMatrix GrMatrixTranslateLocal(const GrMatrix& m, const Vec3& v);
GrMatrix GrMatrixTranslateWorld(const GrMatrix& m, const Vec3& v);

inline Vec3 GrMatrixGetTranslation(const GrMatrix& m)
{
    return {m.rows[0][3], m.rows[1][3], m.rows[2][3]};
}

inline Vec3 GrMatrixTransformPoint(const GrMatrix& m, const Vec3& p)
{
    const auto& r = m.rows;
    return {r[0][0] * p.x + r[0][1] * p.y + r[0][2] * p.z + r[0][3],
            r[1][0] * p.x + r[1][1] * p.y + r[1][2] * p.z + r[1][3],
            r[2][0] * p.x + r[2][1] * p.y + r[2][2] * p.z + r[2][3]};
}

inline Vec3 GrMatrixTransformVector(const GrMatrix& m, const Vec3& v)
{
    const auto& r = m.rows;
    return {r[0][0] * v.x + r[0][1] * v.y + r[0][2] * v.z, r[1][0] * v.x + r[1][1] * v.y + r[1][2] * v.z,
            r[2][0] * v.x + r[2][1] * v.y + r[2][2] * v.z};
}

// For any matrix, also one that mirrors. What was flattened to nothing comes from the origin.
Vec3 GrMatrixInverseTransformPoint(const GrMatrix& m, const Vec3& p);
Vec3 GrMatrixInverseTransformVector(const GrMatrix& m, const Vec3& v);

// As a device takes them: row vectors.
GrMatrix4x4 GrMatrixToDeviceAffine(const GrMatrix& m);
GrMatrix4x4 GrMatrixToDeviceProjection(const GrMatrix& m);     // of a perspective
GrMatrix4x4 GrMatrixToDeviceTexture2d(const GrMatrix& m);

// The unit normal of a triangle, by the estimate.
Vec3 Vec3TriangleNormal(const Vec3& a, const Vec3& b, const Vec3& c);
