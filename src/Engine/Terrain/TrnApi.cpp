#include "Base/rtl/Math.h"
#include "Engine/Terrain/TrnCodec.h"
#include "Engine/Terrain/TrnInt.h"

#include <cstring>
#include <limits>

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

// Of some heights. A value that is no number spoils both bounds.
struct Extremes
{
    TerrainBounds bounds = {std::numeric_limits<float>::infinity(), -std::numeric_limits<float>::infinity()};
    float differences = 0;     // between a number and itself; only that stays 0

    void Add(const Extremes& other)
    {
        bounds = {std::min(bounds.top, other.bounds.top), std::max(bounds.bottom, other.bounds.bottom)};
        differences += other.differences;
    }
};

// Looks at a strip of a block: so many columns that all its extremes stay in registers. The first column is told by itself,
// as it belongs to the block before, too.
using Float4 = float __attribute__((vector_size(16)));
constexpr uint32_t STRIP = MAP_BLOCK_CELLS / 2;
void LookAtStrip(const float* from, size_t pitch, Extremes& first, Extremes& all)
{
    constexpr size_t PARTS = STRIP / 4;
    Float4 highest[PARTS], lowest[PARTS], differences[PARTS] = {};
    std::memcpy(highest, from, sizeof highest);
    std::memcpy(lowest, from, sizeof lowest);
    for (uint32_t row = 0; row <= MAP_BLOCK_CELLS; ++row, from += pitch)
        for (size_t i = 0; i < PARTS; ++i)
        {
            Float4 values;
            std::memcpy(&values, from + 4 * i, sizeof values);
            highest[i] = values < highest[i] ? values : highest[i];
            lowest[i] = values > lowest[i] ? values : lowest[i];
            differences[i] += values - values;
        }
    first = {{highest[0][0], lowest[0][0]}, differences[0][0]};
    for (size_t i = 0; i < PARTS; ++i)
        for (size_t lane = 0; lane < 4; ++lane)
            all.Add({{highest[i][lane], lowest[i][lane]}, differences[i][lane]});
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
    for (uint32_t blockRow = 0; blockRow < terrain.rows / MAP_BLOCK_CELLS; ++blockRow)
        TrnFindBounds(terrain, blockRow);
}

void TrnFindBounds(Terrain& terrain, uint32_t blockRow)
{
    const uint32_t blockColumns = terrain.columns / MAP_BLOCK_CELLS;
    const size_t pitch = terrain.columns + 1;
    const float* row = terrain.heights.Row(blockRow * MAP_BLOCK_CELLS).data();
    const auto boundsOf = [](const Extremes& all) {
        return TerrainBounds{all.bounds.top + all.differences, all.bounds.bottom + all.differences};
    };
    Extremes before;     // the block to the west
    for (uint32_t block = 0; block < blockColumns; ++block)
    {
        Extremes first, next, all;
        const float* corner = row + size_t{block} * MAP_BLOCK_CELLS;
        LookAtStrip(corner, pitch, first, all);
        LookAtStrip(corner + STRIP, pitch, next, all);
        TerrainBounds* bounds = &terrain.bounds[blockRow * blockColumns + block];
        *bounds = boundsOf(all);
        before.Add(first);
        if (block)
            bounds[-1] = boundsOf(before);
        before = all;
    }
}
