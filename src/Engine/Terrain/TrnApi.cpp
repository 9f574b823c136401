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
}

Terrain::Terrain(const Rect& world, uint32_t mapFlags)
    : columns(CellsOf(world.x1 - world.x0)),
      rows(CellsOf(world.y1 - world.y0)), rect{world.x0, world.y1 - MAP_CELL * static_cast<float>(rows),
                                               world.x0 + MAP_CELL * static_cast<float>(columns), world.y1},
      flags(mapFlags), heights(columns, rows, NEW_HEIGHT), textures(columns, rows), looks(columns, rows),
      intensity(columns, rows, NEW_INTENSITY), groups{0}, surfaces{0},
      shadows(size_t(columns / MAP_BLOCK_CELLS) * (rows / MAP_BLOCK_CELLS)),
      bounds(shadows.size(), {NEW_HEIGHT, NEW_HEIGHT})
{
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
    const uint32_t blockColumns = terrain.columns / MAP_BLOCK_CELLS;
    for (uint32_t block = 0; block < terrain.bounds.size(); ++block)
    {
        const uint32_t left = block % blockColumns * MAP_BLOCK_CELLS, top = block / blockColumns * MAP_BLOCK_CELLS;
        std::array<float, MAP_BLOCK_CELLS + 1> lowest, highest;     // of each column: so all are compared at once
        std::array<float, MAP_BLOCK_CELLS + 1> differences{};       // 0 between numbers
        const auto first = terrain.heights.Row(top).subspan(left, lowest.size());
        std::ranges::copy(first, lowest.begin());
        std::ranges::copy(first, highest.begin());
        for (uint32_t row = top; row <= top + MAP_BLOCK_CELLS; ++row)
        {
            const float* values = &terrain.heights.At(left, row);
            for (uint32_t i = 0; i < lowest.size(); ++i)
            {
                highest[i] = std::min(highest[i], values[i]);
                lowest[i] = std::max(lowest[i], values[i]);
                differences[i] += values[i] - values[i];
            }
        }
        const float number = std::accumulate(differences.begin(), differences.end(), 0.0f);
        terrain.bounds[block] = {*std::ranges::min_element(highest) + number,
                                 *std::ranges::max_element(lowest) + number};
    }
}
