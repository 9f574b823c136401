// Turns coverages into coloured pixels of a texture, with the effects of the text.
#pragma once

#include "Graphics/Image/ImgRect.h"

enum FntEffects : uint32_t
{
    FNT_EFFECT_WIDE = 0x01,     // a column wider
    FNT_EFFECT_INVERTED = 0x04,
    FNT_EFFECT_OUTLINE = 0x08,
    FNT_EFFECT_SHADOW = 0x10,           // to the lower right
    FNT_EFFECT_SHADOW_ABOVE = 0x20,     // to the upper left
    FNT_EFFECT_GLOW = 0x40
};

// The texture that a band is written to.
struct FontConvertTarget
{
    uint8_t* const* levels;
    uint32_t width;     // of level 0, in pixels
    ImgPoint at;        // the band's place in level 0
    uint32_t bytesPerPixel;
};

// Writes a band of coverages, whose rows have no gaps, through a colour table of FntColor. Only single effects exist;
// others, and bits that are none, count as no effect.
void FontConvert(const FontConvertTarget& to, const uint8_t* const* coverages, ImgSize size, uint32_t levelCount,
                 uint32_t effects, const uint32_t* colorTable);
