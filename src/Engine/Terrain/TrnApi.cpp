#include "Base/rtl/Math.h"
#include "Engine/Terrain/TrnCodec.h"
#include "Engine/Terrain/TrnInt.h"

#include <numeric>

namespace
{
constexpr float NEW_HEIGHT = -100;
constexpr uint8_t NEW_INTENSITY = 255;
constexpr uint32_t MOST_CELLS = 4096;     // a side
constexpr uint32_t DEFAULT_CELLS = 64;

// Whole blocks; the terrain may reach beyond the map.
uint32_t CellsOf(float length)
{
    if (!ED_CHECK(length >= 0 && length < (MOST_CELLS + 0.5f) * MAP_CELL))
        return DEFAULT_CELLS;
    const uint32_t cells = MathRoundToUint(length / MAP_CELL);
    return cells ? (cells + MAP_BLOCK_CELLS - 1) / MAP_BLOCK_CELLS * MAP_BLOCK_CELLS : DEFAULT_CELLS;
}

// The differences stay 0 between numbers, and nothing else.
void Compare(const float* __restrict values, float* __restrict highest, float* __restrict lowest,
             float* __restrict differences, size_t count)
{
    for (size_t i = 0; i < count; ++i)
    {
        highest[i] = values[i] < highest[i] ? values[i] : highest[i];
        lowest[i] = values[i] > lowest[i] ? values[i] : lowest[i];
        differences[i] += values[i] - values[i];
    }
}
}

Terrain::Terrain(const Rect& world, uint32_t mapFlags, TerrainToBeRead)
    : columns(CellsOf(world.x1 - world.x0)),
      rows(CellsOf(world.y1 - world.y0)), rect{world.x0, world.y1 - MAP_CELL * static_cast<float>(rows),
                                               world.x0 + MAP_CELL * static_cast<float>(columns), world.y1},
      flags(mapFlags), groups{0}, surfaces{0}, shadows(size_t(columns / MAP_BLOCK_CELLS) * (rows / MAP_BLOCK_CELLS)),
      bounds(shadows.size(), {NEW_HEIGHT, NEW_HEIGHT})
{
}

Terrain::Terrain(const Rect& world, uint32_t mapFlags) : Terrain(world, mapFlags, TerrainToBeRead())
{
    heights = {columns, rows, NEW_HEIGHT};
    textures = {columns, rows};
    looks = {columns, rows};
    intensity = {columns, rows, NEW_INTENSITY};
}

OwnedTerrain TrnCreate(const Rect& rect, uint32_t mapFlags)
{
    OwnedTerrain terrain(new Terrain(rect, mapFlags));
    const std::vector<uint8_t> light = TrnEncodeShadow({});
    for (TerrainShadow& shadow : terrain->shadows)
        shadow.code = light;
    return terrain;
}

Terrain::~Terrain() = default;

void TrnDestroy(Terrain* terrain)
{
    delete terrain;
}

void TrnFindBounds(Terrain& terrain)
{
    // Of each column of a row of blocks: long rows are compared many values at once.
    const size_t count = terrain.columns + 1;
    std::vector<float> highest(count), lowest(count), differences(count);
    const uint32_t blockColumns = terrain.columns / MAP_BLOCK_CELLS;
    for (uint32_t blockRow = 0; blockRow < terrain.rows / MAP_BLOCK_CELLS; ++blockRow)
    {
        const std::span<const float> first = terrain.heights.Row(blockRow * MAP_BLOCK_CELLS);
        std::ranges::copy(first, highest.begin());
        std::ranges::copy(first, lowest.begin());
        std::ranges::fill(differences, 0.0f);
        for (uint32_t row = 0; row <= MAP_BLOCK_CELLS; ++row)
            Compare(terrain.heights.Row(blockRow * MAP_BLOCK_CELLS + row).data(), highest.data(), lowest.data(),
                    differences.data(), count);
        for (uint32_t column = 0; column < blockColumns; ++column)
        {
            const auto part = [&](const std::vector<float>& all)
            { return std::span(all).subspan(column * MAP_BLOCK_CELLS, MAP_BLOCK_CELLS + 1); };
            const std::span<const float> spoilt = part(differences);
            const float number = std::accumulate(spoilt.begin(), spoilt.end(), 0.0f);
            terrain.bounds[blockRow * blockColumns + column] = {*std::ranges::min_element(part(highest)) + number,
                                                                *std::ranges::max_element(part(lowest)) + number};
        }
    }
}
