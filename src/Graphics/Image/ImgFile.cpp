#include "Graphics/Image/ImgFileInt.h"

bool ImgCheckSize(ImgPixelFormat format, ImgSize size, size_t fileBytes, uint64_t ratio)
{
    constexpr uint64_t ALWAYS_ALLOWED = 1 << 20;
    if (!size.width || !size.height || size.width > IMG_SIDE_LIMIT || size.height > IMG_SIDE_LIMIT)
        return false;
    return ImgCalcLevelBytes(format, size, 0) <= ALWAYS_ALLOWED + ratio * fileBytes;
}
