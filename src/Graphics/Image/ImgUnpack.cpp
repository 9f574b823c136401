#include "Graphics/Image/ImgUnpack.h"

#include "Base/Error/Check.h"
#include "Graphics/Image/ImgChannel.h"
#include "Graphics/Image/ImgDxt.h"
#include "Graphics/Image/ImgFamily.h"

#include <cstring>

namespace
{
template <ImgUnpackHalf HALF>
uint32_t StretchAlpha(uint32_t argb)
{
    const uint32_t alpha = ImgAlphaOf(argb);
    const bool isUpper = alpha >= 128;
    const uint32_t stretched =
        HALF == IMG_UNPACK_LOWER ? (isUpper ? 255 : 2 * alpha) : (isUpper ? 2 * (alpha - 128) : 0);
    return stretched << 24 | (argb & 0xFFFFFF);
}

template <ImgUnpackHalf HALF>
void UnpackPixels(uint8_t* level, ImgSize size)
{
    const size_t count = size_t{size.width} * size.height;
    for (size_t i = 0; i < count; ++i)
    {
        uint32_t pixel;
        std::memcpy(&pixel, level + 4 * i, sizeof(pixel));
        pixel = StretchAlpha<HALF>(pixel);
        std::memcpy(level + 4 * i, &pixel, sizeof(pixel));
    }
}

// Blocks whose first alpha is 0 are left as they are: art relies on it.
template <ImgUnpackHalf HALF>
void UnpackBlocks(uint8_t* level, ImgSize size)
{
    const size_t count = ((size_t{size.width} + 3) / 4) * ((size_t{size.height} + 3) / 4);
    for (size_t i = 0; i < count; ++i, level += 16)
    {
        if (!level[0])
            continue;
        ImgDxtAlphaPart part;
        std::memcpy(&part, level, sizeof(part));
        ImgDxtPixels pixels = {};
        ImgDxtDecodeAlpha8(pixels, part);
        for (uint32_t& pixel : pixels)
            pixel = StretchAlpha<HALF>(pixel);
        part = ImgDxtEncodeAlpha8(pixels);
        std::memcpy(level, &part, sizeof(part));
    }
}

using Routine = void (*)(uint8_t* level, ImgSize size);

struct Key
{
    uint32_t format;
    uint32_t half;
    uint32_t Hash() const { return half ? format << 1 : format; }
    bool operator==(const Key&) const = default;
};

constinit ImgFamily<Key> s_family;

class ImgUnpacker : public ImgFamilyMember<Key>
{
public:
    ImgUnpacker(ImgPixelFormat format, ImgUnpackHalf half, Routine unpack)
        : ImgFamilyMember(s_family, {format, half}), unpack(unpack)
    {
    }
    const Routine unpack;
};

const ImgUnpacker s_unpackers[] = {
    {IMG_ARGB_8888, IMG_UNPACK_LOWER, UnpackPixels<IMG_UNPACK_LOWER>},
    {IMG_ARGB_8888, IMG_UNPACK_UPPER, UnpackPixels<IMG_UNPACK_UPPER>},
    {IMG_DXT5, IMG_UNPACK_LOWER, UnpackBlocks<IMG_UNPACK_LOWER>},
    {IMG_DXT5, IMG_UNPACK_UPPER, UnpackBlocks<IMG_UNPACK_UPPER>},
};
}

void ImgUnpackApply(const ImgView& image, ImgUnpackHalf half)
{
    const auto unpacker = static_cast<const ImgUnpacker*>(s_family.Find({image.format, half}));
    if (!ED_CHECK(unpacker))
        return;
    for (uint32_t level = 0; level < image.levelCount; ++level)
        unpacker->unpack(image.levels[level], ImgLevelSize(image.size, level));
}
