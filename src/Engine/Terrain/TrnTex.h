// The textures of the ground: as they come from their files, and as they are composed.
#pragma once

#include "Engine/Terrain/Terrain.h"

constexpr uint32_t TRN_MOST_TEXTURES = 63;

// Layers are composed in blocks of 4 x 4 texels: how far each texel covers what lies below, from 0 to 15, and its colour
// in the four-colour mode of DXT1.
struct TrnBlock
{
    uint64_t coverage;
    uint64_t color;
};
constexpr uint64_t TRN_COVERS_ALL = ~0ull;

// A texture as files have it, in two forms: the picture of which all cells of near blocks show a quarter, and 16 tiles,
// one for each set of corners that the texture may cover in a cell. Tile m covers those whose bits are set in m.
constexpr uint32_t TRN_LEVELS = 4;     // of detail in composed textures: a cell has 8, 4, 2 or 1 blocks a side
constexpr uint32_t TRN_TILES = 16;
constexpr uint32_t TRN_TEXTURE_SIDE = 256;
struct TrnSource
{
    std::array<std::vector<TrnBlock>, TRN_LEVELS> tiles;     // tile by tile, each row by row
    std::vector<std::vector<uint8_t>> image;                 // DXT3, the largest level first
    uint16_t color = 0xFFFF;                                 // the average, RGB 565

    std::span<const TrnBlock> Tile(uint32_t level, uint32_t tile) const
    {
        const size_t blocks = size_t{64} >> 2 * level;
        return std::span(tiles[level]).subspan(tile * blocks, blocks);
    }
};

// One for each name, and none null: what can't be loaded is white. With no name, white by intention.
std::vector<std::shared_ptr<const TrnSource>> TrnTexFilesLoad(std::span<const char16_t* const> names);

// Lays the second and third block over the first, which covers all.
uint64_t TrnBlendBlocks(const TrnBlock& base, const TrnBlock& first, const TrnBlock& second);

// One block of half the size from a square of four.
uint64_t TrnReduceBlocks(const std::array<uint64_t, 4>& blocks);
