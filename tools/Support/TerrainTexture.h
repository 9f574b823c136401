// Builds a texture of the ground from a pattern: four quarters, which fit each other on all sides and turned about, each
// with the part of a cell that it covers in its alpha.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/HashBytes.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Image/GrImage.h"

#include <cmath>
#include <numbers>
#include <vector>

struct TerrainPattern
{
    uint32_t seed;
    Vec3 dark, bright;     // colours, 0 to 255
    uint32_t grain;        // size of its spots in texels: 4 for fine ones, 28 for coarse
    float contrast = 1;
};

class TerrainTexturePainter
{
public:
    explicit TerrainTexturePainter(const TerrainPattern& pattern) : m_pattern(pattern) {}

    // The bytes of a file, in the form that the extension of its name tells.
    Array<uint8_t> Encode(const char16_t* fileName) const
    {
        constexpr ImgSize SIZE = {SIDE, SIDE};
        std::vector<uint32_t> pixels(size_t{SIDE} * SIDE);
        for (uint32_t y = 0; y < SIDE; ++y)
            for (uint32_t x = 0; x < SIDE; ++x)
                pixels[size_t{y} * SIDE + x] = PixelAt(x, y);
        auto* level = reinterpret_cast<uint8_t*>(pixels.data());
        const ImgView image = {GrImageAlloc(IMG_DXT3, SIZE), nullptr, IMG_DXT3, SIZE, GrImageCountLevels(SIZE)};
        GrImageBlt(image, {&level, nullptr, IMG_ARGB_8888, SIZE, 1}, 1);
        GrImageBuildMips(image, 1, 0, 0);
        Array<uint8_t> bytes;
        GrImageEncode(bytes, fileName, image);
        GrImageFree(image.levels);
        return bytes;
    }

private:
    static constexpr uint32_t SIDE = 256, QUARTER = 128, BORDER = 8, CELL = QUARTER - 2 * BORDER;
    static constexpr float MIDDLE = 0.5f;

    // 0 to 1, in soft spots. Whole cells repeat.
    float Spots(uint32_t seed, float x, float y, uint32_t size) const
    {
        const uint32_t count = std::max(CELL / size, 1u);
        const float u = x / static_cast<float>(CELL) * static_cast<float>(count);
        const float v = y / static_cast<float>(CELL) * static_cast<float>(count);
        const auto column = static_cast<uint32_t>(u), row = static_cast<uint32_t>(v);
        const auto at = [&](uint32_t right, uint32_t down)
        {
            const uint32_t place = (row + down) % count * CELL + (column + right) % count;
            return static_cast<float>(HashKey32(place ^ (seed + m_pattern.seed) << 16) >> 8 & 0xFF) / 255;
        };
        const auto soften = [](float part) { return part * part * (3 - 2 * part); };
        const float right = soften(u - std::floor(u)), down = soften(v - std::floor(v));
        return std::lerp(std::lerp(at(0, 0), at(1, 0), right), std::lerp(at(0, 1), at(1, 1), right), down);
    }
    float Ground(uint32_t seed, float x, float y) const
    {
        return 0.5f * Spots(seed, x, y, m_pattern.grain) +
               0.3f * Spots(seed + 1, x, y, std::max(m_pattern.grain / 2, 2u)) + 0.2f * Spots(seed + 2, x, y, 2);
    }

    // What all sides share reads the same from either end.
    float Side(float along) const
    {
        const float folded = std::min(along, static_cast<float>(CELL - 1) - along);
        return std::lerp(MIDDLE, Ground(90, folded, 0), Inner(along));
    }

    // 0 at the sides of a cell, 1 a little further in.
    static float Inner(float place)
    {
        constexpr float WIDTH = 6;
        const float part = std::min(std::min(place, static_cast<float>(CELL - 1) - place) / WIDTH, 1.0f);
        return part * part * (3 - 2 * part);
    }

    uint32_t PixelAt(uint32_t px, uint32_t py) const
    {
        const uint32_t quarter = px / QUARTER + py / QUARTER * 2;
        // The border mirrors what lies inside.
        const auto fold = [](uint32_t p)
        {
            const auto inside = static_cast<int32_t>(p % QUARTER) - static_cast<int32_t>(BORDER);
            constexpr int32_t LAST = CELL - 1;
            return static_cast<float>(inside < 0 ? -1 - inside : inside > LAST ? 2 * LAST + 1 - inside : inside);
        };
        const float x = fold(px), y = fold(py), last = CELL - 1;
        const float u = Inner(x), v = Inner(y);
        const float value = Ground(quarter * 8, x, y) * u * v + Side(y) * (1 - u) * v + Side(x) * u * (1 - v) +
                            MIDDLE * (1 - u) * (1 - v);
        const float shade = std::clamp(0.5f + (value - MIDDLE) * m_pattern.contrast, 0.0f, 1.0f);
        const Vec3 color = m_pattern.dark + (m_pattern.bright - m_pattern.dark) * shade;
        const auto alpha = static_cast<uint32_t>(255 * Coverage(quarter, x / last, y / last));
        return alpha << 24 | static_cast<uint32_t>(color.x) << 16 | static_cast<uint32_t>(color.y) << 8 |
               static_cast<uint32_t>(color.z);
    }

    // The lower half, the north-east corner, the left half, the south-east corner. Borders are ragged, but meet the sides
    // in their middle.
    float Coverage(uint32_t quarter, float x, float y) const
    {
        constexpr float PI = std::numbers::pi_v<float>;
        const bool isCorner = quarter & 1;
        const float dx = 1 - x, dy = quarter == 1 ? y : 1 - y;
        const float along = isCorner ? std::atan2(dy, dx) / (PI / 2) : quarter == 0 ? x : y;
        const float inside = isCorner ? 0.5f - std::sqrt(dx * dx + dy * dy) : quarter == 0 ? y - 0.5f : 0.5f - x;
        const float ragged = (Ground(40 + quarter, std::clamp(along, 0.0f, 1.0f) * (CELL - 1), 30 * x * y) - 0.5f) *
                             0.5f * std::sin(PI * std::clamp(along, 0.0f, 1.0f));
        constexpr float SOFT = 0.09f;
        return std::clamp(0.5f + (inside + ragged) / SOFT, 0.0f, 1.0f);
    }

    TerrainPattern m_pattern;
};
