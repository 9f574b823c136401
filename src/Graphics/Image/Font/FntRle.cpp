#include "Graphics/Image/Font/FntRle.h"

#include <algorithm>

using namespace FntRleSteps;

namespace
{
uint32_t ReadNumber(FntRleReader& reader)
{
    const uint32_t low = FntRleReadNibble(reader);
    return low < 8 ? low : (low & 7) | FntRleReadNibble(reader) << 3;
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
    return (reader.next + 1) / 2;
}
