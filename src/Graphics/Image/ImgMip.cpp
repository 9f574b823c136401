#include "Graphics/Image/ImgMip.h"

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgDxt.h"
#include "Graphics/Image/ImgFamily.h"
#include "Graphics/Image/ImgPixel.h"

#include <type_traits>

namespace
{
// ---- From a few pixels to one --------------------------------------------------------------------------------------

struct Channel
{
    uint32_t shift;
    uint32_t bits;     // 0 when the format has no such channel

    constexpr uint32_t Mask() const { return (1u << bits) - 1; }
    constexpr uint32_t Of(uint32_t pixel) const { return pixel >> shift & Mask(); }
};

struct Layout
{
    Channel colors[3];
    Channel alpha;
};

enum class Rule
{
    PLAIN,              // every channel by itself, alpha too
    ALPHA_WEIGHTED,     // colours count by their alpha
    ONE_BIT_ALPHA       // colours of opaque pixels count
};

template <uint32_t TAPS>
using Taps = uint32_t[TAPS];

template <Layout LAYOUT, uint32_t TAPS>
uint32_t AverageColors(const Taps<TAPS>& taps)
{
    uint32_t result = 0;
    for (const Channel& channel : LAYOUT.colors)
    {
        uint32_t sum = TAPS / 2;
        for (const uint32_t tap : taps)
            sum += channel.Of(tap);
        result |= sum / TAPS << channel.shift;
    }
    return result;
}

template <Layout LAYOUT, Rule RULE, uint32_t TAPS>
uint32_t Reduce(const Taps<TAPS>& taps)
{
    constexpr Channel ALPHA = LAYOUT.alpha;
    constexpr uint32_t ALPHA_BITS = ALPHA.Mask() << ALPHA.shift;
    uint32_t alphaSum = 0, differing = 0;
    for (const uint32_t tap : taps)
    {
        alphaSum += ALPHA.Of(tap);
        differing |= (tap ^ taps[0]) & ALPHA_BITS;
    }
    if constexpr (RULE == Rule::PLAIN)
        return AverageColors<LAYOUT, TAPS>(taps) | (alphaSum + TAPS / 2) / TAPS << ALPHA.shift;
    if (!differing)
        return AverageColors<LAYOUT, TAPS>(taps) | (taps[0] & ALPHA_BITS);

    uint32_t alpha = alphaSum / TAPS;
    if constexpr (RULE == Rule::ONE_BIT_ALPHA)
    {
        // A tie of two clear and two opaque pixels is opaque, and so is one of each.
        const uint32_t opaque = alphaSum / ALPHA.Mask();
        alpha = 2 * opaque >= TAPS ? ALPHA.Mask() : 0;
    }
    uint32_t result = alpha << ALPHA.shift;
    for (const Channel& channel : LAYOUT.colors)
    {
        uint32_t sum = 0;
        for (const uint32_t tap : taps)
            sum += channel.Of(tap) * ALPHA.Of(tap);
        result |= sum / alphaSum << channel.shift;
    }
    return result;
}

// ---- Filters -------------------------------------------------------------------------------------------------------

struct Area
{
    uint8_t* to;
    size_t toPitch;
    const uint8_t* from;
    size_t fromPitch;
    ImgSize size;     // of the destination
};
using Routine = void (*)(const Area& area);

// Makes each pixel from DX x DY source pixels: 2 x 2, or a pair where one side is 1 already.
template <ImgPixelFormat FORMAT, Layout LAYOUT, Rule RULE, uint32_t DX, uint32_t DY>
void HalvePixels(const Area& area)
{
    using Pixel = ImgPixel<FORMAT>;
    for (size_t y = 0; y < area.size.height; ++y)
    {
        uint8_t* __restrict to = area.to + y * area.toPitch;
        const uint8_t* __restrict from = area.from + y * DY * area.fromPitch;
        for (size_t x = 0; x < area.size.width; ++x)
        {
            Taps<DX * DY> taps;
            for (uint32_t i = 0; i < DX * DY; ++i)
                taps[i] = Pixel::Load(from + i / DX * area.fromPitch + (x * DX + i % DX) * Pixel::BYTES);
            Pixel::Store(to + x * Pixel::BYTES, Reduce<LAYOUT, RULE, DX * DY>(taps));
        }
    }
}

constexpr Layout ARGB_8888 = {{{0, 8}, {8, 8}, {16, 8}}, {24, 8}};

// The pixels that a block's levels are made from. Unlike elsewhere, undoing the premultiplication rounds down.
template <ImgPixelFormat FORMAT>
void DecodeForHalving(ImgDxtPixels& pixels, const uint8_t* block)
{
    constexpr ImgDxtCoding CODING = ImgDxtCodingOf(FORMAT);
    constexpr bool STORED = CODING.mode == IMG_DXT_PREMULTIPLIED || CODING.mode == IMG_DXT_BRIGHTNESS;
    ImgDxtDecodeBlock(pixels, block, {CODING.alpha, STORED ? IMG_DXT_PLAIN : CODING.mode});
    if constexpr (CODING.mode == IMG_DXT_PREMULTIPLIED)
        for (uint32_t& pixel : pixels)
            if (const uint32_t alpha = ImgAlphaOf(pixel))
                pixel = ImgArgb(alpha, std::min(255 * ImgRedOf(pixel) / alpha, 255u),
                                std::min(255 * ImgGreenOf(pixel) / alpha, 255u),
                                std::min(255 * ImgBlueOf(pixel) / alpha, 255u));
}

// Makes each block from the DX x DY blocks that cover it. Source blocks outside the image are replaced by the last one
// inside: only pixels outside the image are made from them.
template <ImgPixelFormat FORMAT, Rule RULE, uint32_t DX, uint32_t DY>
void HalveBlocks(const Area& area)
{
    constexpr ImgDxtCoding CODING = ImgDxtCodingOf(FORMAT);
    // Brightness is averaged like a fourth colour, and stays what it is.
    constexpr ImgDxtCoding OUT = {CODING.alpha, CODING.mode == IMG_DXT_BRIGHTNESS ? IMG_DXT_PLAIN : CODING.mode};
    constexpr size_t BYTES = FORMAT == IMG_DXT1 || FORMAT == IMG_DXTA ? 8 : 16;
    constexpr uint32_t SIDE = IMG_DXT_SIDE;
    constexpr uint32_t PART_WIDTH = SIDE / DX,
                       PART_HEIGHT = SIDE / DY;     // of the destination block, from one source block

    for (size_t y = 0; y < area.size.height; y += SIDE)
        for (size_t x = 0; x < area.size.width; x += SIDE)
        {
            ImgDxtPixels source, made;
            for (uint32_t part = 0; part < DX * DY; ++part)
            {
                const uint32_t i = part % DX, j = part / DX;
                if (x + PART_WIDTH * i < area.size.width && y + PART_HEIGHT * j < area.size.height)
                    DecodeForHalving<FORMAT>(source, area.from + (y / SIDE * DY + j) * area.fromPitch +
                                                         (x / SIDE * DX + i) * BYTES);
                for (uint32_t row = 0; row < PART_HEIGHT; ++row)
                    for (uint32_t column = 0; column < PART_WIDTH; ++column)
                    {
                        Taps<DX * DY> taps;
                        for (uint32_t tap = 0; tap < DX * DY; ++tap)
                            taps[tap] = source[SIDE * (row * DY + tap / DX) + column * DX + tap % DX];
                        made[SIDE * (PART_HEIGHT * j + row) + PART_WIDTH * i + column] =
                            Reduce<ARGB_8888, RULE, DX * DY>(taps);
                    }
            }
            ImgDxtEncodeBlock(area.to + y / SIDE * area.toPitch + x / SIDE * BYTES, made, OUT);
        }
}

struct Key
{
    uint32_t format;
    uint32_t Hash() const { return format; }
    bool operator==(const Key&) const = default;
};

constinit ImgFamily<Key> s_family;

class ImgMipFilter : public ImgFamilyMember<Key>
{
public:
    ImgMipFilter(ImgPixelFormat format, Routine halve, Routine halveWidth, Routine halveHeight)
        : ImgFamilyMember(s_family, {format}), halve(halve), halveWidth(halveWidth), halveHeight(halveHeight)
    {
    }
    const Routine halve;
    const Routine halveWidth;
    const Routine halveHeight;
};

template <ImgPixelFormat FORMAT, Layout LAYOUT, Rule RULE>
struct Pixels : ImgMipFilter
{
    explicit Pixels(ImgPixelFormat format = FORMAT)
        : ImgMipFilter(format, HalvePixels<FORMAT, LAYOUT, RULE, 2, 2>, HalvePixels<FORMAT, LAYOUT, RULE, 2, 1>,
                       HalvePixels<FORMAT, LAYOUT, RULE, 1, 2>)
    {
    }
};

template <ImgPixelFormat FORMAT, Rule RULE>
struct Blocks : ImgMipFilter
{
    Blocks()
        : ImgMipFilter(FORMAT, HalveBlocks<FORMAT, RULE, 2, 2>, HalveBlocks<FORMAT, RULE, 2, 1>,
                       HalveBlocks<FORMAT, RULE, 1, 2>)
    {
    }
};

constexpr Channel NONE = {0, 0};

const Pixels<IMG_ARGB_8888, ARGB_8888, Rule::ALPHA_WEIGHTED> s_argb8888;
const Pixels<IMG_ARGB_8888, ARGB_8888, Rule::ALPHA_WEIGHTED> s_xrgb8888(IMG_XRGB_8888);
const Pixels<IMG_ARGB_4444, Layout{{{0, 4}, {4, 4}, {8, 4}}, {12, 4}}, Rule::ALPHA_WEIGHTED> s_argb4444;
const Pixels<IMG_AL_88, Layout{{{0, 8}, NONE, NONE}, {8, 8}}, Rule::ALPHA_WEIGHTED> s_al88;
const Pixels<IMG_AL_44, Layout{{{0, 4}, NONE, NONE}, {4, 4}}, Rule::ALPHA_WEIGHTED> s_al44;
const Pixels<IMG_ARGB_1555, Layout{{{0, 5}, {5, 5}, {10, 5}}, {15, 1}}, Rule::ONE_BIT_ALPHA> s_argb1555;
const Pixels<IMG_RGB_888, Layout{{{0, 8}, {8, 8}, {16, 8}}, NONE}, Rule::PLAIN> s_rgb888;
const Pixels<IMG_RGB_565, Layout{{{0, 5}, {5, 6}, {11, 5}}, NONE}, Rule::PLAIN> s_rgb565;
const Pixels<IMG_RGB_555, Layout{{{0, 5}, {5, 5}, {10, 5}}, NONE}, Rule::PLAIN> s_rgb555;
const Pixels<IMG_L_8, Layout{{{0, 8}, NONE, NONE}, NONE}, Rule::PLAIN> s_bytes[] = {
    Pixels<IMG_L_8, Layout{{{0, 8}, NONE, NONE}, NONE}, Rule::PLAIN>(IMG_AL_8),
    Pixels<IMG_L_8, Layout{{{0, 8}, NONE, NONE}, NONE}, Rule::PLAIN>(IMG_L_8),
    Pixels<IMG_L_8, Layout{{{0, 8}, NONE, NONE}, NONE}, Rule::PLAIN>(IMG_A_8),
};

const Blocks<IMG_DXT1, Rule::ONE_BIT_ALPHA> s_dxt1;
const Blocks<IMG_DXT2, Rule::ALPHA_WEIGHTED> s_dxt2;
const Blocks<IMG_DXT3, Rule::ALPHA_WEIGHTED> s_dxt3;
const Blocks<IMG_DXT4, Rule::ALPHA_WEIGHTED> s_dxt4;
const Blocks<IMG_DXT5, Rule::ALPHA_WEIGHTED> s_dxt5;
const Blocks<IMG_DXTA, Rule::PLAIN> s_dxta;
const Blocks<IMG_DXTL, Rule::PLAIN> s_dxtl;

size_t PitchOf(const ImgView& image, uint32_t level)
{
    const uint32_t pitch = image.pitches ? image.pitches[level] : 0;
    return pitch ? pitch : ImgCalcPitch(image.format, ImgLevelSize(image.size, level).width);
}
}

bool ImgMipCanGenerate(ImgPixelFormat format)
{
    return s_family.Find({format});
}

void ImgMipGenerate(const ImgView& image, uint32_t start, uint32_t end)
{
    if (!ED_CHECK(start > 0) || !ED_CHECK(start <= end))
        return;
    const auto filter = static_cast<const ImgMipFilter*>(s_family.Find({image.format}));
    if (!ED_CHECK(filter))
        return;

    for (uint32_t level = start; level < end; ++level)
    {
        const ImgSize from = ImgLevelSize(image.size, level - 1), to = ImgLevelSize(image.size, level);
        const Area area = {image.levels[level], PitchOf(image, level), image.levels[level - 1],
                           PitchOf(image, level - 1), to};
        if (!ED_CHECK(area.to && area.from))
            return;
        // Images whose sides are no powers of two can have two last levels of a single pixel.
        if (to == from)
            MemCopy(area.to, area.from, ImgFmtGetBlockBytes(image.format));
        else if (to.width == from.width)
            filter->halveHeight(area);
        else if (to.height == from.height)
            filter->halveWidth(area);
        else
            filter->halve(area);
    }
}
