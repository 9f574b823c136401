#include "Graphics/Image/ImgFmt.h"

#include "Base/Error/Check.h"
#include "Graphics/Image/ImgChannel.h"

namespace
{
enum Channel
{
    BLUE,
    GREEN,
    RED,
    ALPHA,
    CHANNEL_COUNT
};

struct Format
{
    const char16_t* name;
    uint32_t flags;
    uint32_t bitsPerPixel;
    uint32_t alphaBits;
    uint32_t widths[CHANNEL_COUNT];     // in bits, from bit 0 upward; 0 where the format lacks the channel
};

constexpr Format FORMATS[IMG_FORMAT_COUNT] = {
    {u"ARGB 8888", 0xB2, 32, 8, {8, 8, 8, 8}},
    {u"XRGB 8888", 0x12, 32, 8, {8, 8, 8, 0}},
    {u"ARGB 4444", 0xB2, 16, 4, {4, 4, 4, 4}},
    {u"ARGB 1555", 0x72, 16, 1, {5, 5, 5, 1}},
    {u"RGB 888", 0x12, 24, 0, {8, 8, 8, 0}},
    {u"RGB 565", 0x12, 16, 0, {5, 6, 5, 0}},
    {u"RGB 555", 0x12, 16, 0, {5, 5, 5, 0}},
    {u"R 32F", 0x100, 32, 0, {0, 0, 32, 0}},
    {u"AL 88", 0x1A4, 16, 8, {0, 0, 8, 8}},
    {u"AL 44", 0x1A4, 8, 4, {0, 0, 4, 4}},
    {u"AL 8", 0x1A4, 8, 8, {0, 0, 8, 0}},
    {u"L 8", 0x104, 8, 0, {0, 0, 8, 0}},
    {u"A 8", 0xA2, 8, 8, {0, 0, 0, 8}},
    {u"P 8", 0x78, 8, 1, {}},
    {u"VU 88", 0x400, 16, 0, {}},
    {u"DXT1", 0x71, 4, 1, {}},
    {u"DXT2", 0xB1, 8, 4, {}},
    {u"DXT3", 0xB1, 8, 4, {}},
    {u"DXT4", 0xB1, 8, 4, {}},
    {u"DXT5", 0xB1, 8, 4, {}},
    {u"DXTA", 0xA1, 4, 4, {}},
    {u"DXTL", 0x11, 8, 0, {}},
    {u"DXTN", 0x201, 8, 0, {}},
};

constexpr uint32_t MaskOfWidth(uint32_t width)
{
    return width >= 32 ? 0xFFFFFFFF : (1u << width) - 1;
}

uint32_t ExpandTo8(uint32_t value, uint32_t width)
{
    switch (width)
    {
    case 0:
        return 255;
    case 1:
        return ImgBltExpandBits<1, 8>(value);
    case 4:
        return ImgBltExpandBits<4, 8>(value);
    case 5:
        return ImgBltExpandBits<5, 8>(value);
    case 6:
        return ImgBltExpandBits<6, 8>(value);
    default:
        return value;
    }
}

uint32_t ReduceFrom8(uint32_t value, uint32_t width)
{
    switch (width)
    {
    case 0:
        return 0;
    case 1:
        return value >> 7;
    case 4:
        return ImgBltReduceBits<8, 4>(value);
    case 5:
        return ImgBltReduceBits<8, 5>(value);
    case 6:
        return ImgBltReduceBits<8, 6>(value);
    default:
        return value;
    }
}
}

uint32_t ImgFmtGetFlags(ImgPixelFormat format)
{
    if (!ED_CHECK(format < IMG_FORMAT_COUNT))
        return 0;
    return FORMATS[format].flags;
}

const char16_t* ImgFmtGetName(ImgPixelFormat format)
{
    if (!ED_CHECK(format < IMG_FORMAT_COUNT))
        return u"";
    return FORMATS[format].name;
}

