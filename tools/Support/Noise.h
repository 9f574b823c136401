// Smooth random numbers over a plane, the same on every machine: what makes land and textures look grown.
#pragma once

#include "Base/rtl/HashBytes.h"
#include "Base/rtl/RtlMath.h"

#include <algorithm>
#include <cmath>

// Goes softly from 0 to 1 while the value goes from low to high; low may be the larger one.
inline float SmoothStep(float low, float high, float value)
{
    const float t = std::clamp((value - low) / (high - low), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// From -1 to 1, with one bump or dent for each unit. With a period it repeats after so many units.
inline float NoiseAt(Vec2 place, uint32_t seed, int32_t period = 0)
{
    const Vec2 corner = {std::floor(place.x), std::floor(place.y)};
    const Vec2 part = place - corner;
    const auto column = static_cast<int32_t>(corner.x), row = static_cast<int32_t>(corner.y);
    const auto wrap = [period](int32_t at) { return period ? (at % period + period) % period : at; };

    // Each corner leans in a direction of its own.
    const auto lean = [&](int32_t right, int32_t down)
    {
        const uint32_t hash = HashKey32(static_cast<uint32_t>(wrap(column + right)) * 0x9E3779B1u ^
                                        HashKey32(static_cast<uint32_t>(wrap(row + down)) + seed * 0x85EBCA6Bu));
        const float angle = static_cast<float>(hash & 0xFFFF) * (6.2831853f / 0x10000);
        return std::cos(angle) * (part.x - static_cast<float>(right)) +
               std::sin(angle) * (part.y - static_cast<float>(down));
    };
    const auto soften = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    const float x = soften(part.x), y = soften(part.y);
    return 1.5f * std::lerp(std::lerp(lean(0, 0), lean(1, 0), x), std::lerp(lean(0, 1), lean(1, 1), x), y);
}

// Layers of noise, each twice as fine and half as strong as the one before.
inline float Billows(Vec2 place, uint32_t seed, uint32_t layers, int32_t period = 0)
{
    float sum = 0, strength = 1, whole = 0;
    for (uint32_t layer = 0; layer < layers; ++layer, strength /= 2, place *= 2, period *= 2)
    {
        sum += strength * NoiseAt(place, seed + layer, period);
        whole += strength;
    }
    return sum / whole;
}
