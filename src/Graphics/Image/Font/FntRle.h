// Reads glyph streams: the coverage of one glyph's pixels, coded in nibbles.
//
// A font's file holds the streams of consecutive characters back to back, so where one begins is known only when the
// one before it has been read. The bytes are outside data: past their end the reader finds zeros, and says so.
#pragma once

#include "Base/rtl/Types.h"

#include <span>

using FntBytes = std::span<const uint8_t>;

constexpr uint8_t FNT_FULL_COVERAGE = 255;

struct FntRleReader
{
    FntBytes bytes;
    size_t next = 0;            // the byte that the next nibble is in
    bool atHigh = false;        // whether it is the byte's high nibble
    bool isDamaged = false;     // ended too early, or in no known mode

    uint32_t top = 0;     // empty rows of the cell above the bitmap
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t mode = 0;

    uint32_t left = 0;     // pixels of the glyph
    uint32_t run = 0;      // pixels of the run
    uint8_t coverage = 0;
};

// Starts with the stream at the front of the bytes.
void FntRleOpen(FntRleReader& reader, FntBytes bytes);

// These answer false when no pixel is left.
bool FntRleReadPixel(FntRleReader& reader, uint8_t& coverage);
bool FntRleReadRun(FntRleReader& reader, uint8_t& coverage, uint32_t& length);
bool FntRleSkip(FntRleReader& reader, uint32_t count);

// How many bytes have been read. After the last pixel the next stream begins there.
size_t FntRleGetEnd(const FntRleReader& reader);

// Coverages are stored by their place in this table.
extern const uint8_t FntRleLevelTable[16];
