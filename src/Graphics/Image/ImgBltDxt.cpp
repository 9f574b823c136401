// Conversions out of the block formats, into them, and from one to another.

#include "Graphics/Image/ImgBltInt.h"
#include "Graphics/Image/ImgDxt.h"
#include "Graphics/Image/ImgPixel.h"
#include "Platform/Exe/ExeParallel.h"

namespace
{
constexpr size_t BlockBytes(ImgPixelFormat format)
{
    return format == IMG_DXT1 || format == IMG_DXTA ? 8 : 16;
}

constexpr bool IsPremultiplied(ImgPixelFormat format)
{
    return ImgDxtCodingOf(format).mode == IMG_DXT_PREMULTIPLIED;
}

// A block format's pixels as ARGB 8888.
template <ImgPixelFormat FORMAT>
void Decode(ImgDxtPixels& pixels, const uint8_t* block)
{
    ImgDxtDecodeBlock(pixels, block, ImgDxtCodingOf(FORMAT));
    if constexpr (FORMAT == IMG_DXTA)
        for (uint32_t& pixel : pixels)
            pixel |= 0xFFFFFF;
    else if constexpr (FORMAT == IMG_DXTN)
        for (uint32_t& pixel : pixels)
            pixel = 0xFF000000 | ImgAlphaOf(pixel) << 16 | (pixel & 0xFFFF);
}

template <ImgPixelFormat FORMAT>
void Encode(uint8_t* block, ImgDxtPixels& pixels)
{
    if constexpr (FORMAT == IMG_DXTN)
        for (uint32_t& pixel : pixels)
            pixel = ImgRedOf(pixel) << 24 | 128 << 16 | (pixel & 0xFFFF);
    ImgDxtEncodeBlock(block, pixels, ImgDxtCodingOf(FORMAT));
}

// ---- Blocks and pixels ---------------------------------------------------------------------------------------------

template <ImgPixelFormat TO, ImgPixelFormat FROM>
void DecodeLevel(const ImgBltArea& area)
{
    using To = ImgPixel<TO>;
    for (size_t y = 0; y < area.size.height; y += IMG_DXT_SIDE)
    {
        const uint8_t* block = area.from + y / IMG_DXT_SIDE * area.fromPitch;
        const size_t rows = std::min<size_t>(IMG_DXT_SIDE, area.size.height - y);
        for (size_t x = 0; x < area.size.width; x += IMG_DXT_SIDE, block += BlockBytes(FROM))
        {
            ImgDxtPixels pixels;
            Decode<FROM>(pixels, block);
            const size_t columns = std::min<size_t>(IMG_DXT_SIDE, area.size.width - x);
            for (size_t row = 0; row < rows; ++row)
            {
                uint8_t* to = area.to + (y + row) * area.toPitch + x * To::BYTES;
                for (size_t column = 0; column < columns; ++column)
                    To::Store(to + column * To::BYTES, To::Pack(pixels[IMG_DXT_SIDE * row + column]));
            }
        }
    }
}

// Calls merge(destination block, source pixels, inside) for each block. The pixels are ARGB 8888; those outside the
// image repeat the last one read, and their bits in `inside` are 0.
template <ImgPixelFormat TO, ImgPixelFormat FROM, typename Merge>
void ForGatheredBlocks(const ImgBltArea& area, Merge&& merge)
{
    using From = ImgPixel<FROM>;
    for (size_t y = 0; y < area.size.height; y += IMG_DXT_SIDE)
    {
        uint8_t* block = area.to + y / IMG_DXT_SIDE * area.toPitch;
        const size_t rows = std::min<size_t>(IMG_DXT_SIDE, area.size.height - y);
        for (size_t x = 0; x < area.size.width; x += IMG_DXT_SIDE, block += BlockBytes(TO))
        {
            ImgDxtPixels pixels;
            uint32_t last = 0, inside = 0;
            const size_t columns = std::min<size_t>(IMG_DXT_SIDE, area.size.width - x);
            for (size_t i = 0; i < IMG_DXT_PIXELS; ++i)
            {
                const size_t row = i / IMG_DXT_SIDE, column = i % IMG_DXT_SIDE;
                if (row < rows && column < columns)
                {
                    last =
                        From::Expand(From::Load(area.from + (y + row) * area.fromPitch + (x + column) * From::BYTES));
                    inside |= 1u << i;
                }
                pixels[i] = last;
            }
            merge(block, pixels, inside);
        }
    }
}

template <ImgPixelFormat TO, ImgPixelFormat FROM>
void EncodeLevel(const ImgBltArea& area)
{
    // Areas of one colour are common: a block like the one before it is copied.
    ImgDxtPixels previous = {};
    const uint8_t* previousBlock = nullptr;
    ForGatheredBlocks<TO, FROM>(area,
                                [&](uint8_t* block, ImgDxtPixels& pixels, uint32_t)
                                {
                                    if (previousBlock && std::memcmp(pixels, previous, sizeof(pixels)) == 0)
                                        std::memcpy(block, previousBlock, BlockBytes(TO));
                                    else
                                    {
                                        std::memcpy(previous, pixels, sizeof(pixels));
                                        Encode<TO>(block, pixels);
                                    }
                                    previousBlock = block;
                                });
}

// Lays pixels over blocks. Pixels of a block that lie outside the image keep what they were.
template <ImgPixelFormat TO, ImgPixelFormat FROM, bool KEEP_ALPHA>
void BlendLevel(const ImgBltArea& area)
{
    ForGatheredBlocks<TO, FROM>(area,
                                [](uint8_t* block, const ImgDxtPixels& pixels, uint32_t inside)
                                {
                                    ImgDxtPixels under;
                                    ImgDxtDecodeBlock(under, block, ImgDxtCodingOf(TO));
                                    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
                                        if (inside >> i & 1)
                                            under[i] = KEEP_ALPHA ? (under[i] & 0xFF000000) |
                                                                        ImgBltBlendColor(pixels[i], under[i])
                                                                  : ImgBltBlendOver(pixels[i], under[i]);
                                    ImgDxtEncodeBlock(block, under, ImgDxtCodingOf(TO));
                                });
}

// Writes the alpha part alone.
template <ImgPixelFormat TO>
void EncodeAlphaParts(const ImgBltArea& area)
{
    ForGatheredBlocks<TO, IMG_ARGB_8888>(area,
                                         [](uint8_t* block, const ImgDxtPixels& pixels, uint32_t)
                                         {
                                             const ImgDxtAlphaPart part = TO == IMG_DXT3 ? ImgDxtEncodeAlpha4(pixels)
                                                                                         : ImgDxtEncodeAlpha8(pixels);
                                             std::memcpy(block, &part, sizeof(part));
                                         });
}

// DXT1 has no part for its alpha: colour and alpha are taken apart and coded together again.
template <uint32_t KEPT>
void MergeIntoDxt1(const ImgBltArea& area)
{
    ForGatheredBlocks<IMG_DXT1, IMG_ARGB_8888>(area,
                                               [](uint8_t* block, ImgDxtPixels& pixels, uint32_t inside)
                                               {
                                                   ImgDxtPixels under;
                                                   Decode<IMG_DXT1>(under, block);
                                                   uint32_t last = 0;
                                                   for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
                                                   {
                                                       if (inside >> i & 1)
                                                           last = (pixels[i] & ~KEPT) | (under[i] & KEPT);
                                                       pixels[i] = last;
                                                   }
                                                   Encode<IMG_DXT1>(block, pixels);
                                               });
}
constexpr uint32_t ALPHA_BITS = 0xFF000000, COLOR_BITS = 0x00FFFFFF;

// ---- Blocks and blocks ---------------------------------------------------------------------------------------------

// A block taken apart. A format without an alpha part leaves it fully opaque.
template <ImgPixelFormat FORMAT>
struct Block
{
    static constexpr ImgDxtCoding CODING = ImgDxtCodingOf(FORMAT);
    static constexpr bool HAS_ALPHA_PART = CODING.alpha != IMG_DXT_ONE_BIT;
    static constexpr bool HAS_COLOR_PART = CODING.mode != IMG_DXT_ALPHA_ONLY;

