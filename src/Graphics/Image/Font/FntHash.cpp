#include "Graphics/Image/Font/FntHash.h"

#include "Base/Error/Check.h"

#include <algorithm>
#include <bit>

namespace
{
FntRleReader OpenGlyph(const FntGlyph& glyph, FntBytes data)
{
    FntRleReader reader;
    FntRleOpen(reader, data.subspan(std::min<size_t>(glyph.offset, data.size())));
    return reader;
}

void FntProfileBox(FntProfile& profile, uint32_t width)
{
    profile = {};
    std::fill_n(profile.end, FNT_ZONES, width);
    profile.reach = width / 3;
}

void FntProfileBuild(FntProfile& profile, FntRleReader& reader, uint32_t cellHeight, uint32_t threshold)
{
    profile = {};
    profile.isShaped = true;
    std::fill_n(profile.left, FNT_ZONES, FNT_NO_INK);
    for (uint32_t row = 0; row < reader.height; ++row)
    {
        // A glyph may reach below its cell; that belongs to the last zone.
        const uint32_t zone = std::min(FNT_ZONES * (reader.top + row) / cellHeight, FNT_ZONES - 1);
        for (uint32_t column = 0; column < reader.width; ++column)
        {
            uint8_t coverage = 0;
            FntRleReadPixel(reader, coverage);
            if (coverage < threshold)
                continue;
            profile.left[zone] = std::min(profile.left[zone], column);
            profile.end[zone] = std::max(profile.end[zone], column + 1);
        }
    }
    profile.reach = *std::max_element(profile.end, profile.end + FNT_ZONES) / 3;
}
}

void FntGlyphTableInit(FntGlyphTable& table)
{
    table = {};
}

void FntGlyphTableSetSize(FntGlyphTable& table, uint32_t count)
{
    if (ED_CHECK(count && table.glyphs.IsEmpty()))
        table.mask = std::bit_ceil(count) - 1;
}

void FntGlyphTableInsert(FntGlyphTable& table, uint16_t codePoint, const FntGlyph& glyph)
{
    if (!ED_CHECK(codePoint))
        return;
    if (table.glyphs.IsEmpty())
        table.glyphs.Resize(size_t{table.mask} + 1, FntGlyph{});

    const uint32_t slot = codePoint & table.mask;
    uint32_t next = 0;
    if (table.glyphs[slot].codePoint)
    {
        next = static_cast<uint32_t>(table.glyphs.Count());
        table.glyphs.Add(FntGlyph(table.glyphs[slot]));
    }
    table.glyphs[slot] = {glyph.offset, glyph.profile, glyph.rangeIndex, codePoint, next};
}

FntGlyph* FntGlyphTableNext(FntGlyphTable& table, const FntGlyph* previous)
{
    const size_t start = previous ? static_cast<size_t>(previous - table.glyphs.Data()) + 1 : 0;
    for (size_t index = start; index < table.glyphs.Count(); ++index)
        if (table.glyphs[index].codePoint)
            return &table.glyphs[index];
    return nullptr;
}

size_t FntGlyphMeasureStream(FntGlyph& glyph, FntBytes data, uint32_t offset, uint32_t rangeIndex)
{
    glyph.offset = offset;
    glyph.rangeIndex = rangeIndex;
    FntRleReader reader = OpenGlyph(glyph, data);
    uint8_t coverage;
    uint32_t length;
    while (!reader.isDamaged && FntRleReadRun(reader, coverage, length))
    {
    }
    return reader.isDamaged ? 0 : FntRleGetEnd(reader);
}

ImgSize FntGlyphGetSize(const FntGlyph& glyph, FntBytes data)
{
    const FntRleReader reader = OpenGlyph(glyph, data);
    return {reader.width, reader.height};
}

void FntGlyphDraw(const FntGlyph& glyph, uint8_t* to, FntBytes data, uint32_t pitch, const FntWindow& window)
{
    FntRleReader reader = OpenGlyph(glyph, data);
    const auto top = static_cast<int32_t>(reader.top), width = static_cast<int32_t>(reader.width);
    const int32_t left = std::max(window.x0, 0), right = std::min(window.x1, width);
    const int32_t first = std::max(window.y0, top),
                  last = std::min(window.y1, top + static_cast<int32_t>(reader.height));
    if (left >= right || first >= last)
        return;

    // Runs go on from row to row.
    FntRleSkip(reader, static_cast<uint32_t>((first - top) * width));
    to += static_cast<ptrdiff_t>(first - window.y0) * pitch;
    uint8_t coverage;
    uint32_t length;
    for (int32_t x = 0, y = first; FntRleReadRun(reader, coverage, length);)
        for (auto rest = static_cast<int32_t>(length); rest > 0;)
        {
            const int32_t end = std::min(x + rest, width);
            if (coverage)
                for (int32_t column = std::max(x, left); column < std::min(end, right); ++column)
                    to[column - window.x0] = std::max(to[column - window.x0], coverage);
            rest -= end - x;
            x = end;
            if (x < width)
                continue;
            x = 0;
            to += pitch;
            if (++y == last)
                return;
        }
}

void FntGlyphSetProfile(FntGlyph& glyph, FntBytes data, ImgSize cell, uint32_t threshold, bool isShaped)
{
    FntRleReader reader = OpenGlyph(glyph, data);
    if (isShaped && ED_CHECK(cell.height))
        FntProfileBuild(glyph.profile, reader, cell.height, threshold);
    else
        FntProfileBox(glyph.profile, reader.width);
}
