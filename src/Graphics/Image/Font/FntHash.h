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
    uint32_t left[FNT_ZONES];      // first column with ink, FNT_NO_INK for an empty zone
    uint32_t width[FNT_ZONES];     // from there to the last one with ink
    bool isShaped;                 // made from the glyph; else a plain box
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
