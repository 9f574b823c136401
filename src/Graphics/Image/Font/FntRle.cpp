#include "Graphics/Image/Font/FntRle.h"

#include <algorithm>

const uint8_t FntRleLevelTable[16] = {0, 102, 121, 141, 151, 165, 175, 189, 198, 206, 214, 222, 231, 239, 247, 255};

namespace
{
// A glyph's mode: runs of empty and full pixels in turn, starting with either, or a level for each run and pixel.
enum Mode : uint32_t
{
    EMPTY_FIRST = 0,
    LEVELS = 1,
    FULL_FIRST = 15
};
constexpr uint32_t LONG_RUN = 15;

uint32_t FntRleReadNibble(FntRleReader& reader)
{
    if (reader.next >= reader.bytes.size())
    {
        reader.isDamaged = true;
        return 0;
    }
    const uint32_t nibble = reader.atHigh ? reader.bytes[reader.next] >> 4 : reader.bytes[reader.next] & 15;
    reader.next += reader.atHigh;
    reader.atHigh = !reader.atHigh;
    return nibble;
}

uint32_t ReadNumber(FntRleReader& reader)
{
    const uint32_t low = FntRleReadNibble(reader);
    return low < 8 ? low : (low & 7) | FntRleReadNibble(reader) << 3;
}

uint32_t ReadRunLength(FntRleReader& reader)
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

void SetRun(FntRleReader& reader, uint32_t length)
{
    reader.isDamaged |= length > reader.left;
    reader.run = std::min(length, reader.left);
}

void ReadLevel(FntRleReader& reader)
{
    const uint32_t level = FntRleReadNibble(reader);
    reader.coverage = FntRleLevelTable[level];
    SetRun(reader, level == 0 || level == 15 ? ReadRunLength(reader) : 1);
}

// Takes pixels from the run; the next one is read only while pixels are left, so that the stream's end is known.
void Take(FntRleReader& reader, uint32_t count)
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

void FntRleOpen(FntRleReader& reader, FntBytes bytes)
{
    reader = {};
    reader.bytes = bytes;
    reader.top = ReadNumber(reader);
    reader.width = ReadNumber(reader) + 1;
    reader.height = ReadNumber(reader) + 1;
    reader.mode = FntRleReadNibble(reader);
    reader.left = reader.width * reader.height;
    if (reader.mode == EMPTY_FIRST || reader.mode == FULL_FIRST)
    {
        reader.coverage = FntRleLevelTable[reader.mode];
        SetRun(reader, ReadRunLength(reader));
        return;
    }
    reader.isDamaged |= reader.mode != LEVELS;
    reader.mode = LEVELS;
    ReadLevel(reader);
}

bool FntRleReadPixel(FntRleReader& reader, uint8_t& coverage)
{
    if (!reader.left)
        return false;
    coverage = reader.coverage;
    Take(reader, 1);
    return true;
}

bool FntRleReadRun(FntRleReader& reader, uint8_t& coverage, uint32_t& length)
{
    if (!reader.left)
        return false;
    coverage = reader.coverage;
    length = reader.run;
    Take(reader, length);
    return true;
}

bool FntRleSkip(FntRleReader& reader, uint32_t count)
{
    while (count && reader.left)
    {
        const uint32_t taken = std::min(count, reader.run);
        Take(reader, taken);
        count -= taken;
    }
    return !count;
}

size_t FntRleGetEnd(const FntRleReader& reader)
{
    return reader.next + reader.atHigh;
}
