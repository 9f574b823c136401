// The fonts of the user interface: for each language set and text size, which files hold their characters.
#pragma once

#include "Base/rtl/Types.h"

#include <array>

constexpr uint32_t FONT_COUNT = 120;
constexpr uint32_t GLYPH_RANGES = 13;

struct ConstFont
{
    uint32_t languageSet;     // a text language; 0 stands for all Western ones
    uint32_t sizeSetting;
    uint32_t font;     // as text styles name it
    uint32_t flag;
    uint32_t size;     // pixels
    uint32_t size2;
    const char16_t* glyphs[GLYPH_RANGES];     // archive names; null where the font has no characters
};

const ConstFont& ConstFontGet(uint32_t row);

// UTF-16 units from first up to end.
struct GlyphRange
{
    uint32_t first;
    uint32_t end;
};
const std::array<GlyphRange, GLYPH_RANGES>& ConstFontGetGlyphRanges();
