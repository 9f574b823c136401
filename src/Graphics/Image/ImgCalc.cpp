#include "Graphics/Image/ImgCalc.h"

#include "Base/Error/Check.h"

#include <algorithm>
#include <bit>

uint32_t ImgCalcLevelCount(ImgSize size)
{
    if (!ED_CHECK(size.width && size.height))
        return 0;
    const uint32_t side = std::max(size.width, size.height);
    const auto highest = static_cast<uint32_t>(std::bit_width(side) - 1);
    const bool roundsUp = highest > 0 && !std::has_single_bit(side) && side >> (highest - 1) & 1;
    return highest + (roundsUp ? 2 : 1);
}

uint64_t ImgCalcLevelBytesByBits(uint32_t bitsPerPixel, ImgSize block, ImgSize size, uint32_t level)
{
    if (!ED_CHECK(std::has_single_bit(block.width) && std::has_single_bit(block.height)))
        return 0;
    const ImgSize pixels = ImgLevelSize(size, level);
    const uint64_t width = (uint64_t{pixels.width} + block.width - 1) & ~uint64_t{block.width - 1};
    const uint64_t height = (uint64_t{pixels.height} + block.height - 1) & ~uint64_t{block.height - 1};
    return width * height * bitsPerPixel / 8;
}

uint64_t ImgCalcLevelBytes(ImgPixelFormat format, ImgSize size, uint32_t level)
{
    return ImgCalcLevelBytesByBits(ImgFmtGetBitsPerPixel(format), ImgFmtGetBlockSize(format), size, level);
}

uint32_t ImgCalcPitch(ImgPixelFormat format, uint32_t levelWidth)
{
    const uint32_t blockWidth = ImgFmtGetBlockSize(format).width;
    return (levelWidth + blockWidth - 1) / blockWidth * ImgFmtGetBlockBytes(format);
}
