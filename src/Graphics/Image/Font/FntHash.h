// The glyphs of one range of a font: found by character, measured, drawn, and placed on a line.
//
// A glyph's profile tells where its ink is in four zones of the cell's height, so that letters can move together where
// their shapes allow it.
#pragma once

#include "Base/rtl/Array.h"
#include "Graphics/Image/Font/FntRle.h"
#include "Graphics/Image/ImgFmt.h"

constexpr uint32_t FNT_ZONES = 4;
constexpr uint32_t FNT_NO_INK = 0xFFFFFFFF;

struct FntProfile
{
    uint32_t left[FNT_ZONES];     // first column with ink, FNT_NO_INK for an empty zone
    uint32_t end[FNT_ZONES];      // behind the last one with ink, 0 for an empty zone
    uint32_t reach;               // how far it may stand over the glyph before it: a third of its width
    bool isShaped;                // made from the glyph; else a plain box
};

struct FntGlyph
{
    uint32_t offset;     // of its stream in the range's data
    FntProfile profile;
    uint32_t rangeIndex;
    uint16_t codePoint;     // 0 for an empty place
    uint32_t next;          // index of the next glyph of the bucket, 0 at the end
};

// The first places are the buckets; glyphs that had to make room for others follow.
struct FntGlyphTable
{
    Array<FntGlyph> glyphs{ArrayStep{4}};
    uint32_t mask = 2047;
};

void FntGlyphTableInit(FntGlyphTable& table);

// Makes room for as many characters in a row, so that each has a bucket of its own. For empty tables only.
void FntGlyphTableSetSize(FntGlyphTable& table, uint32_t count);

// Inserts a copy of the glyph. Of several with one character the last one is found.
void FntGlyphTableInsert(FntGlyphTable& table, uint16_t codePoint, const FntGlyph& glyph);
FntGlyph* FntGlyphTableFind(FntGlyphTable& table, uint16_t codePoint);

// Walks all glyphs: starts with null, ends with null.
FntGlyph* FntGlyphTableNext(FntGlyphTable& table, const FntGlyph* previous);

// Sets where a glyph's stream is, and answers its length; 0 when it is damaged.
size_t FntGlyphMeasureStream(FntGlyph& glyph, FntBytes data, uint32_t offset, uint32_t rangeIndex);

// The size of the glyph's bitmap.
ImgSize FntGlyphGetSize(const FntGlyph& glyph, FntBytes data);

// A part of a glyph's cell: columns from the glyph's left edge, rows from the top of the cell. x1 and y1 lie outside.
struct FntWindow
{
    int32_t x0;
    int32_t y0;
    int32_t x1;
    int32_t y1;
    bool operator==(const FntWindow&) const = default;
};

// Draws what lies in the window into a buffer of coverages, whose first byte belongs to the window's first corner.
// Where something is drawn already, the larger coverage stays.
void FntGlyphDraw(const FntGlyph& glyph, uint8_t* to, FntBytes data, uint32_t pitch, const FntWindow& window);

// Makes the profile: from the pixels of at least the threshold's coverage, or as a box.
void FntGlyphSetProfile(FntGlyph& glyph, FntBytes data, ImgSize cell, uint32_t threshold, bool isShaped);

// ---- Placing glyphs on a line, in columns --------------------------------------------------------------------------

// The clear columns between two letters, for their outlines.
constexpr uint32_t FntLetterGap(uint32_t cellHeight)
{
    return (cellHeight + 23) / 24;
}

struct FntPen
{
    uint32_t x = 0;
    uint32_t edge[FNT_ZONES] = {};     // where the ink ends so far
};

void FntPenClear(FntPen& pen);
void FntPenSet(FntPen& pen, uint32_t value);

// Leaves a blank behind everything, and answers where it starts.
uint32_t FntPenAdvanceBlank(FntPen& pen, uint32_t advance);

// Answers where a glyph's left edge goes. With `force` a plain box is fitted by its zones too.
uint32_t FntPenPlace(FntPen& pen, const FntProfile& profile, uint32_t spacing, bool force);

// Takes the place of the glyph just placed, and answers the line's width so far.
uint32_t FntPenCommit(FntPen& pen, const FntProfile& profile, uint32_t advance);

// ---- How the pen moves, and glyphs are found: here, so that loops over a text keep it in registers -----------------

// The zones are written out, and maxima taken in pairs: in loops the pen would go through memory.
static_assert(FNT_ZONES == 4);

namespace FntPenSteps
{
inline uint32_t MostOf(uint32_t a, uint32_t b, uint32_t c, uint32_t d)
{
    return std::max(std::max(a, b), std::max(c, d));
}

inline uint32_t EndOfInk(const FntPen& pen)
{
    return std::max(pen.x, MostOf(pen.edge[0], pen.edge[1], pen.edge[2], pen.edge[3]));
}

inline void SetEdges(FntPen& pen, uint32_t value)
{
    pen.edge[0] = pen.edge[1] = pen.edge[2] = pen.edge[3] = value;
}
}

inline void FntPenClear(FntPen& pen)
{
    pen = {};
}

inline void FntPenSet(FntPen& pen, uint32_t value)
{
    pen.x = value;
    FntPenSteps::SetEdges(pen, value);
}

inline uint32_t FntPenAdvanceBlank(FntPen& pen, uint32_t advance)
{
    const uint32_t start = FntPenSteps::EndOfInk(pen);
    FntPenSet(pen, start + advance);
    return start;
}

inline uint32_t FntPenPlace(FntPen& pen, const FntProfile& profile, uint32_t spacing, bool force)
{
    using namespace FntPenSteps;
    // A box starts behind all zones: the letter before it may have no ink in some of them.
    const uint32_t end = EndOfInk(pen);
    if (!profile.isShaped && !force)
        return pen.x = end + spacing;

    // Ink that starts behind the edge needs no room: the difference wraps and the edge is the smaller one.
    const auto startIn = [&](uint32_t zone)
    { return profile.end[zone] ? std::min(pen.edge[zone] - profile.left[zone], pen.edge[zone]) : 0; };
    const uint32_t start = std::max(pen.x, MostOf(startIn(0), startIn(1), startIn(2), startIn(3)));
    return pen.x = std::max(start + spacing, std::max(end, profile.reach) - profile.reach);
}

inline uint32_t FntPenCommit(FntPen& pen, const FntProfile& profile, uint32_t advance)
{
    using namespace FntPenSteps;
    pen.x += advance;
    if (!profile.isShaped)
    {
        const uint32_t end = std::max(pen.x + profile.end[0], pen.edge[0] + advance);
        SetEdges(pen, end);
        return end;
    }
    const auto move = [&](uint32_t zone)
    { pen.edge[zone] = std::max(pen.x + profile.end[zone], pen.edge[zone] + advance); };
    move(0);
    move(1);
    move(2);
    move(3);
    return EndOfInk(pen);
}

inline FntGlyph* FntGlyphTableFind(FntGlyphTable& table, uint16_t codePoint)
{
    if (!codePoint || table.glyphs.IsEmpty())
        return nullptr;
    FntGlyph* const glyphs = table.glyphs.Data();
    for (uint32_t index = codePoint & table.mask;; index = glyphs[index].next)
    {
        if (glyphs[index].codePoint == codePoint)
            return &glyphs[index];
        if (!glyphs[index].next)
            return nullptr;
    }
}
