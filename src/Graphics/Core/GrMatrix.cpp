#include "Graphics/Core/GrMatrix.h"

#include "Base/rtl/Math.h"

#include <cmath>
#include <cstring>

namespace
{
constexpr float LEAST_DETERMINANT = 1e-8f;     // of a matrix that can be inverted
constexpr float SCALE_TOLERANCE = 0.01f;       // of a row's squared length

// Gives the near plane depth 0 on the device, and leaves the far one at 1.
constexpr float DEPTH_SCALE = 1 / (1 - GR_NEAR_PART);

Vec3 Row(const GrMatrix& m, size_t row)
{
    return {m.rows[row][0], m.rows[row][1], m.rows[row][2]};
}

void Multiply(const float (&a)[3][4], const float (&b)[3][4], float (&product)[3][4])
{
    for (size_t row = 0; row < 3; ++row)
    {
        for (size_t column = 0; column < 4; ++column)
            product[row][column] = a[row][0] * b[0][column] + a[row][1] * b[1][column] + a[row][2] * b[2][column];
        product[row][3] += a[row][3];
    }
}

// 1 over the squared length of a column: takes an even scale out of R^T twice, as an inverse must.
float InverseScale(const GrMatrix& m)
{
    if (!(m.flags & GR_MATRIX_SCALED))
        return 1;
    const float squared = m.rows[0][0] * m.rows[0][0] + m.rows[1][0] * m.rows[1][0] + m.rows[2][0] * m.rows[2][0];
    return squared > 0 ? 1 / squared : 0;
}

template <typename... Rows>
uint32_t FindScaleFlags(float first, Rows... others)
{
    const auto differs = [](float a, float b) { return std::abs(a - b) > SCALE_TOLERANCE; };
    if (!differs(first, 1) && !(differs(others, 1) || ...))
        return 0;
    return (differs(first, others) || ...) ? GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM : GR_MATRIX_SCALED;
}
}

void GrMatrixSetIdentity(GrMatrix& m)
{
    m = GR_MATRIX_IDENTITY;
}

GrMatrix GrMatrixMultiply(const GrMatrix& a, const GrMatrix& b)
{
    GrMatrix product;
    Multiply(a.rows, b.rows, product.rows);
    product.flags = a.flags | b.flags;
    return product;
}

GrMatrix GrMatrixMultiplyRows(const GrMatrix& a, const GrMatrixRows& rows, uint32_t flags)
{
    GrMatrix product;
    Multiply(a.rows, rows, product.rows);
    product.flags = a.flags | flags;
    return product;
}

GrMatrix GrMatrixPreMultiplyRows(const GrMatrixRows& rows, uint32_t flags, const GrMatrix& b)
{
    GrMatrix product;
    Multiply(rows, b.rows, product.rows);
    product.flags = b.flags | flags;
    return product;
}

void GrMatrixInvertRigid(GrMatrix& m)
{
    if (!ED_CHECK(!(m.flags & (GR_MATRIX_NONUNIFORM | GR_MATRIX_SHEARED))))
        return;
    const float squared = Vec3LengthSquared(Row(m, 0));
    const float scale = squared > 0 ? 1 / squared : 0;
    const Vec3 t = GrMatrixGetTranslation(m);
    const GrMatrix old = m;
    for (size_t row = 0; row < 3; ++row)
    {
        const Vec3 column = {old.rows[0][row], old.rows[1][row], old.rows[2][row]};
        m.rows[row][0] = column.x * scale;
        m.rows[row][1] = column.y * scale;
        m.rows[row][2] = column.z * scale;
        m.rows[row][3] = -Vec3Dot(column, t) * scale;
    }
}

void GrMatrixInvert(GrMatrix& m)
{
    const Vec3 x = Row(m, 0), y = Row(m, 1), z = Row(m, 2);
    const Vec3 yz = Vec3Cross(y, z), zx = Vec3Cross(z, x), xy = Vec3Cross(x, y);
    const float determinant = Vec3Dot(x, yz);
    if (!(determinant > LEAST_DETERMINANT))
    {
        std::memset(m.rows, 0, sizeof m.rows);
        return;
    }

    // The cofactors' vectors are the columns of the inverse.
    const float factor = 1 / determinant;
    const Vec3 t = GrMatrixGetTranslation(m);
    const float columns[3][3] = {{yz.x, zx.x, xy.x}, {yz.y, zx.y, xy.y}, {yz.z, zx.z, xy.z}};
    for (size_t row = 0; row < 3; ++row)
    {
        const Vec3 r = Vec3{columns[row][0], columns[row][1], columns[row][2]} * factor;
        m.rows[row][0] = r.x;
        m.rows[row][1] = r.y;
        m.rows[row][2] = r.z;
        m.rows[row][3] = -Vec3Dot(r, t);
    }
}

float GrMatrixGetMaxScale(const GrMatrix& m)
{
    if (!(m.flags & GR_MATRIX_SCALED))
        return 1;
    float squared = Vec3LengthSquared(Row(m, 0));
    if (m.flags & GR_MATRIX_NONUNIFORM)
        squared = std::max({squared, Vec3LengthSquared(Row(m, 1)), Vec3LengthSquared(Row(m, 2))});
    return squared > 0 ? MathFastSqrt(squared) : 0;
}

GrMatrix GrMatrixFromRows(const GrVector4& x, const GrVector4& y, const GrVector4& z)
{
    GrMatrix m = {{{x.x, x.y, x.z, x.w}, {y.x, y.y, y.z, y.w}, {z.x, z.y, z.z, z.w}}, 0};
    if (x.y != 0 || x.z != 0 || y.x != 0 || y.z != 0 || z.x != 0 || z.y != 0)
        m.flags = GR_MATRIX_ROTATED;
    m.flags |= FindScaleFlags(Vec3LengthSquared(Row(m, 0)), Vec3LengthSquared(Row(m, 1)), Vec3LengthSquared(Row(m, 2)));
    return m;
}

