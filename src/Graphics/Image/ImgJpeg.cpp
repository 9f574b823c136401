#include "Graphics/Image/ImgFileInt.h"
#include "Win/Jpeg.h"

bool ImgJpegSave(const ImgView& image, Array<uint8_t>& out)
{
    constexpr int QUALITY = 95;
    if (image.format != IMG_XRGB_8888 || image.levelCount != 1 || !image.size.width || !image.size.height)
        return false;
    const auto append = [](void* context, const uint8_t* bytes, size_t count) {
        static_cast<Array<uint8_t>*>(context)->Append({bytes, count});
    };
    return PlatJpegEncode(image.levels[0], image.size.width, image.size.height,
                          ImgCalcPitch(image.format, image.size.width), QUALITY, append, &out);
}
