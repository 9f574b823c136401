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
#include <bit>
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

// The short way round. Thousands are blended each frame, so all four numbers go at once, and the length of the mean follows
// from the angle between the two.
inline MdlQuat MdlBlend(const MdlQuat& a, const MdlQuat& b, float part)
{
    using Float4 = float __attribute__((vector_size(16)));
    const auto from = std::bit_cast<Float4>(a), to = std::bit_cast<Float4>(b);
    Float4 products = from * to;
    products += __builtin_shufflevector(products, products, 2, 3, 0, 1);
    const float dot = products[0] + products[1];
    const Float4 mean = from * (1 - part) + to * (dot < 0 ? -part : part);

    // How much the squared length lacks to 1. For a little, the first terms of a series replace the root.
    const float lack = 2 * part * (1 - part) * (1 - std::abs(dot));
    const float scale =
        lack < 0.1f ? (1 + lack * 0.5f) + lack * lack * (0.375f + lack * 0.3125f) : 1 / std::sqrt(1 - lack);
    return std::bit_cast<MdlQuat>(mean * scale);
}

template <typename Value>
struct MdlTrack
{
    std::span<const MdlTime> times;     // never falling
    std::span<const Value> values;      // as many

    bool HasKeys() const { return !times.empty(); }

    Value At(MdlTime time) const
    {
        size_t next = 0;
        return At(time, next);
    }

    // The tracks of a skeleton mostly have keys at the same times: where one found its next key, the others look first.
    Value At(MdlTime time, size_t& next) const
    {
        if (!ED_CHECK(HasKeys()))
            return Value{};
        if (next == 0 || next >= times.size() || times[next - 1] > time || times[next] <= time)
            next = static_cast<size_t>(std::upper_bound(times.begin(), times.end(), time) - times.begin());
        if (next == 0)
            return values.front();
        if (next == times.size())
            return values.back();
        const float from = static_cast<float>(time - times[next - 1]);
        return MdlBlend(values[next - 1], values[next], from / static_cast<float>(times[next] - times[next - 1]));
    }
};
