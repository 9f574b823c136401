#include "Sky.h"

#include "../Support/Noise.h"
#include "Base/rtl/Ids.h"
#include "Save.h"

#include <cmath>

namespace
{
constexpr FileId DAY{410020}, DUSK{410021}, WISPS{410022}, CLOUDS{410023}, SUN{410024};

constexpr ImgSize PANORAMA = {512, 256};     // once around, from the top of the sky to the horizon
constexpr ImgSize TILE = {256, 256};
constexpr ImgSize DISC = {64, 64};

// Soft spots from 0 to 1, so many across; the right edge fits the left one, and the lower the upper.
float Spots(float u, float v, uint32_t columns, uint32_t rows, uint32_t seed)
{
    const float x = u * static_cast<float>(columns), y = v * static_cast<float>(rows);
    const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
    const auto corner = [&](uint32_t right, uint32_t down)
    {
        const uint32_t place = (row + down) % rows * columns + (column + right) % columns;
        return static_cast<float>(HashKey32(place + seed * 65537) & 0xFFFF) / 0xFFFF;
    };
    const float across = SmoothStep(0, 1, x - std::floor(x)), along = SmoothStep(0, 1, y - std::floor(y));
    return std::lerp(std::lerp(corner(0, 0), corner(1, 0), across), std::lerp(corner(0, 1), corner(1, 1), across),
                     along);
}

// Each finer layer is half as strong.
float Heaps(float u, float v, uint32_t columns, uint32_t rows, uint32_t layers, uint32_t seed)
{
    float sum = 0, weight = 0.5f;
    for (uint32_t layer = 0; layer < layers; ++layer, weight /= 2)
        sum += weight * Spots(u, v, columns << layer, rows << layer, seed + layer);
    return sum / (1 - 2 * weight);
}

struct SkyColors
{
    Color high, low, glow;     // the top, the horizon, and around the sun
    Color cloud, cloudShade;
};

// The sun stands in the west, which is the middle of the picture.
Color PaintSky(const SkyColors& colors, float u, float v)
{
    const float height = 1 - v;
    Color color = Mix(colors.low, colors.high, SmoothStep(-0.1f, 0.75f, height));
    const float across = (u - 0.5f) * 7, up = (height - 0.55f) * 2.4f;
    color = Mix(color, colors.glow, 0.7f * std::exp(-2.2f * (across * across + up * up)));

    // Heaped clouds stand far away, lit from above. The dome has more of its texture near the horizon, so they are tall
    // here and round there.
    const auto billows = [](float across, float down) { return Heaps(across, std::max(down, 0.0f), 44, 9, 4, 3); };
    const float wide = billows(u, v), band = SmoothStep(0.03f, 0.12f, height) * SmoothStep(0.40f, 0.16f, height);
    const float density = SmoothStep(0.50f, 0.60f, wide * (0.45f + 0.6f * band));
    const float lit = SmoothStep(-0.10f, 0.12f, wide - billows(u, v - 0.035f));
    const Color cloud = Mix(Mix(colors.cloudShade, colors.cloud, lit), colors.low, SmoothStep(0.16f, 0.0f, height));
    return Mix(color, cloud, 0.85f * density * SmoothStep(0.0f, 0.05f, height));
}

bool SavePanorama(const SkyColors& colors, FileId id, const std::string& folder)
{
    TexturePicture picture(PANORAMA);
    picture.Fill(
        [&](uint32_t x, uint32_t y)
        {
            return ToArgb(PaintSky(colors, static_cast<float>(x) / static_cast<float>(PANORAMA.width),
                                   static_cast<float>(y) / static_cast<float>(PANORAMA.height - 1)));
        });
    // Blocks would show on so smooth a ground.
    return SaveTexture(picture, IMG_XRGB_8888, u"dds", folder + "/" + std::to_string(IdNumber(id)));
}

Color Fade(Color color, float alpha)
{
    color.alpha = std::clamp(alpha, 0.0f, 1.0f);
    return color;
}
}

bool MakeSkies(const Palette& palette, const std::string& folder)
{
    const auto find = [&](const char* name) -> const Color*
    {
        const Color* color = palette.Find(name);
        if (!color)
            std::fprintf(stderr, "textures: the palette has no %s\n", name);
        return color;
    };
    const Color *sky = find("sky"), *haze = find("haze"), *sun = find("sun"), *cloud = find("cloud"),
                *cloudShade = find("cloud.shade"), *dusk = find("dusk"), *night = find("night"), *ember = find("ember");
    if (!sky || !haze || !sun || !cloud || !cloudShade || !dusk || !night || !ember)
        return false;

    const SkyColors day = {*sky, *haze, Mix(*haze, *sun, 0.6f), *cloud, *cloudShade};
    const SkyColors evening = {*night, *dusk, *ember, Mix(*dusk, *cloud, 0.4f), Mix(*night, *dusk, 0.4f)};
    return SavePanorama(day, DAY, folder) && SavePanorama(evening, DUSK, folder) &&
           // Long wisps, drawn out by high winds.
           SavePainted(PANORAMA, WISPS, folder,
                       [&](const Vec2& place)
                       {
                           const float bent = place.x + 0.03f * Spots(place.x, place.y, 8, 8, 40);
                           const float wisps = Heaps(bent - std::floor(bent), place.y, 6, 20, 5, 20);
                           return Fade(*cloud, 0.55f * SmoothStep(0.5f, 0.85f, wisps) *
                                                   SmoothStep(0.02f, 0.2f, place.y) * SmoothStep(1, 0.75f, place.y));
                       }) &&
           SavePainted(TILE, CLOUDS, folder,
                       [&](const Vec2& place)
                       {
                           const float density = Heaps(place.x, place.y, 4, 4, 6, 60);
                           return Fade(Mix(*cloud, *cloudShade, SmoothStep(0.55f, 0.85f, density)),
                                       SmoothStep(0.46f, 0.7f, density));
                       }) &&
           SavePainted(DISC, SUN, folder,
                       [&](const Vec2& place)
                       {
                           const float distance = 2 * std::hypot(place.x - 0.5f, place.y - 0.5f);
                           const float glow = std::max(1 - distance, 0.0f);
                           return Fade(Mix(*sun, Color{1, 1, 1}, SmoothStep(0.6f, 0.2f, distance)),
                                       SmoothStep(0.34f, 0.26f, distance) + 0.5f * glow * glow);
                       });
}
