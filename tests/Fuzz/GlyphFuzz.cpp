#include "Fuzz/Fuzz.h"

#include "Graphics/Image/Font/FntHash.h"
#include "Graphics/Image/Font/FntHist.h"

#include <vector>

// The input is a glyph range file, taken in as fonts do it. Every glyph that was found is measured and drawn.
void FuzzOne(std::span<const uint8_t> input)
{
    constexpr ImgSize CELL = {18, 21};
    FntHistogram histogram;
    FntHistBuild(histogram, input);

    FntGlyphTable table;
    FntGlyphTableSetSize(table, 64);
    uint16_t code = 1;
    for (uint32_t offset = 0; offset < input.size() && code < 1000; ++code)
    {
        FntGlyph glyph = {};
        const size_t length = FntGlyphMeasureStream(glyph, input, offset, 0);
        if (!length)
            break;
        FntGlyphTableInsert(table, code, glyph);
        offset += static_cast<uint32_t>(length);
    }
    std::vector<uint8_t> buffer(size_t{CELL.width} * CELL.height);
    for (FntGlyph* glyph = nullptr; (glyph = FntGlyphTableNext(table, glyph));)
    {
        FntGlyphSetProfile(*glyph, input, CELL, 127, glyph->codePoint % 2);
        FntPen pen;
        FntPenPlace(pen, glyph->profile, 1, false);
        FntPenCommit(pen, glyph->profile, 1);
        for (const int32_t left : {-5, 0, 7})
            FntGlyphDraw(*glyph, buffer.data(), input, CELL.width,
                         {left, 0, left + static_cast<int32_t>(CELL.width), static_cast<int32_t>(CELL.height)});
    }
}
