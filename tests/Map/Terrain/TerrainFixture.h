// Ground for tests: hills of any kind, and the forms in which a map stores them.
#pragma once

#include "../../../tools/Support/TerrainWriter.h"

#include <random>

constexpr Rect BlockRect(uint32_t columns, uint32_t rows)
{
    return {-MAP_BLOCK, -1000, -MAP_BLOCK + MAP_BLOCK * static_cast<float>(columns),
            -1000 + MAP_BLOCK * static_cast<float>(rows)};
}

// Calls height(column, row) for each corner.
template <typename Height>
void Shape(Terrain& terrain, Height&& height)
{
    for (uint32_t row = 0; row < terrain.rows; ++row)
        for (uint32_t column = 0; column < terrain.columns; ++column)
            terrain.heights.At(column, row) = height(column, row);
    terrain.heights.RepeatEdges();
    TrnFindBounds(terrain);
}

// Rough in some places and level in others, with steep walls between.
inline void ShapeHills(Terrain& terrain, uint32_t seed = 1)
{
    std::mt19937 random(seed);
    std::uniform_real_distribution<float> phase(0, 6), noise(-1, 1);
    const float a = phase(random), b = phase(random), c = phase(random);
    Shape(terrain,
          [&](uint32_t column, uint32_t row)
          {
              const float x = static_cast<float>(column), y = static_cast<float>(row);
              const float hills = 400 * std::sin(x / 17 + a) * std::sin(y / 23 + b) + 900 * std::sin((x + y) / 61 + c);
              const float rough = std::max(0.0f, std::sin(x / 9 + c) * std::sin(y / 13 + a));
              return std::round(std::max(-300.0f, hills) + 120 * rough * noise(random));
          });
}

inline std::vector<uint8_t> CompactOf(const Terrain& terrain)
{
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    WriteTerrain(terrain, out);
    return bytes;
}

inline std::vector<uint8_t> FullOf(const Terrain& terrain)
{
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    MsProgress progress;
    return TrnBloat(terrain.rect, CompactOf(terrain), progress, out) ? bytes : std::vector<uint8_t>();
}

inline OwnedTerrain ImportFrom(const Rect& rect, std::span<const uint8_t> full, uint32_t mapFlags = 0,
                               std::initializer_list<const char16_t*> textures = {})
{
    MsNames names;
    for (const char16_t* name : textures)
        names.Add(name);
    MsProgress progress;
    return TrnImport(rect, mapFlags, full, names, progress);
}
