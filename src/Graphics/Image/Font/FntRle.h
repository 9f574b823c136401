// Reads glyph streams: the coverage of one glyph's pixels, coded in nibbles.
//
// A font's file holds the streams of consecutive characters back to back, so where one begins is known only when the
// one before it has been read. The bytes are outside data: past their end the reader finds zeros, and says so.
#pragma once

#include "Base/rtl/Types.h"

#include <algorithm>
#include <span>

using FntBytes = std::span<const uint8_t>;

constexpr uint8_t FNT_FULL_COVERAGE = 255;

struct FntRleReader
{
    FntBytes bytes;
    size_t next = 0;            // nibble; the low one of a byte comes first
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
inline constexpr uint8_t FntRleLevelTable[16] = {0,   102, 121, 141, 151, 165, 175, 189,
                                                 198, 206, 214, 222, 231, 239, 247, 255};

// ---- How a stream is read: here, so that loops over runs keep the reader in registers ------------------------------

namespace FntRleSteps
{
// A glyph's mode: runs of empty and full pixels in turn, starting with either, or a level for each run and pixel.
enum Mode : uint32_t
{
    EMPTY_FIRST = 0,
    LEVELS = 1,
    FULL_FIRST = 15
};
constexpr uint32_t LONG_RUN = 15;

inline uint32_t FntRleReadNibble(FntRleReader& reader)
{
    const size_t at = reader.next / 2;
    if (at >= reader.bytes.size()) [[unlikely]]
    {
        reader.isDamaged = true;
        return 0;
    }
    return reader.bytes[at] >> reader.next++ % 2 * 4 & 15;
}

inline uint32_t ReadRunLength(FntRleReader& reader)
{
    uint32_t nibble = FntRleReadNibble(reader);
    uint32_t length = nibble + 1;
    while (nibble == LONG_RUN)
    {
        nibble = FntRleReadNibble(reader);
        length += nibble;
    }
    return length;
}

inline void SetRun(FntRleReader& reader, uint32_t length)
{
    reader.isDamaged |= length > reader.left;
    reader.run = std::min(length, reader.left);
}

inline void ReadLevel(FntRleReader& reader)
{
    const uint32_t level = FntRleReadNibble(reader);
    reader.coverage = FntRleLevelTable[level];
    SetRun(reader, level == 0 || level == 15 ? ReadRunLength(reader) : 1);
}

// Takes pixels from the run; the next one is read only while pixels are left, so that the stream's end is known.
inline void Take(FntRleReader& reader, uint32_t count)
{
    reader.run -= count;
    reader.left -= count;
    if (reader.run || !reader.left)
        return;
    if (reader.mode == LEVELS)
        ReadLevel(reader);
    else
    {
        reader.coverage = FNT_FULL_COVERAGE - reader.coverage;
        SetRun(reader, ReadRunLength(reader));
    }
}
}

inline bool FntRleReadRun(FntRleReader& reader, uint8_t& coverage, uint32_t& length)
{
    if (!reader.left)
        return false;
    coverage = reader.coverage;
    length = reader.run;
    FntRleSteps::Take(reader, length);
    return true;
}
