// Fonts, and the models that show a line of text.
//
// A font's glyphs come in ranges of characters, whose files are read when a character is first needed. A file that is
// missing leaves blanks. Sizes are the height of a line on screen; positions are its lower left corner, and y grows
// upward. Game thread only.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Image/Font/FntConv.h"

#include <string_view>

// Effects are a sum of these and one of FntEffects. They are no enum of their own, so that both can be put together.
constexpr uint32_t GR_FONT_MARKS = 0x2;     // _ underlines the character behind it, __ shows one _
constexpr uint32_t GR_FONT_STRIKE = 0x80;
constexpr uint32_t GR_FONT_UNDERLINE = 0x100;

// The cell is that of the glyph files. With soft edges the font finds by its glyphs how dark those are drawn.
HGrFont GrFontCreate(bool hasSoftEdges, ImgSize cell);
HGrFont GrFontCreateDefault();     // the built-in one: basic Latin letters

// Characters from the first one up to, but without, the end.
void GrFontAddRange(HGrFont font, uint32_t first, uint32_t end, const char16_t* fileName);

ImgSize GrFontGetSize(HGrFont font);     // of the cell

constexpr float GR_FONT_ANY_WIDTH = 1e9f;

// How many characters fit the width, and the room they take.
struct GrFontExtent
{
    size_t count = 0;
    float width = 0;
};

// The room of each beginning of a text that was measured. One object can serve many texts.
struct GrFontWidths
{
    Array<uint32_t> columns;
    float columnWidth = 0;

    float Of(size_t count) const { return count ? columnWidth * static_cast<float>(columns[count - 1]) : 0; }
};

GrFontExtent GrFontMeasure(HGrFont font, std::u16string_view text, float maxWidth, float size, uint32_t effects = 0,
                           GrFontWidths* widths = nullptr);

// The part of the line that the clip rectangle leaves, ready to be drawn.
HGrModel GrFontBuildModel(HGrFont font, std::u16string_view text, float size, const Vec2& position, const Rect& clip,
                          uint32_t argb, uint32_t effects = 0);

// Gives back the glyphs that nobody has needed for five minutes. They are read again when they are.
void GrFontExpireRanges();
