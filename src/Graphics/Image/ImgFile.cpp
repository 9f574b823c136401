#include "Graphics/Image/ImgFileInt.h"

bool ImgCheckSize(ImgPixelFormat format, ImgSize size, size_t fileBytes)
{
    // A texture of one colour and one alpha takes 7 bits for 288 bytes; no other kind of file comes near.
    constexpr uint64_t BEST_RATIO = 512;
    constexpr uint64_t ALWAYS_ALLOWED = 1 << 20;

    if (!size.width || !size.height || size.width > IMG_SIDE_LIMIT || size.height > IMG_SIDE_LIMIT)
        return false;
    return ImgCalcLevelBytes(format, size, 0) <= ALWAYS_ALLOWED + BEST_RATIO * fileBytes;
}
