// Colour tables: what a coverage looks like in a text's colour, as pixels of a texture.
//
// A glyph's soft edge is darker than the text's colour, and its core may be brighter. Sixteen more rows of each table
// lay the glyph over a black backdrop of growing strength: outlines, shadows and glows come from them. Tables are
// shared by all text of one colour and freed when they have not been used for long. Game thread only.
#pragma once

#include "Graphics/Image/ImgFmt.h"

constexpr uint32_t FNT_BACKDROPS = 16;
constexpr uint32_t FNT_COLOR_TABLE_SIZE = 256 * (1 + FNT_BACKDROPS);     // 256 coverages for each row

// The coverages at which a font's edge begins and ends, and those at which its core does.
struct FntThresholds
{
    uint8_t edgeStart;
    uint8_t edgeEnd;
    uint8_t coreStart;     // at least 1
    uint8_t coreEnd;
    bool operator==(const FntThresholds&) const = default;
};

// The table stays until it has not been asked for during 6000 frames.
const uint32_t* FntColorGet(ImgPixelFormat format, uint32_t argb, const FntThresholds& thresholds);

// How tables made from now on turn ARGB 8888 into pixels; null stands for ImgFmtConvertPixel, which it starts as.
using FntColorPack = uint32_t (*)(ImgPixelFormat format, uint32_t argb);
void FntColorSetPack(FntColorPack pack);

// At the end of each frame; with `all` it frees every table.
void FntColorFlush(bool all);
