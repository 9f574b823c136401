#include "Land.h"

#include "Base/rtl/HashBytes.h"

#include <cmath>

namespace
{
constexpr uint32_t RIDGES = 5;     // the last one is the nearest

float Random(uint32_t seed, uint32_t number)
{
    return static_cast<float>(HashKey32(seed * 7919 + number) & 0xFFFF) / 0xFFFF;
}

// Soft hills from -1 to 1, of which one is about as long as a unit.
float Hills(uint32_t seed, float x)
{
    float sum = 0, height = 0.55f;
    for (uint32_t octave = 0; octave < 5; ++octave, x *= 2.1f, height *= 0.45f)
    {
        const float cell = std::floor(x), part = x - cell;
        const auto number = static_cast<uint32_t>(cell) + octave * 1000;
        const float from = Random(seed, number), to = Random(seed, number + 1);
        sum += height * (2 * std::lerp(from, to, part * part * (3 - 2 * part)) - 1);
    }
    return sum;
}

Color PaintSky(const Land& land, Point at)
{
    const float width = land.width;
    const Point sun = {(0.15f + 0.7f * Random(land.seed, 1)) * width, 0.16f + 0.16f * Random(land.seed, 2)};
    const float distance = std::hypot(at.x * width - sun.x, at.y - sun.y);
    const Color sky = Mix(land.sky, land.haze, std::clamp(at.y * 1.7f, 0.0f, 1.0f));
    const float size = std::min(2 * width, 1.0f);     // in narrow pictures it is smaller
    const float glow = std::exp(-distance * 5.5f / size) * 0.75f,
                disc = std::clamp((0.05f * size - distance) * 160, 0.0f, 1.0f);
    return Mix(Mix(sky, land.sun, glow), Brighten(land.sun, 1.12f), disc);
}
}

Color PaintLand(const Land& land, Point at, float pixelHeight)
{
    const float width = land.width;
    Color color = PaintSky(land, at);
    for (uint32_t ridge = 0; ridge < RIDGES; ++ridge)
    {
        const float near = static_cast<float>(ridge) / (RIDGES - 1);
        const float steepness = std::lerp(0.17f, 0.09f, near), length = std::lerp(2.6f, 1.3f, near);
        const float top = 0.42f + 0.44f * near * (0.55f + 0.45f * near) +
                          steepness * Hills(land.seed + ridge * 101, at.x * width * length + 9);
        const float depth = at.y - top;
        if (depth < -pixelHeight)
            continue;
        // Lit along its crest; mist gathers at its foot.
        const float crest = std::exp(-depth * 16) * 0.22f,
                    spots = 0.07f * Hills(land.seed + ridge, (at.x * width + at.y * 0.6f) * 7 + 40);
        const Color own = Brighten(Mix(land.ground, land.sun, crest), 0.82f + 0.3f * near * (1 - depth) + spots);
        const float pale = (1 - near) * 0.84f + (1 - near) * 0.5f * std::min(depth * 1.4f, 0.3f);
        color =
            Mix(color, Mix(own, land.haze, std::min(pale, 1.0f)), std::clamp(depth / pixelHeight + 0.5f, 0.0f, 1.0f));
    }
    return color;
}
