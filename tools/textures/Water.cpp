#include "Water.h"

#include "../Support/Noise.h"
#include "Base/rtl/Ids.h"
#include "Save.h"

#include <cstdio>

namespace
{
constexpr FileId SURFACE{410030}, WAVES{410031};
constexpr ImgSize SURFACE_SIZE = {256, 256};
constexpr ImgSize WAVES_SIZE = {256, 128};
}

bool MakeWaterTextures(const Palette& palette, const std::string& folder)
{
    const Color *water = palette.Find("water"), *cloud = palette.Find("cloud"), *sky = palette.Find("sky");
    if (!water || !cloud || !sky)
    {
        std::fputs("textures: the palette lacks a colour of the water\n", stderr);
        return false;
    }

    // Wide, calm patches, as if light wind went over it. It is laid over the whole lake, once.
    const auto surface = [&](const Vec2& place)
    {
        constexpr int32_t PATCHES = 3;
        const Vec2 patch = place * float{PATCHES};
        const Vec2 drift = {NoiseAt(patch, 5, PATCHES), NoiseAt(patch, 6, PATCHES)};
        const float calm = Billows(patch + drift * 0.6f, 1, 2, PATCHES);
        const float ripples = NoiseAt(Vec2{patch.x, patch.y * 4} * 6.0f + drift, 9, 6 * PATCHES);
        Color color = Mix(*water, *sky, 0.22f + 0.3f * SmoothStep(-0.3f, 0.4f, calm));
        color = Brighten(color, 1 + 0.04f * ripples);
        color.alpha = 0.92f;
        return color;
    };

    // Foam along a crest that isn't quite straight, with a thin film between it and the shore.
    const auto waves = [&](const Vec2& place)
    {
        constexpr int32_t BENDS = 4;
        const float bend = 0.10f * Billows({place.x * BENDS, 0.5f}, 21, 2, BENDS);
        const float fromCrest = place.y - 0.5f - bend;
        const float lace = 0.5f + 0.8f * Billows({place.x * 16, place.y * 8}, 31, 2, 16);
        const float crest = SmoothStep(0.1f, 0, fromCrest) * SmoothStep(-0.16f, -0.02f, fromCrest);
        const float film = 0.35f * SmoothStep(0.0f, -0.1f, fromCrest) * SmoothStep(0, 0.12f, place.y);
        Color color = *cloud;
        color.alpha = std::clamp(crest * (0.55f + 0.45f * lace) + film * lace, 0.0f, 1.0f);
        return color;
    };
    return SavePainted(SURFACE_SIZE, SURFACE, folder, surface) && SavePainted(WAVES_SIZE, WAVES, folder, waves);
}
