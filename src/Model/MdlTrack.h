// Key tracks: values that change with time, from bones and colours to the ranges of lights.
//
// Before the first key a track has its first value, behind the last key its last. Between two keys the value changes
// evenly. Of several keys at one time the last one counts. A track without keys must not be asked.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrMath.h"
#include "Model/MdlFormat.h"

#include <algorithm>
#include <cmath>
#include <span>

// A rotation, of length 1.
struct MdlQuat
{
    float x = 0, y = 0, z = 0, w = 1;
};

using MdlColorBytes = std::array<uint8_t, 4>;     // blue, green, red, alpha: an ARGB word
using MdlLightColor = std::array<uint8_t, 3>;     // as a light's record has them

// --- What lies between two values; the part is from 0 for a to 1 for b ---

inline float MdlBlend(float a, float b, float part)
{
    return a + part * (b - a);
}
inline Vec3 MdlBlend(const Vec3& a, const Vec3& b, float part)
{
    return a + (b - a) * part;
}
inline GrVector4 MdlBlend(const GrVector4& a, const GrVector4& b, float part)
{
    return {MdlBlend(a.x, b.x, part), MdlBlend(a.y, b.y, part), MdlBlend(a.z, b.z, part), MdlBlend(a.w, b.w, part)};
}
inline uint8_t MdlBlend(uint8_t a, uint8_t b, float part)
{
    return static_cast<uint8_t>(static_cast<int>(MdlBlend(static_cast<float>(a), static_cast<float>(b), part)));
}
template <size_t COUNT>
std::array<uint8_t, COUNT> MdlBlend(const std::array<uint8_t, COUNT>& a, const std::array<uint8_t, COUNT>& b,
                                    float part)
{
    std::array<uint8_t, COUNT> blend;
    for (size_t i = 0; i < COUNT; ++i)
        blend[i] = MdlBlend(a[i], b[i], part);
    return blend;
}

// The short way round. The length stays near enough to 1.
inline MdlQuat MdlBlend(const MdlQuat& a, const MdlQuat& b, float part)
{
    const float dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    const float ofA = 1 - part;
    const float ofB = dot < 0 ? -part : part;
    const MdlQuat q = {ofA * a.x + ofB * b.x, ofA * a.y + ofB * b.y, ofA * a.z + ofB * b.z, ofA * a.w + ofB * b.w};

    // Near 1 two steps of Newton's method replace the root.
    const float s = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
    float scale = (3 - s) * (12 - s * (3 - s) * (3 - s)) / 16;
    if (s > 1.1f || s < 0.9f)
    {
        if (s <= 0)
            return a;     // opposite rotations, half way: there is no short way
        scale = 1 / std::sqrt(s);
    }
    return {q.x * scale, q.y * scale, q.z * scale, q.w * scale};
}

template <typename Value>
struct MdlTrack
{
    std::span<const MdlTime> times;     // never falling
    std::span<const Value> values;      // as many

    bool HasKeys() const { return !times.empty(); }

    Value At(MdlTime time) const
    {
        if (!ED_CHECK(HasKeys()))
            return Value{};
        const size_t next = static_cast<size_t>(std::upper_bound(times.begin(), times.end(), time) - times.begin());
        if (next == 0)
            return values.front();
        if (next == times.size())
            return values.back();
        const float from = static_cast<float>(time - times[next - 1]);
        return MdlBlend(values[next - 1], values[next], from / static_cast<float>(times[next] - times[next - 1]));
    }
};
