// Points, vectors and rectangles of floats: plain values. Their operators work component by component, and vectors
// take a single factor or divisor too.
#pragma once

#include <algorithm>

struct Vec2
{
    float x = 0, y = 0;

    bool operator==(const Vec2&) const = default;
    friend constexpr Vec2 operator+(const Vec2& a, const Vec2& b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr Vec2 operator-(const Vec2& a, const Vec2& b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr Vec2 operator*(const Vec2& a, const Vec2& b) { return {a.x * b.x, a.y * b.y}; }
    friend constexpr Vec2 operator/(const Vec2& a, const Vec2& b) { return {a.x / b.x, a.y / b.y}; }
    friend constexpr Vec2 operator-(const Vec2& a) { return {-a.x, -a.y}; }
    friend constexpr Vec2 operator*(const Vec2& a, float factor) { return {a.x * factor, a.y * factor}; }
    friend constexpr Vec2 operator*(float factor, const Vec2& a) { return a * factor; }
    friend constexpr Vec2 operator/(const Vec2& a, float divisor) { return {a.x / divisor, a.y / divisor}; }
    constexpr Vec2& operator+=(const Vec2& b) { return *this = *this + b; }
    constexpr Vec2& operator-=(const Vec2& b) { return *this = *this - b; }
    constexpr Vec2& operator*=(const Vec2& b) { return *this = *this * b; }
    constexpr Vec2& operator/=(const Vec2& b) { return *this = *this / b; }
    constexpr Vec2& operator*=(float factor) { return *this = *this * factor; }
    constexpr Vec2& operator/=(float divisor) { return *this = *this / divisor; }
};

constexpr float Vec2Dot(const Vec2& a, const Vec2& b)
{
    return a.x * b.x + a.y * b.y;
}

// Above 0 when b lies to the left of a.
constexpr float Vec2Cross(const Vec2& a, const Vec2& b)
{
    return a.x * b.y - a.y * b.x;
}

constexpr float Vec2LengthSquared(const Vec2& v)
{
    return Vec2Dot(v, v);
}

struct Vec3
{
    float x = 0, y = 0, z = 0;

    bool operator==(const Vec3&) const = default;
    friend constexpr Vec3 operator+(const Vec3& a, const Vec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend constexpr Vec3 operator-(const Vec3& a, const Vec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend constexpr Vec3 operator*(const Vec3& a, const Vec3& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
    friend constexpr Vec3 operator-(const Vec3& a) { return {-a.x, -a.y, -a.z}; }
    friend constexpr Vec3 operator*(const Vec3& a, float factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
    friend constexpr Vec3 operator*(float factor, const Vec3& a) { return a * factor; }
    friend constexpr Vec3 operator/(const Vec3& a, float divisor)
    {
        return {a.x / divisor, a.y / divisor, a.z / divisor};
    }
    constexpr Vec3& operator+=(const Vec3& b) { return *this = *this + b; }
    constexpr Vec3& operator-=(const Vec3& b) { return *this = *this - b; }
    constexpr Vec3& operator*=(const Vec3& b) { return *this = *this * b; }
    constexpr Vec3& operator*=(float factor) { return *this = *this * factor; }
    constexpr Vec3& operator/=(float divisor) { return *this = *this / divisor; }
};

constexpr float Vec3Dot(const Vec3& a, const Vec3& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

constexpr Vec3 Vec3Cross(const Vec3& a, const Vec3& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

constexpr float Vec3LengthSquared(const Vec3& v)
{
    return Vec3Dot(v, v);
}

// From (x0, y0) to (x1, y1).
struct Rect
{
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    bool operator==(const Rect&) const = default;
    friend constexpr Rect operator+(const Rect& a, const Rect& b)
    {
        return {a.x0 + b.x0, a.y0 + b.y0, a.x1 + b.x1, a.y1 + b.y1};
    }
    friend constexpr Rect operator-(const Rect& a, const Rect& b)
    {
        return {a.x0 - b.x0, a.y0 - b.y0, a.x1 - b.x1, a.y1 - b.y1};
    }
    friend constexpr Rect operator*(const Rect& a, const Rect& b)
    {
        return {a.x0 * b.x0, a.y0 * b.y0, a.x1 * b.x1, a.y1 * b.y1};
    }
    constexpr Rect& operator+=(const Rect& b) { return *this = *this + b; }
    constexpr Rect& operator-=(const Rect& b) { return *this = *this - b; }
    constexpr Rect& operator*=(const Rect& b) { return *this = *this * b; }
};

constexpr Rect RectFromPosSize(const Vec2& position, const Vec2& size)
{
    return {position.x, position.y, position.x + size.x, position.y + size.y};
}

// The square around a circle.
constexpr Rect RectAround(const Vec2& centre, float radius)
{
    return {centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius};
}

constexpr bool RectIsValid(const Rect& rect)
{
    return rect.x0 <= rect.x1 && rect.y0 <= rect.y1;
}

// What two rectangles share; not valid when they lie apart.
constexpr Rect RectClip(const Rect& a, const Rect& b)
{
    return {std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
}
