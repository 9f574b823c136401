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

// Half of the columns of a block: so many that all their extremes stay in registers.
constexpr uint32_t STRIP = MAP_BLOCK_CELLS / 2, PARTS = STRIP / 4;
using Float4 = float __attribute__((vector_size(16)));
using StripValues = std::array<Float4, PARTS>;

struct StripBounds
{
    TerrainBounds all, north, west;     // of all its corners, its first row and its first column
    float difference;                   // between the sum of all and itself: 0, unless one was no number
};

void Widen(TerrainBounds& bounds, const TerrainBounds& other)
{
    bounds = {std::min(bounds.top, other.top), std::max(bounds.bottom, other.bottom)};
}

TerrainBounds BoundsOf(const StripValues& tops, const StripValues& bottoms)
{
    Float4 top = tops[0], bottom = bottoms[0];
    for (size_t i = 1; i < PARTS; ++i)
    {
        top = tops[i] < top ? tops[i] : top;
        bottom = bottoms[i] > bottom ? bottoms[i] : bottom;
    }
    return {std::min({top[0], top[1], top[2], top[3]}), std::max({bottom[0], bottom[1], bottom[2], bottom[3]})};
}

StripBounds LookAtStrip(const float* from, size_t pitch)
{
    StripValues tops, bottoms, sums = {};
    std::memcpy(&tops, from, sizeof tops);
    bottoms = tops;
    const TerrainBounds north = BoundsOf(tops, bottoms);
    for (uint32_t row = 0; row < MAP_BLOCK_CELLS; ++row, from += pitch)
        for (size_t i = 0; i < PARTS; ++i)
        {
            Float4 values;
            std::memcpy(&values, from + 4 * i, sizeof values);
            tops[i] = values < tops[i] ? values : tops[i];
            bottoms[i] = values > bottoms[i] ? values : bottoms[i];
            sums[i] += values;
        }
    const Float4 sum = sums[0] + sums[1] + sums[2] + sums[3], difference = sum - sum;
    return {BoundsOf(tops, bottoms),
            north,
            {tops[0][0], bottoms[0][0]},
            difference[0] + difference[1] + difference[2] + difference[3]};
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
    looks.resize(size_t{columns} * rows / TERRAIN_LOOKS_PER_BYTE);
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

uint32_t Terrain::LookOf(uint32_t column, uint32_t row) const
{
    const size_t block = size_t{row / MAP_BLOCK_CELLS} * (columns / MAP_BLOCK_CELLS) + column / MAP_BLOCK_CELLS;
    const size_t cell = (block * MAP_BLOCK_CELLS + row % MAP_BLOCK_CELLS) * MAP_BLOCK_CELLS + column % MAP_BLOCK_CELLS;
    return looks[cell / TERRAIN_LOOKS_PER_BYTE] >> 2 * (cell % TERRAIN_LOOKS_PER_BYTE) & 3;
}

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
    const size_t blockColumns = terrain.columns / MAP_BLOCK_CELLS, pitch = terrain.heights.Pitch();
    const float* corner = terrain.heights.Row(blockRow * MAP_BLOCK_CELLS).data();
    TerrainBounds* bounds = &terrain.bounds[blockRow * blockColumns];
    for (size_t block = 0; block < blockColumns; ++block, ++bounds, corner += MAP_BLOCK_CELLS)
    {
        const StripBounds west = LookAtStrip(corner, pitch), east = LookAtStrip(corner + STRIP, pitch);
        *bounds = west.all;
        Widen(*bounds, east.all);
        const float difference = west.difference + east.difference;
        *bounds = {bounds->top + difference, bounds->bottom + difference};

        // Blocks end with the first corners of the next ones.
        if (block)
            Widen(bounds[-1], west.west);
        if (!blockRow)
            continue;
        TerrainBounds* const north = bounds - blockColumns;
        Widen(*north, west.north);
        Widen(*north, east.north);
        if (block)
            Widen(north[-1], {*corner, *corner});
    }
}
