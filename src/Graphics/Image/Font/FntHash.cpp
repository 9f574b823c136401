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
    std::fill_n(profile.width, FNT_ZONES, width);
}

void FntProfileBuild(FntProfile& profile, FntRleReader& reader, uint32_t cellHeight, uint32_t threshold)
{
    profile = {};
    profile.isShaped = true;
    std::fill_n(profile.left, FNT_ZONES, FNT_NO_INK);
    uint32_t right[FNT_ZONES] = {};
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
            right[zone] = std::max(right[zone], column);
        }
    }
    for (uint32_t zone = 0; zone < FNT_ZONES; ++zone)
        if (profile.left[zone] != FNT_NO_INK)
            profile.width[zone] = right[zone] - profile.left[zone] + 1;
}

uint32_t EndOfInk(const FntPen& pen)
{
    return std::max(pen.x, *std::max_element(pen.edge, pen.edge + FNT_ZONES));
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

FntGlyph* FntGlyphTableFind(FntGlyphTable& table, uint16_t codePoint)
{
    if (!codePoint || table.glyphs.IsEmpty())
        return nullptr;
    for (uint32_t index = codePoint & table.mask;; index = table.glyphs[index].next)
    {
        FntGlyph& glyph = table.glyphs[index];
        if (glyph.codePoint == codePoint)
            return &glyph;
        if (!glyph.next)
            return nullptr;
    }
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

void FntPenClear(FntPen& pen)
{
    pen = {};
}

void FntPenSet(FntPen& pen, uint32_t value)
{
    pen.x = value;
    std::fill_n(pen.edge, FNT_ZONES, value);
}

uint32_t FntPenAdvanceBlank(FntPen& pen, uint32_t advance)
{
    const uint32_t start = EndOfInk(pen);
    FntPenSet(pen, start + advance);
    return start;
}

uint32_t FntPenPlace(FntPen& pen, const FntProfile& profile, uint32_t spacing, bool force)
{
    // A box starts behind all zones: the letter before it may have no ink in some of them.
    if (!profile.isShaped && !force)
        return pen.x = EndOfInk(pen) + spacing;

    uint32_t extent = 0;
    for (uint32_t zone = 0; zone < FNT_ZONES; ++zone)
        if (profile.width[zone])
        {
            // Ink that starts behind the edge needs no room: the difference wraps and the edge is the smaller one.
            pen.x = std::max(pen.x, std::min(pen.edge[zone] - profile.left[zone], pen.edge[zone]));
            extent = std::max(extent, profile.left[zone] + profile.width[zone]);
        }
    pen.x += spacing;
    // A glyph reaches back over its neighbour by a third of its own width at most.
    for (const uint32_t edge : pen.edge)
        if (edge >= extent / 3)
            pen.x = std::max(pen.x, edge - extent / 3);
    return pen.x;
}

uint32_t FntPenCommit(FntPen& pen, const FntProfile& profile, uint32_t advance)
{
    pen.x += advance;
    if (!profile.isShaped)
    {
        const uint32_t end = std::max(pen.x + profile.width[0], pen.edge[0] + advance);
        std::fill_n(pen.edge, FNT_ZONES, end);
        return end;
    }
    uint32_t end = pen.x;
    for (uint32_t zone = 0; zone < FNT_ZONES; ++zone)
    {
        const uint32_t ink = profile.width[zone] ? profile.left[zone] + profile.width[zone] : 0;
        pen.edge[zone] = std::max(pen.x + ink, pen.edge[zone] + advance);
        end = std::max(end, pen.edge[zone]);
    }
    return end;
}
