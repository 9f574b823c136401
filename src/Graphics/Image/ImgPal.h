// Palettes of 256 ARGB 8888 colours.
#pragma once

#include "Graphics/Image/ImgFmt.h"

// Entry c of an index map names the colour nearest to the RGB 565 value c, among those that are more opaque than not;
// one more entry behind them names the clearest colour.
constexpr size_t IMG_INDEX_MAP_SIZE = 65537;

uint8_t* ImgPalBuildIndexMap(const uint32_t* palette);
void ImgPalFreeIndexMap(uint8_t* map);

bool ImgPalHasAlpha(const uint32_t* palette);
