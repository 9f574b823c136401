#include "Graphics/Image/ImgFileInt.h"

#include <algorithm>

namespace
{
constexpr uint32_t BLOCK_CODES[] = {FourCc("DXT1"), FourCc("DXT2"), FourCc("DXT3"), FourCc("DXT4"),
                                    FourCc("DXT5"), FourCc("DXTA"), FourCc("DXTL"), FourCc("DXTN")};
static_assert(std::size(BLOCK_CODES) == IMG_FORMAT_COUNT - IMG_DXT1);
}

bool ImgCheckSize(ImgPixelFormat format, ImgSize size, size_t fileBytes, uint64_t ratio)
{
    constexpr uint64_t ALWAYS_ALLOWED = 1 << 20;
    if (!size.width || !size.height || size.width > IMG_SIDE_LIMIT || size.height > IMG_SIDE_LIMIT ||
        uint64_t{size.width} * size.height > IMG_FILE_PIXELS_LIMIT)
        return false;
    return ImgCalcLevelBytes(format, size, 0) <= ALWAYS_ALLOWED + ratio * fileBytes;
}

uint32_t ImgFileCodeOfBlocks(ImgPixelFormat format)
{
    return BLOCK_CODES[format - IMG_DXT1];
}

ImgPixelFormat ImgFileFindBlocks(uint32_t code)
{
    // Behind the last code lies IMG_FORMAT_NONE.
    return static_cast<ImgPixelFormat>(
        IMG_DXT1 + (std::find(std::begin(BLOCK_CODES), std::end(BLOCK_CODES), code) - std::begin(BLOCK_CODES)));
}
