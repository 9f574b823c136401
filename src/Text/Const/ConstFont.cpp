#include "Text/Const/ConstFont.h"

#include "Text/Const/ConstTable.h"

namespace
{
#include "Tables/Font.inc"
static_assert(std::size(FONT) == FONT_COUNT);

constexpr std::array<GlyphRange, GLYPH_RANGES> RANGES = {{
    {33, 127},
    {161, 255},
    {256, 384},
    {913, 1120},
    {8208, 9835},
    {12288, 12320},
    {12353, 12544},
    {12549, 12586},
    {12593, 12687},
    {44032, 55204},
    {19968, 40870},
    {63744, 64107},
    {65281, 65511},
}};
}

const ConstFont& ConstFontGet(uint32_t row)
{
    return ConstRow(FONT, row);
}

const std::array<GlyphRange, GLYPH_RANGES>& ConstFontGetGlyphRanges()
{
    return RANGES;
}