GrMatrix GrMatrixFromAxes2d(const Vec3& x, const Vec3& y)
{
    GrMatrix m = {{{x.x, x.y, 0, x.z}, {y.x, y.y, 0, y.z}, {0, 0, 1, 0}}, 0};
    if (x.y != 0 || y.x != 0)
        m.flags = GR_MATRIX_ROTATED;
    m.flags |= FindScaleFlags(Vec3LengthSquared(Row(m, 0)), Vec3LengthSquared(Row(m, 1)));
    return m;
}

GrMatrix GrMatrixLookTowards(const Vec3& position, const Vec3& direction, const Vec3& up)
{
    const Vec3 x = Vec3Normalize(Vec3Cross(up, direction));
    const Vec3 y = Vec3Normalize(Vec3Cross(direction, x));
    const auto& z = direction;
    return {{{x.x, x.y, x.z, -Vec3Dot(x, position)},
             {y.x, y.y, y.z, -Vec3Dot(y, position)},
             {z.x, z.y, z.z, -Vec3Dot(z, position)}},
            GR_MATRIX_ROTATED};
}

void GrMatrixStrip(GrMatrix& m, uint32_t parts)
{
    for (size_t row = 0; row < 3; ++row)
    {
        float(&r)[4] = m.rows[row];
        if (parts & GR_STRIP_TRANSLATION)
            r[3] = 0;

        const float squared = Vec3LengthSquared(Row(m, row));
        if (parts & GR_STRIP_ROTATION)
        {
            r[0] = r[1] = r[2] = 0;
            r[row] = parts & GR_STRIP_SCALE ? 1 : squared > 0 ? MathFastSqrt(squared) : 0;
        }
        else if (parts & GR_STRIP_SCALE && squared > 0)
        {
            const float factor = MathFastRsqrt(squared);
            for (size_t column = 0; column < 3; ++column)
                r[column] *= factor;
        }
    }
    if (parts & GR_STRIP_SCALE)
        m.flags &= ~(GR_MATRIX_SCALED | GR_MATRIX_NONUNIFORM);
    if (parts & GR_STRIP_ROTATION)
        m.flags &= ~GR_MATRIX_ROTATED;
}

GrMatrix GrMatrixTranslateLocal(const GrMatrix& m, const Vec3& v)
{
    return GrMatrixTranslateWorld(m, GrMatrixTransformVector(m, v));
}

GrMatrix GrMatrixTranslateWorld(const GrMatrix& m, const Vec3& v)
{
    GrMatrix moved = m;
    moved.rows[0][3] += v.x;
    moved.rows[1][3] += v.y;
    moved.rows[2][3] += v.z;
    return moved;
}

Vec3 GrMatrixInverseTransformPoint(const GrMatrix& m, const Vec3& p)
{
    return GrMatrixInverseTransformVector(m, p - GrMatrixGetTranslation(m));
}

Vec3 GrMatrixInverseTransformVector(const GrMatrix& m, const Vec3& v)
{
    const Vec3 x = Row(m, 0), y = Row(m, 1), z = Row(m, 2);
    if (!(m.flags & (GR_MATRIX_NONUNIFORM | GR_MATRIX_SHEARED)))
        return (x * v.x + y * v.y + z * v.z) * InverseScale(m);
    const Vec3 yz = Vec3Cross(y, z);
    const float determinant = Vec3Dot(x, yz);
    if (determinant == 0)
        return {};
    return (yz * v.x + Vec3Cross(z, x) * v.y + Vec3Cross(x, y) * v.z) / determinant;
}

GrMatrix4x4 GrMatrixToDeviceAffine(const GrMatrix& m)
{
    const auto& r = m.rows;
    return {{{r[0][0], r[1][0], r[2][0], 0},
             {r[0][1], r[1][1], r[2][1], 0},
             {r[0][2], r[1][2], r[2][2], 0},
             {r[0][3], r[1][3], r[2][3], 1}}};
}

GrMatrix4x4 GrMatrixToDeviceProjection(const GrMatrix& m)
{
    const auto& p = m.rows;
    GrMatrix4x4 device;
    for (size_t row = 0; row < 4; ++row)
    {
        const float z = row == 3 ? p[2][3] - GR_NEAR_PART : p[2][row];
        device.rows[row][0] = p[0][row];
        device.rows[row][1] = p[1][row];
        device.rows[row][2] = DEPTH_SCALE * z;
        device.rows[row][3] = p[2][row];
    }

    // Devices expect w to be the distance from the eye. A common factor changes nothing on the screen.
    const float scale = p[2][2];
    if (scale != 1 && ED_CHECK(scale != 0))
    {
        for (auto& row : device.rows)
            for (float& value : row)
                value /= scale;
        device.rows[2][3] = 1;
    }
    ED_CHECK(device.rows[0][3] == 0 && device.rows[1][3] == 0 && device.rows[3][3] == 0 && device.rows[2][3] == 1);
    return device;
}

GrMatrix4x4 GrMatrixToDeviceTexture2d(const GrMatrix& m)
{
    const auto& r = m.rows;
    return {{{r[0][0], r[1][0], 0, 0}, {r[0][1], r[1][1], 0, 0}, {r[0][3], r[1][3], 1, 0}, {0, 0, 0, 1}}};
}

Vec3 Vec3TriangleNormal(const Vec3& a, const Vec3& b, const Vec3& c)
{
    return Vec3Normalize(Vec3Cross(c - b, a - b));
}
