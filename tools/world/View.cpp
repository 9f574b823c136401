#include "View.h"

#include "Engine/Terrain/TrnCodec.h"
#include "Engine/Terrain/TrnInt.h"

#include <array>
#include <cmath>

namespace
{
constexpr uint32_t PIXELS = 4;     // a side of a cell

// A value between the corners of a cell.
template <typename Read>
auto Between(uint32_t x, uint32_t y, Read&& read)
{
    const float right = static_cast<float>(x % PIXELS) / PIXELS, down = static_cast<float>(y % PIXELS) / PIXELS;
    const uint32_t column = x / PIXELS, row = y / PIXELS;
    const auto mix = [](const auto& a, const auto& b, float share)
    {
        if constexpr (std::is_same_v<std::decay_t<decltype(a)>, Color>)
            return Mix(a, b, share);
        else
            return std::lerp(a, b, share);
    };
    return mix(mix(read(column, row), read(column + 1, row), right),
               mix(read(column, row + 1), read(column + 1, row + 1), right), down);
}
}

std::vector<uint8_t> DrawFromAbove(const WorldDescription& world, const Terrain& terrain)
{
    MsGrid<uint8_t> intensity(terrain.columns, terrain.rows);
    TrnLightRegion(terrain.heights, {0, 0, static_cast<int32_t>(terrain.columns), static_cast<int32_t>(terrain.rows)},
                   terrain.sunElevation, intensity);
    intensity.RepeatEdges();
    std::vector<TrnShadowMask> shadows(terrain.shadows.size());
    for (size_t i = 0; i < shadows.size(); ++i)
        TrnDecodeShadow(terrain.shadows[i].code, shadows[i]);
    const auto isDark = [&](uint32_t x, uint32_t y)
    {
        constexpr uint32_t SIDE = MAP_BLOCK_CELLS * PIXELS, BITS = 8 / PIXELS, BORDER = 8;
        const uint32_t block = y / SIDE * (terrain.columns / MAP_BLOCK_CELLS) + x / SIDE;
        const uint32_t bit = BORDER + x % SIDE * BITS, row = BORDER + y % SIDE * BITS;
        return (shadows[block][row * TRN_SHADOW_PITCH + bit / 8] << bit % 8 & 0x80) != 0;
    };

    const Color water = *world.palette.Find("water");
    const uint32_t width = terrain.columns * PIXELS, height = terrain.rows * PIXELS;
    const std::string header = "P6 " + std::to_string(width) + " " + std::to_string(height) + " 255\n";
    std::vector<uint8_t> bytes(header.begin(), header.end());
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
        {
            const Color ground = Between(x, y,
                                         [&](uint32_t column, uint32_t row)
                                         { return world.textures[terrain.textures.At(column, row)].color; });
            const float depth =
                Between(x, y, [&](uint32_t column, uint32_t row) { return terrain.heights.At(column, row); });
            const float sun = isDark(x, y) ? 0
                                           : Between(x, y,
                                                     [&](uint32_t column, uint32_t row)
                                                     { return static_cast<float>(intensity.At(column, row)); }) /
                                                 255;
            Color color = Mix(ground, water, std::clamp(depth / 60, 0.0f, 0.9f));
            const float light = world.ambient + world.diffuse * sun, shade = 1 - sun;
            color = {color.red * light + world.color.red * shade, color.green * light + world.color.green * shade,
                     color.blue * light + world.color.blue * shade};
            const uint32_t argb = ToArgb(color);
            for (const uint32_t shift : {16, 8, 0})
                bytes.push_back(static_cast<uint8_t>(argb >> shift));
        }
    return bytes;
}
