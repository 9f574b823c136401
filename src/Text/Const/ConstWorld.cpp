#include "Text/Const/ConstWorld.h"

#include "Text/Const/ConstTable.h"

#include <span>

namespace
{
#include "Tables/World.inc"
static_assert(std::size(WORLD) == WORLD_COUNT);

// Row after row, from the top; an empty list is a grid without pictures.
struct WorldTiles
{
    std::span<const char16_t* const> fine;
    std::span<const char16_t* const> middle;
    std::span<const char16_t* const> coarse;
};
#include "Tables/WorldTiles.inc"
static_assert(std::size(WORLD_TILES) == WORLD_COUNT - 1);

constexpr bool Fits(std::span<const char16_t* const> tiles, WorldGrid grid)
{
    return tiles.empty() || tiles.size() == size_t(grid.columns) * grid.rows;
}
static_assert(
    []
    {
        for (size_t i = 0; i < std::size(WORLD_TILES); ++i)
            if (!Fits(WORLD_TILES[i].fine, WORLD[i].fine) || !Fits(WORLD_TILES[i].middle, WORLD[i].middle) ||
                !Fits(WORLD_TILES[i].coarse, WORLD[i].coarse))
                return false;
        return true;
    }(),
    "each world map has as many tiles as its grids have cells");

const char16_t* Tile(uint32_t world, WorldCell cell, WorldGrid ConstWorld::*grid,
                     std::span<const char16_t* const> WorldTiles::*tiles)
{
    if (!ConstHasRow(world, WORLD_COUNT) || world >= std::size(WORLD_TILES))
        return nullptr;
    const WorldGrid& size = WORLD[world].*grid;
    if (!ED_CHECK(cell.column < size.columns) || !ED_CHECK(cell.row < size.rows))
        return nullptr;
    const auto& all = WORLD_TILES[world].*tiles;
    return all.empty() ? nullptr : all[cell.column + size.columns * cell.row];
}
}

const ConstWorld& ConstWorldGet(uint32_t world)
{
    return ConstRow(WORLD, world);
}

const char16_t* ConstWorldMapGetFineTile(uint32_t world, WorldCell cell)
{
    return Tile(world, cell, &ConstWorld::fine, &WorldTiles::fine);
}

const char16_t* ConstWorldMapGetMiddleTile(uint32_t world, WorldCell cell)
{
    return Tile(world, cell, &ConstWorld::middle, &WorldTiles::middle);
}

const char16_t* ConstWorldMapGetCoarseTile(uint32_t world, WorldCell cell)
{
    return Tile(world, cell, &ConstWorld::coarse, &WorldTiles::coarse);
}