    ImgDxtAlphaPart alpha = 0;
    ImgDxtColorPart color{};

    explicit Block(const uint8_t* bytes)
    {
        if constexpr (HAS_ALPHA_PART)
            std::memcpy(&alpha, bytes, sizeof(alpha));
        if constexpr (HAS_COLOR_PART)
            std::memcpy(&color, bytes + (HAS_ALPHA_PART ? 8 : 0), sizeof(color));
    }

    void Store(uint8_t* bytes) const
    {
        if constexpr (HAS_ALPHA_PART)
            std::memcpy(bytes, &alpha, sizeof(alpha));
        if constexpr (HAS_COLOR_PART)
            std::memcpy(bytes + (HAS_ALPHA_PART ? 8 : 0), &color, sizeof(color));
    }

    bool IsOpaque() const { return HasUniformAlpha<255>(); }
    bool IsClear() const { return HasUniformAlpha<0>(); }

    // Colours as they are stored, so premultiplied ones stay that.
    void DecodeStored(ImgDxtPixels& pixels) const
    {
        uint32_t palette[4];
        ImgBltDxtColorPalette(palette, color, HAS_ALPHA_PART);
        for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
            pixels[i] = palette[color.indices >> (2 * i) & 3];
        if constexpr (CODING.alpha == IMG_DXT_EXPLICIT)
            ImgDxtDecodeAlpha4(pixels, alpha);
        else if constexpr (CODING.alpha == IMG_DXT_INTERPOLATED)
            ImgDxtDecodeAlpha8(pixels, alpha);
    }

private:
    template <uint32_t ALPHA>
    bool HasUniformAlpha() const
    {
        if constexpr (CODING.alpha == IMG_DXT_ONE_BIT)
            return ALPHA ? color.IsFourColor() : !color.IsFourColor() && color.indices == 0xFFFFFFFF;
        else if constexpr (CODING.alpha == IMG_DXT_EXPLICIT)
            return alpha == (ALPHA ? IMG_DXT_ALPHA4_OPAQUE : IMG_DXT_ALPHA4_CLEAR);
        else
        {
            constexpr uint64_t ALL_1 = 0x249249249249, ALL_6 = 0xDB6DB6DB6DB6, ALL_7 = 0xFFFFFFFFFFFF;
            const uint32_t alpha0 = alpha & 0xFF, alpha1 = alpha >> 8 & 0xFF;
            const uint64_t codes = alpha >> 16;
            if constexpr (ALPHA == 255)
                return (alpha0 == 255 && codes == 0) || (alpha0 <= alpha1 && codes == ALL_7);
            else
                return (alpha1 == 0 && codes == ALL_1) || (alpha0 == 0 && codes == 0) ||
                       (alpha0 <= alpha1 && codes == ALL_6);
        }
    }
};

// Whether a colour part has transparent pixels in DXT1, or would have them there.
bool HasHoles(ImgDxtColorPart part)
{
    return !part.IsFourColor() && part.indices & part.indices >> 1 & 0x55555555;
}

// The colour part for DXT1 of a block that is opaque all over.
template <ImgPixelFormat FROM>
ImgDxtColorPart OpaqueColorPart(const Block<FROM>& from)
{
    if (!HasHoles(from.color))
        return from.color;
    ImgDxtPixels pixels;
    from.DecodeStored(pixels);
    return ImgDxtEncodeColor(pixels, 0);
}

ImgDxtAlphaPart Alpha4OfAlpha8(ImgDxtAlphaPart part)
{
    ImgDxtPixels pixels = {};
    ImgDxtDecodeAlpha8(pixels, part);
    return ImgDxtEncodeAlpha4(pixels);
}

// Calls merge(destination block, source block) for each pair, and stores the destination.
template <ImgPixelFormat TO, ImgPixelFormat FROM, typename Merge>
void ForBlocks(const ImgBltArea& area, Merge&& merge)
{
    const size_t columns = (size_t{area.size.width} + 3) / 4, rows = (size_t{area.size.height} + 3) / 4;
    for (size_t row = 0; row < rows; ++row)
        for (size_t column = 0; column < columns; ++column)
        {
            uint8_t* bytes = area.to + row * area.toPitch + column * BlockBytes(TO);
            Block<TO> to(bytes);
            merge(to, Block<FROM>(area.from + row * area.fromPitch + column * BlockBytes(FROM)));
            to.Store(bytes);
        }
}

// Nearly all blocks are opaque or clear all over, so those needn't be decoded.
template <ImgPixelFormat TO, ImgDxtAlphaPart ENCODE(const ImgDxtPixels&)>
void GiveAlpha(Block<TO>& to, const Block<IMG_DXT1>& from, ImgDxtAlphaPart opaque)
{
    static const ImgDxtAlphaPart s_clear = ENCODE({});
    to.color = from.color;
    if (!HasHoles(from.color))
        to.alpha = opaque;
    else if (from.IsClear())
        to.alpha = s_clear;
    else
    {
        ImgDxtPixels pixels;
        from.DecodeStored(pixels);
        to.alpha = ENCODE(pixels);
    }
}

void Dxt1ToDxt3(const ImgBltArea& area)
{
    ForBlocks<IMG_DXT3, IMG_DXT1>(area, [](Block<IMG_DXT3>& to, const Block<IMG_DXT1>& from)
                                  { GiveAlpha<IMG_DXT3, ImgDxtEncodeAlpha4>(to, from, IMG_DXT_ALPHA4_OPAQUE); });
}

void Dxt1ToDxt5(const ImgBltArea& area)
{
    static constexpr ImgDxtAlphaPart OPAQUE = ~0ull;     // code 7 between 255 and 255
    ForBlocks<IMG_DXT5, IMG_DXT1>(area, [](Block<IMG_DXT5>& to, const Block<IMG_DXT1>& from)
                                  { GiveAlpha<IMG_DXT5, ImgDxtEncodeAlpha8>(to, from, OPAQUE); });
}

void Dxt3ToDxt1(const ImgBltArea& area)
{
    ForBlocks<IMG_DXT1, IMG_DXT3>(area,
                                  [](Block<IMG_DXT1>& to, const Block<IMG_DXT3>& from)
                                  {
                                      if (from.IsOpaque())
                                          to.color = OpaqueColorPart(from);
                                      else if (from.IsClear())
                                          to.color = {from.color.color0, from.color.color0, 0xFFFFFFFF};
                                      else
                                      {
                                          ImgDxtPixels pixels;
                                          from.DecodeStored(pixels);
                                          to.color = ImgDxtEncodeColor(pixels, 128);
                                      }
                                  });
}

void Dxt5ToDxt3(const ImgBltArea& area)
{
    ForBlocks<IMG_DXT3, IMG_DXT5>(area,
                                  [](Block<IMG_DXT3>& to, const Block<IMG_DXT5>& from)
                                  {
                                      to.alpha = Alpha4OfAlpha8(from.alpha);
                                      to.color = from.color;
                                  });
}

void DxtLToDxt1(const ImgBltArea& area)
{
    static constexpr ImgDxtColorPart BLACK = {1, 0, 0x55555555};
    ForBlocks<IMG_DXT1, IMG_DXTL>(area,
                                  [](Block<IMG_DXT1>& to, const Block<IMG_DXTL>& from)
                                  {
                                      if (from.IsOpaque())
                                          to.color = OpaqueColorPart(from);
                                      else if (from.IsClear())
                                          to.color = BLACK;
                                      else
                                      {
                                          // Multiplying by the brightness is what premultiplying does.
                                          ImgDxtPixels pixels;
                                          from.DecodeStored(pixels);
                                          uint8_t block[8];
                                          ImgDxtEncodeBlock(block, pixels, {IMG_DXT_OPAQUE, IMG_DXT_PREMULTIPLIED});
                                          std::memcpy(&to.color, block, sizeof(to.color));
                                      }
                                  });
}

void DxtAToDxt5(const ImgBltArea& area)
{
    static constexpr ImgDxtColorPart WHITE = {0xFFFF, 0xFFFE, 0};
    ForBlocks<IMG_DXT5, IMG_DXTA>(area,
                                  [](Block<IMG_DXT5>& to, const Block<IMG_DXTA>& from)
                                  {
                                      to.alpha = from.alpha;
                                      to.color = WHITE;
                                  });
}

// Puts the source's alpha into blocks that keep their colour.
template <ImgPixelFormat TO, ImgPixelFormat FROM>
void TakeAlphaParts(const ImgBltArea& area)
{
    ForBlocks<TO, FROM>(area,
                        [](Block<TO>& to, const Block<FROM>& from)
                        {
                            if constexpr (Block<TO>::CODING.alpha == Block<FROM>::CODING.alpha)
                                to.alpha = from.alpha;
                            else
                                to.alpha = Alpha4OfAlpha8(from.alpha);
                        });
}

// The same in DXT1. Of the destination's two colours only the smaller one is left to its opaque pixels.
void TakeDxt1Alpha(const ImgBltArea& area)
{
    ForBlocks<IMG_DXT1, IMG_DXT1>(area,
                                  [](Block<IMG_DXT1>& to, const Block<IMG_DXT1>& from)
                                  {
                                      if ((from.IsOpaque() && to.IsOpaque()) || (from.IsClear() && to.IsClear()))
                                          return;
                                      const uint32_t clear =
                                          from.color.IsFourColor()
                                              ? 0
                                              : from.color.indices & from.color.indices >> 1 & 0x55555555;
                                      to.color = {std::min(to.color.color0, to.color.color1),
                                                  std::max(to.color.color0, to.color.color1), clear * 3};
                                  });
}

template <bool KEEP_ALPHA>
void BlendDxt1(const ImgBltArea& area)
{
    ForBlocks<IMG_DXT1, IMG_DXT1>(area,
                                  [](Block<IMG_DXT1>& to, const Block<IMG_DXT1>& from)
                                  {
                                      if (from.IsClear())
                                          return;
                                      if (from.IsOpaque() && !KEEP_ALPHA)
                                      {
                                          to.color = from.color;
                                          return;
                                      }
                                      ImgDxtPixels under, over;
                                      to.DecodeStored(under);
                                      from.DecodeStored(over);
                                      for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
                                          if (ImgAlphaOf(over[i]))
                                              under[i] = KEEP_ALPHA ? (under[i] & ALPHA_BITS) | (over[i] & COLOR_BITS)
                                                                    : over[i];
                                      to.color = ImgDxtEncodeColor(under, 128);
                                  });
}

// Adds colours byte by byte, up to 255.
uint32_t ImgBltAddSaturate(uint32_t a, uint32_t b)
{
    uint32_t sum = 0;
    for (uint32_t shift = 0; shift < 24; shift += 8)
        sum |= std::min((a >> shift & 0xFF) + (b >> shift & 0xFF), 255u) << shift;
    return sum;
}

// A colour's share under a 4-bit alpha.
uint32_t Share(uint32_t alpha4, uint32_t color)
{
    return ImgBltAlphaMul(alpha4, ImgRedOf(color)) << 16 | ImgBltAlphaMul(alpha4, ImgGreenOf(color)) << 8 |
           ImgBltAlphaMul(alpha4, ImgBlueOf(color));
}

// Lays blocks with an alpha part over blocks. Blocks that are opaque or clear all over are not decoded.
template <ImgPixelFormat TO, ImgPixelFormat FROM, bool KEEP_ALPHA>
void BlendBlocks(const ImgBltArea& area)
{
    ForBlocks<TO, FROM>(area,
                        [](Block<TO>& to, const Block<FROM>& from)
                        {
                            constexpr bool TO_DXT1 = TO == IMG_DXT1;
                            if (from.IsClear())
                                return;
                            // Where alpha is part of the colours, these can't be replaced without it, unless it is opaque.
                            constexpr bool ALPHA_IN_COLOR = TO_DXT1 || IsPremultiplied(TO);
                            if (from.IsOpaque() && !(ALPHA_IN_COLOR && KEEP_ALPHA && !to.IsOpaque()))
                            {
                                if constexpr (TO_DXT1)
                                    to.color = OpaqueColorPart(from);
                                else
                                {
                                    to.color = from.color;
                                    if constexpr (!KEEP_ALPHA)
                                        to.alpha = from.alpha;
                                }
                                return;
                            }

                            ImgDxtPixels under, over;
                            to.DecodeStored(under);
                            from.DecodeStored(over);
                            for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
                            {
                                if constexpr (IsPremultiplied(TO))
                                    under[i] = ImgBltUnpremultiply(under[i]);
                                const uint32_t alpha4 = ImgBltNibbleOfAlpha(ImgAlphaOf(over[i]));
                                const uint32_t source =
                                    IsPremultiplied(FROM) ? over[i] & COLOR_BITS : Share(alpha4, over[i]);
                                const uint32_t color = ImgBltAddSaturate(source, Share(15 - alpha4, under[i]));
                                uint32_t alpha = ImgAlphaOf(under[i]);
                                if constexpr (!KEEP_ALPHA)
                                    alpha = std::max(alpha, TO_DXT1 ? 17 * alpha4 : ImgAlphaOf(over[i]));
                                under[i] = alpha << 24 | color;
                            }
                            uint8_t block[16];
                            ImgDxtEncodeBlock(block, under, ImgDxtCodingOf(TO));
                            to = Block<TO>(block);
                        });
}

// To encode blocks is worth several threads.
template <ImgBltRoutine BLEND>
void InStrips(const ImgBltArea& area)
{
    constexpr uint32_t PIXELS = 4096;     // of a strip
    const uint32_t height = std::max(PIXELS / std::max(area.size.width, 1u), 4u) & ~3u;
    ExeParallelFor((area.size.height + height - 1) / height,
                   [&](uint32_t number)
                   {
                       const uint32_t y = number * height;
                       ImgBltArea strip = area;
                       strip.to += y / 4 * area.toPitch;
                       strip.from += y / 4 * area.fromPitch;
                       strip.size.height = std::min(height, area.size.height - y);
                       BLEND(strip);
                   });
}

// Keeps the larger alpha of both, and the destination's colour.
void BlendDxt5Alpha(const ImgBltArea& area)
{
    ForBlocks<IMG_DXT5, IMG_DXT5>(area,
                                  [](Block<IMG_DXT5>& to, const Block<IMG_DXT5>& from)
                                  {
                                      if (from.IsClear())
                                          return;
                                      if (from.IsOpaque())
                                      {
                                          to.alpha = from.alpha;
                                          return;
                                      }
                                      ImgDxtPixels under = {}, over = {};
                                      ImgDxtDecodeAlpha8(under, to.alpha);
                                      ImgDxtDecodeAlpha8(over, from.alpha);
                                      for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
                                          under[i] = std::max(under[i], over[i]);
                                      to.alpha = ImgDxtEncodeAlpha8(under);
                                  });
}

constexpr uint32_t BLEND_COLOR = IMG_BLT_BLEND | IMG_BLT_KEEP_ALPHA;
constexpr uint32_t BLEND_ALPHA = IMG_BLT_BLEND | IMG_BLT_KEEP_COLOR;

const ImgBlitter s_decoders[] = {
    {IMG_ARGB_8888, IMG_DXT1, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXT1>},
    {IMG_ARGB_8888, IMG_DXT2, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXT2>},
    {IMG_ARGB_8888, IMG_DXT3, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXT3>},
    {IMG_ARGB_8888, IMG_DXT4, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXT4>},
    {IMG_ARGB_8888, IMG_DXT5, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXT5>},
    {IMG_ARGB_8888, IMG_DXTA, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXTA>},
    {IMG_ARGB_8888, IMG_DXTL, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXTL>},
    {IMG_ARGB_8888, IMG_DXTN, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_8888, IMG_DXTN>},

    {IMG_RGB_565, IMG_DXT1, IMG_BLT_REPLACE, DecodeLevel<IMG_RGB_565, IMG_DXT1>},
    {IMG_ARGB_1555, IMG_DXT1, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_1555, IMG_DXT1>},
    {IMG_L_8, IMG_DXT1, IMG_BLT_REPLACE, DecodeLevel<IMG_L_8, IMG_DXT1>},
    {IMG_A_8, IMG_DXT1, IMG_BLT_REPLACE, DecodeLevel<IMG_A_8, IMG_DXT1>},
    {IMG_ARGB_4444, IMG_DXT2, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_4444, IMG_DXT2>},
    {IMG_ARGB_4444, IMG_DXT3, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_4444, IMG_DXT3>},
    {IMG_ARGB_4444, IMG_DXT4, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_4444, IMG_DXT4>},
    {IMG_ARGB_4444, IMG_DXT5, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_4444, IMG_DXT5>},
    {IMG_ARGB_4444, IMG_DXTA, IMG_BLT_REPLACE, DecodeLevel<IMG_ARGB_4444, IMG_DXTA>},
    {IMG_RGB_565, IMG_DXTL, IMG_BLT_REPLACE, DecodeLevel<IMG_RGB_565, IMG_DXTL>},
};

const ImgBlitter s_encoders[] = {
    {IMG_DXT1, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXT1, IMG_ARGB_8888>},
    {IMG_DXT2, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXT2, IMG_ARGB_8888>},
    {IMG_DXT3, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXT3, IMG_ARGB_8888>},
    {IMG_DXT4, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXT4, IMG_ARGB_8888>},
    {IMG_DXT5, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXT5, IMG_ARGB_8888>},
    {IMG_DXTA, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXTA, IMG_ARGB_8888>},
    {IMG_DXTL, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXTL, IMG_ARGB_8888>},
    {IMG_DXTN, IMG_ARGB_8888, IMG_BLT_REPLACE, EncodeLevel<IMG_DXTN, IMG_ARGB_8888>},
    {IMG_DXT5, IMG_ARGB_4444, IMG_BLT_REPLACE, EncodeLevel<IMG_DXT5, IMG_ARGB_4444>},

    {IMG_DXT1, IMG_ARGB_8888, IMG_BLT_BLEND, BlendLevel<IMG_DXT1, IMG_ARGB_8888, false>},
    {IMG_DXT2, IMG_ARGB_8888, IMG_BLT_BLEND, BlendLevel<IMG_DXT2, IMG_ARGB_8888, false>},
    {IMG_DXT3, IMG_ARGB_8888, IMG_BLT_BLEND, BlendLevel<IMG_DXT3, IMG_ARGB_8888, false>},
    {IMG_DXT4, IMG_ARGB_8888, IMG_BLT_BLEND, BlendLevel<IMG_DXT4, IMG_ARGB_8888, false>},
    {IMG_DXT5, IMG_ARGB_8888, IMG_BLT_BLEND, BlendLevel<IMG_DXT5, IMG_ARGB_8888, false>},
    {IMG_DXTA, IMG_ARGB_8888, IMG_BLT_BLEND, BlendLevel<IMG_DXTA, IMG_ARGB_8888, false>},
    {IMG_DXTL, IMG_ARGB_8888, IMG_BLT_BLEND, BlendLevel<IMG_DXTL, IMG_ARGB_8888, false>},
    {IMG_DXT5, IMG_ARGB_4444, IMG_BLT_BLEND, BlendLevel<IMG_DXT5, IMG_ARGB_4444, false>},

    {IMG_DXT1, IMG_ARGB_8888, BLEND_COLOR, BlendLevel<IMG_DXT1, IMG_ARGB_8888, true>},
    {IMG_DXT2, IMG_ARGB_8888, BLEND_COLOR, BlendLevel<IMG_DXT2, IMG_ARGB_8888, true>},
    {IMG_DXT3, IMG_ARGB_8888, BLEND_COLOR, BlendLevel<IMG_DXT3, IMG_ARGB_8888, true>},
    {IMG_DXT4, IMG_ARGB_8888, BLEND_COLOR, BlendLevel<IMG_DXT4, IMG_ARGB_8888, true>},
    {IMG_DXT5, IMG_ARGB_8888, BLEND_COLOR, BlendLevel<IMG_DXT5, IMG_ARGB_8888, true>},
    {IMG_DXTA, IMG_ARGB_8888, BLEND_COLOR, BlendLevel<IMG_DXTA, IMG_ARGB_8888, true>},
    {IMG_DXTL, IMG_ARGB_8888, BLEND_COLOR, BlendLevel<IMG_DXTL, IMG_ARGB_8888, true>},

    {IMG_DXT1, IMG_ARGB_8888, IMG_BLT_KEEP_ALPHA, MergeIntoDxt1<ALPHA_BITS>},
    {IMG_DXT1, IMG_ARGB_8888, IMG_BLT_KEEP_COLOR, MergeIntoDxt1<COLOR_BITS>},
    {IMG_DXT3, IMG_ARGB_8888, IMG_BLT_KEEP_COLOR, EncodeAlphaParts<IMG_DXT3>},
    {IMG_DXT5, IMG_ARGB_8888, IMG_BLT_KEEP_COLOR, EncodeAlphaParts<IMG_DXT5>},
};

const ImgBlitter s_recoders[] = {
    {IMG_DXT3, IMG_DXT1, IMG_BLT_REPLACE, Dxt1ToDxt3},
    {IMG_DXT5, IMG_DXT1, IMG_BLT_REPLACE, Dxt1ToDxt5},
    {IMG_DXT1, IMG_DXT3, IMG_BLT_REPLACE, Dxt3ToDxt1},
    {IMG_DXT3, IMG_DXT5, IMG_BLT_REPLACE, Dxt5ToDxt3},
    {IMG_DXT1, IMG_DXTL, IMG_BLT_REPLACE, DxtLToDxt1},
    {IMG_DXT5, IMG_DXTA, IMG_BLT_REPLACE, DxtAToDxt5},

    {IMG_DXT1, IMG_DXT1, IMG_BLT_BLEND, BlendDxt1<false>},
    {IMG_DXT2, IMG_DXT2, IMG_BLT_BLEND, InStrips<BlendBlocks<IMG_DXT2, IMG_DXT2, false>>},
    {IMG_DXT3, IMG_DXT3, IMG_BLT_BLEND, InStrips<BlendBlocks<IMG_DXT3, IMG_DXT3, false>>},
    {IMG_DXT4, IMG_DXT4, IMG_BLT_BLEND, InStrips<BlendBlocks<IMG_DXT4, IMG_DXT4, false>>},
    {IMG_DXT5, IMG_DXT5, IMG_BLT_BLEND, InStrips<BlendBlocks<IMG_DXT5, IMG_DXT5, false>>},
    {IMG_DXT3, IMG_DXT2, IMG_BLT_BLEND, InStrips<BlendBlocks<IMG_DXT3, IMG_DXT2, false>>},
    {IMG_DXT1, IMG_DXT2, IMG_BLT_BLEND, InStrips<BlendBlocks<IMG_DXT1, IMG_DXT2, false>>},
    {IMG_DXT1, IMG_DXT3, IMG_BLT_BLEND, InStrips<BlendBlocks<IMG_DXT1, IMG_DXT3, false>>},

    {IMG_DXT1, IMG_DXT1, BLEND_COLOR, BlendDxt1<true>},
    {IMG_DXT2, IMG_DXT2, BLEND_COLOR, InStrips<BlendBlocks<IMG_DXT2, IMG_DXT2, true>>},
    {IMG_DXT3, IMG_DXT3, BLEND_COLOR, InStrips<BlendBlocks<IMG_DXT3, IMG_DXT3, true>>},
    {IMG_DXT4, IMG_DXT4, BLEND_COLOR, InStrips<BlendBlocks<IMG_DXT4, IMG_DXT4, true>>},
    {IMG_DXT5, IMG_DXT5, BLEND_COLOR, InStrips<BlendBlocks<IMG_DXT5, IMG_DXT5, true>>},
    {IMG_DXT3, IMG_DXT2, BLEND_COLOR, InStrips<BlendBlocks<IMG_DXT3, IMG_DXT2, true>>},
    {IMG_DXT1, IMG_DXT5, BLEND_COLOR, InStrips<BlendBlocks<IMG_DXT1, IMG_DXT5, true>>},

    {IMG_DXT1, IMG_DXT1, IMG_BLT_KEEP_COLOR, TakeDxt1Alpha},
    {IMG_DXT3, IMG_DXT3, IMG_BLT_KEEP_COLOR, TakeAlphaParts<IMG_DXT3, IMG_DXT3>},
    {IMG_DXT5, IMG_DXT5, IMG_BLT_KEEP_COLOR, TakeAlphaParts<IMG_DXT5, IMG_DXT5>},
    {IMG_DXT3, IMG_DXTA, IMG_BLT_KEEP_COLOR, TakeAlphaParts<IMG_DXT3, IMG_DXTA>},
    {IMG_DXT5, IMG_DXTA, IMG_BLT_KEEP_COLOR, TakeAlphaParts<IMG_DXT5, IMG_DXTA>},
    {IMG_DXT5, IMG_DXT5, BLEND_ALPHA, BlendDxt5Alpha},
};
}
