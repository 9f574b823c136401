// The textures of the ground: as they come from their files, and side by side in one large one.
#pragma once

#include "Engine/Terrain/Terrain.h"

constexpr uint32_t TRN_MOST_TEXTURES = 63;

// A texture as it is composed from: blocks of DXT3.
struct TrnSource
{
    const char16_t* name = nullptr;     // of MsNameIntern
    std::vector<uint8_t> tiles;         // 128 x 128 texels in 4 levels, tile by tile
    std::vector<uint8_t> image;         // 256 x 256 texels in 9 levels
    uint16_t color = 0xFFFF;            // the average, RGB 565
};

// Never null: what can't be loaded is white.
std::shared_ptr<const TrnSource> TrnTexFileLoad(const char16_t* name);

// Where a texture lies in the large one: tile 0 is transparent, and texture i has tile i + 1.
struct TrnAtlasPlace
{
    Vec2 origin;
    Vec2 size;
};

struct TrnAtlas
{
    Owned<HGrTexture> texture;
    uint32_t columns = 0, rows = 0;     // tiles

    TrnAtlasPlace PlaceOf(uint32_t tile) const
    {
        const Vec2 size = {1.0f / static_cast<float>(columns), 1.0f / static_cast<float>(rows)};
        return {Vec2{static_cast<float>(tile % columns), static_cast<float>(tile / columns)} * size, size};
    }
};

struct TerrainTextures;
