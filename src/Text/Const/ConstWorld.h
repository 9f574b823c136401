// The world maps: how large each is, and the tiles that it is drawn from at three levels of detail.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t WORLD_COUNT = 8;

struct WorldGrid
{
    uint32_t columns;
    uint32_t rows;
};

struct ConstWorld
{
    uint32_t worldValue;
    WorldGrid fine;
    WorldGrid middle;
    uint32_t tileSize;     // pixels
    WorldGrid coarse;
    uint32_t left;     // of what can be seen, in pixels of the world map
    uint32_t top;
    uint32_t right;
    uint32_t bottom;
};

const ConstWorld& ConstWorldGet(uint32_t world);

struct WorldCell
{
    uint32_t column;
    uint32_t row;
};

// The archive name of a tile's picture; null where the world map has none. The last world map has no tiles at all.
const char16_t* ConstWorldMapGetFineTile(uint32_t world, WorldCell cell);
const char16_t* ConstWorldMapGetMiddleTile(uint32_t world, WorldCell cell);
const char16_t* ConstWorldMapGetCoarseTile(uint32_t world, WorldCell cell);