uint32_t ImgFmtGetBitsPerPixel(ImgPixelFormat format)
{
    if (!ED_CHECK(format < IMG_FORMAT_COUNT))
        return 0;
    return FORMATS[format].bitsPerPixel;
}

uint32_t ImgFmtGetAlphaBits(ImgPixelFormat format)
{
    if (!ED_CHECK(format < IMG_FORMAT_COUNT))
        return 0;
    return FORMATS[format].alphaBits;
}

ImgSize ImgFmtGetBlockSize(ImgPixelFormat format)
{
    return ImgFmtGetFlags(format) & IMG_FMT_BLOCK ? ImgSize{4, 4} : ImgSize{1, 1};
}

uint32_t ImgFmtGetBlockBytes(ImgPixelFormat format)
{
    const ImgSize block = ImgFmtGetBlockSize(format);
    return ImgFmtGetBitsPerPixel(format) * block.width * block.height / 8;
}

ImgMasks ImgFmtGetMasks(ImgPixelFormat format)
{
    if (!ED_CHECK(format < IMG_FORMAT_COUNT))
        return {};
    if (format == IMG_AL_8)
        return {0, 0, 0xFF, 0xFF};
    if (format == IMG_VU_88)
        return {0, 0xFF00, 0xFF, 0};

    uint32_t masks[CHANNEL_COUNT];
    uint32_t shift = 0;
    for (int channel = BLUE; channel < CHANNEL_COUNT; ++channel)
    {
        const uint32_t width = FORMATS[format].widths[channel];
        masks[channel] = width ? MaskOfWidth(width) << shift : 0;
        shift += width;
    }
    return {masks[BLUE], masks[GREEN], masks[RED], masks[ALPHA]};
}

ImgPixelFormat ImgFmtFindByMasks(const ImgMasks& masks, bool luminance, uint32_t bitsPerPixel)
{
    const uint32_t kind = luminance ? IMG_FMT_LUMINANCE : IMG_FMT_RGB;
    for (uint32_t i = 0; i < IMG_FORMAT_COUNT; ++i)
    {
        const auto format = static_cast<ImgPixelFormat>(i);
        if (FORMATS[i].flags & kind && (!bitsPerPixel || FORMATS[i].bitsPerPixel == bitsPerPixel) &&
            ImgFmtGetMasks(format) == masks)
            return format;
    }
    return IMG_FORMAT_NONE;
}

uint32_t ImgFmtConvertPixel(ImgPixelFormat to, ImgPixelFormat from, uint32_t value)
{
    constexpr uint32_t PLAIN = IMG_FMT_RGB | IMG_FMT_LUMINANCE;
    if (!ED_CHECK(to < IMG_FORMAT_COUNT && from < IMG_FORMAT_COUNT) || !ED_CHECK(FORMATS[to].flags & PLAIN) ||
        !ED_CHECK(FORMATS[from].flags & PLAIN))
        return 0;

    uint32_t channels[CHANNEL_COUNT];
    for (int channel = BLUE; channel < CHANNEL_COUNT; ++channel)
    {
        const uint32_t width = FORMATS[from].widths[channel];
        channels[channel] = ExpandTo8(value & MaskOfWidth(width), width);
        value = width < 32 ? value >> width : 0;
    }
    if (from == IMG_AL_8)
        channels[ALPHA] = channels[RED];

    const bool fromLuminance = FORMATS[from].flags & IMG_FMT_LUMINANCE;
    const bool toLuminance = FORMATS[to].flags & IMG_FMT_LUMINANCE;
    if (fromLuminance && !toLuminance)
        channels[BLUE] = channels[GREEN] = channels[RED];
    else if (toLuminance && !fromLuminance)
        channels[RED] = (channels[RED] + channels[GREEN] + channels[BLUE]) / 3;

    uint32_t result = 0;
    uint32_t shift = 0;
    for (int channel = BLUE; channel < CHANNEL_COUNT; ++channel)
    {
        const uint32_t width = FORMATS[to].widths[channel];
        if (width)
            result |= ReduceFrom8(channels[channel], width) << shift;
        shift += width;
    }
    return result;
}
