#include "Graphics/Image/ImgBlt.h"

#include "Image/Picture.h"
#include "Support/Figure.h"

#include <cstring>

BENCH(ImgBlt)
{
    const Picture picture = MakePicture("photograph", {1024, 1024}, "tile:rose:");
    std::vector<uint32_t> argb = picture.pixels, copy(argb.size());
    std::vector<uint16_t> rgb(argb.size());
    uint8_t* from[] = {reinterpret_cast<uint8_t*>(argb.data())};
    uint8_t* to[] = {reinterpret_cast<uint8_t*>(rgb.data())};
    const ImgView source = {from, nullptr, IMG_ARGB_8888, picture.size, 1};
    const ImgView packed = {to, nullptr, IMG_RGB_565, picture.size, 1};
    CompareSpeed(
        "ARGB 8888 to RGB 565 beside memcpy of the source", 1.0 / 3, [&] { ImgBltLevels(packed, source); },
        [&]
        {
            std::memcpy(copy.data(), argb.data(), argb.size() * 4);
            Keep(copy[0]);
        });
}
