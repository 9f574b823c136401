// Copies of every format, and conversions between the formats without blocks.

#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgBltInt.h"
#include "Graphics/Image/ImgPixel.h"

namespace
{
void CopyRows(const ImgBltArea& area, size_t rowBytes, size_t rows)
{
    if (area.toPitch == rowBytes && area.fromPitch == rowBytes)
    {
        MemCopy(area.to, area.from, rows * rowBytes);
        return;
    }
    for (size_t row = 0; row < rows; ++row)
        MemCopy(area.to + row * area.toPitch, area.from + row * area.fromPitch, rowBytes);
}

template <size_t BYTES>
void CopyPixels(const ImgBltArea& area)
{
    CopyRows(area, area.size.width * BYTES, area.size.height);
}

template <size_t BYTES>
void CopyBlocks(const ImgBltArea& area)
{
    CopyRows(area, (size_t{area.size.width} + 3) / 4 * BYTES, (size_t{area.size.height} + 3) / 4);
}

// Calls write(destination pixel, source pixel) for each pixel.
template <typename To, typename From, typename Write>
[[gnu::always_inline]] inline void ForPixels(const ImgBltArea& area, Write&& write)
{
    // A copy, since the compiler must not think that a pixel could change it.
    const ImgSize size = area.size;
    for (size_t row = 0; row < size.height; ++row)
    {
        uint8_t* __restrict to = area.to + row * area.toPitch;
        const uint8_t* __restrict from = area.from + row * area.fromPitch;
        for (size_t x = 0; x < size.width; ++x)
            write(to + x * To::BYTES, from + x * From::BYTES);
    }
}

template <ImgPixelFormat TO, ImgPixelFormat FROM>
[[gnu::always_inline]] inline void ConvertPixels(const ImgBltArea& area)
{
    using To = ImgPixel<TO>;
    using From = ImgPixel<FROM>;
    const To format(ImgPalettes{area.toPalette, area.toIndexMap});
    const From source(ImgPalettes{area.fromPalette});
    ForPixels<To, From>(
        area, [&](uint8_t * to, const uint8_t* from)
                  __attribute__((always_inline)) { To::Store(to, format.Pack(source.Expand(From::Load(from)))); });
}

// The same code for processors with wider vectors.
template <ImgPixelFormat TO, ImgPixelFormat FROM>
[[gnu::target("avx2")]] void ConvertWide(const ImgBltArea& area)
{
    ConvertPixels<TO, FROM>(area);
}

template <ImgPixelFormat TO, ImgPixelFormat FROM>
void Convert(const ImgBltArea& area)
{
    if (__builtin_cpu_supports("avx2"))
        ConvertWide<TO, FROM>(area);
    else
        ConvertPixels<TO, FROM>(area);
}

template <ImgPixelFormat TO, ImgPixelFormat FROM>
void Blend(const ImgBltArea& area)
{
    using To = ImgPixel<TO>;
    using From = ImgPixel<FROM>;
    const To format(ImgPalettes{area.toPalette, area.toIndexMap});
    const From source(ImgPalettes{area.fromPalette});
    ForPixels<To, From>(area,
                        [&](uint8_t* to, const uint8_t* from)
                        {
                            const uint32_t under = format.Expand(To::Load(to));
                            To::Store(to, format.Pack(ImgBltBlendOver(source.Expand(From::Load(from)), under)));
                        });
}

// Between two palettes a pixel is laid over whole, or not at all.
void BlendPalette(const ImgBltArea& area)
{
    using Pixel = ImgPixel<IMG_P_8>;
    const Pixel format(ImgPalettes{area.toPalette, area.toIndexMap});
    const Pixel source(ImgPalettes{area.fromPalette});
    ForPixels<Pixel, Pixel>(area,
                            [&](uint8_t* to, const uint8_t* from)
                            {
                                const uint32_t over = source.Expand(*from);
                                *to = static_cast<uint8_t>(
                                    format.Pack(ImgAlphaOf(over) >= 128 ? over : format.Expand(*to)));
                            });
}

const ImgBlitter s_copies[] = {
    {IMG_ARGB_8888, IMG_ARGB_8888, IMG_BLT_REPLACE, CopyPixels<4>},
    {IMG_XRGB_8888, IMG_XRGB_8888, IMG_BLT_REPLACE, CopyPixels<4>},
    {IMG_ARGB_4444, IMG_ARGB_4444, IMG_BLT_REPLACE, CopyPixels<2>},
    {IMG_ARGB_1555, IMG_ARGB_1555, IMG_BLT_REPLACE, CopyPixels<2>},
    {IMG_RGB_888, IMG_RGB_888, IMG_BLT_REPLACE, CopyPixels<3>},
    {IMG_RGB_565, IMG_RGB_565, IMG_BLT_REPLACE, CopyPixels<2>},
    {IMG_RGB_555, IMG_RGB_555, IMG_BLT_REPLACE, CopyPixels<2>},
    {IMG_R_32F, IMG_R_32F, IMG_BLT_REPLACE, CopyPixels<4>},
    {IMG_AL_88, IMG_AL_88, IMG_BLT_REPLACE, CopyPixels<2>},
    {IMG_AL_44, IMG_AL_44, IMG_BLT_REPLACE, CopyPixels<1>},
    {IMG_AL_8, IMG_AL_8, IMG_BLT_REPLACE, CopyPixels<1>},
    {IMG_L_8, IMG_L_8, IMG_BLT_REPLACE, CopyPixels<1>},
    {IMG_A_8, IMG_A_8, IMG_BLT_REPLACE, CopyPixels<1>},
    {IMG_P_8, IMG_P_8, IMG_BLT_REPLACE, CopyPixels<1>},     // both with the same palette: see ImgBltFind
    {IMG_VU_88, IMG_VU_88, IMG_BLT_REPLACE, CopyPixels<2>},
    {IMG_DXT1, IMG_DXT1, IMG_BLT_REPLACE, CopyBlocks<8>},
    {IMG_DXT2, IMG_DXT2, IMG_BLT_REPLACE, CopyBlocks<16>},
    {IMG_DXT3, IMG_DXT3, IMG_BLT_REPLACE, CopyBlocks<16>},
    {IMG_DXT4, IMG_DXT4, IMG_BLT_REPLACE, CopyBlocks<16>},
    {IMG_DXT5, IMG_DXT5, IMG_BLT_REPLACE, CopyBlocks<16>},
    {IMG_DXTA, IMG_DXTA, IMG_BLT_REPLACE, CopyBlocks<8>},
    {IMG_DXTL, IMG_DXTL, IMG_BLT_REPLACE, CopyBlocks<16>},
    {IMG_DXTN, IMG_DXTN, IMG_BLT_REPLACE, CopyBlocks<16>},

    // Without alpha there is nothing to blend.
    {IMG_RGB_888, IMG_RGB_888, IMG_BLT_BLEND, CopyPixels<3>},
    {IMG_RGB_565, IMG_RGB_565, IMG_BLT_BLEND, CopyPixels<2>},
    {IMG_RGB_555, IMG_RGB_555, IMG_BLT_BLEND, CopyPixels<2>},
    {IMG_L_8, IMG_L_8, IMG_BLT_BLEND, CopyPixels<1>},
    {IMG_VU_88, IMG_VU_88, IMG_BLT_BLEND, CopyPixels<2>},
    {IMG_DXTA, IMG_DXTA, IMG_BLT_BLEND, CopyBlocks<8>},
    {IMG_DXTL, IMG_DXTL, IMG_BLT_BLEND, CopyBlocks<16>},
};

const ImgBlitter s_conversions[] = {
    {IMG_ARGB_8888, IMG_XRGB_8888, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_XRGB_8888>},
    {IMG_ARGB_8888, IMG_ARGB_4444, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_ARGB_4444>},
    {IMG_ARGB_8888, IMG_ARGB_1555, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_ARGB_1555>},
    {IMG_ARGB_8888, IMG_RGB_888, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_RGB_888>},
    {IMG_ARGB_8888, IMG_RGB_565, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_RGB_565>},
    {IMG_ARGB_8888, IMG_RGB_555, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_RGB_555>},
    {IMG_ARGB_8888, IMG_R_32F, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_R_32F>},
    {IMG_ARGB_8888, IMG_AL_88, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_AL_88>},
    {IMG_ARGB_8888, IMG_AL_44, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_AL_44>},
    {IMG_ARGB_8888, IMG_AL_8, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_AL_8>},
    {IMG_ARGB_8888, IMG_L_8, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_L_8>},
    {IMG_ARGB_8888, IMG_A_8, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_A_8>},
    {IMG_ARGB_8888, IMG_P_8, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_P_8>},
    {IMG_ARGB_8888, IMG_VU_88, IMG_BLT_REPLACE, Convert<IMG_ARGB_8888, IMG_VU_88>},

    {IMG_XRGB_8888, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_XRGB_8888, IMG_ARGB_8888>},
    {IMG_ARGB_4444, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_ARGB_4444, IMG_ARGB_8888>},
    {IMG_ARGB_1555, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_ARGB_1555, IMG_ARGB_8888>},
    {IMG_RGB_888, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_RGB_888, IMG_ARGB_8888>},
    {IMG_RGB_565, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_RGB_565, IMG_ARGB_8888>},
    {IMG_RGB_555, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_RGB_555, IMG_ARGB_8888>},
    {IMG_AL_88, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_AL_88, IMG_ARGB_8888>},
    {IMG_AL_44, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_AL_44, IMG_ARGB_8888>},
    {IMG_AL_8, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_AL_8, IMG_ARGB_8888>},
    {IMG_L_8, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_L_8, IMG_ARGB_8888>},
    {IMG_A_8, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_A_8, IMG_ARGB_8888>},
    {IMG_P_8, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_P_8, IMG_ARGB_8888>},
    {IMG_VU_88, IMG_ARGB_8888, IMG_BLT_REPLACE, Convert<IMG_VU_88, IMG_ARGB_8888>},

    {IMG_RGB_888, IMG_P_8, IMG_BLT_REPLACE, Convert<IMG_RGB_888, IMG_P_8>},
    {IMG_ARGB_4444, IMG_A_8, IMG_BLT_REPLACE, Convert<IMG_ARGB_4444, IMG_A_8>},
    {IMG_RGB_565, IMG_L_8, IMG_BLT_REPLACE, Convert<IMG_RGB_565, IMG_L_8>},
};

// The fourth byte of XRGB 8888 is blended as if it were alpha.
const ImgBlitter s_blends[] = {
    {IMG_ARGB_8888, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_ARGB_8888, IMG_ARGB_8888>},
    {IMG_XRGB_8888, IMG_XRGB_8888, IMG_BLT_BLEND, Blend<IMG_ARGB_8888, IMG_ARGB_8888>},
    {IMG_ARGB_4444, IMG_ARGB_4444, IMG_BLT_BLEND, Blend<IMG_ARGB_4444, IMG_ARGB_4444>},
    {IMG_ARGB_1555, IMG_ARGB_1555, IMG_BLT_BLEND, Blend<IMG_ARGB_1555, IMG_ARGB_1555>},
    {IMG_AL_88, IMG_AL_88, IMG_BLT_BLEND, Blend<IMG_AL_88, IMG_AL_88>},
    {IMG_AL_44, IMG_AL_44, IMG_BLT_BLEND, Blend<IMG_AL_44, IMG_AL_44>},
    {IMG_AL_8, IMG_AL_8, IMG_BLT_BLEND, Blend<IMG_AL_8, IMG_AL_8>},
    {IMG_A_8, IMG_A_8, IMG_BLT_BLEND, Blend<IMG_A_8, IMG_A_8>},
    {IMG_P_8, IMG_P_8, IMG_BLT_BLEND, BlendPalette},

    {IMG_XRGB_8888, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_ARGB_8888, IMG_ARGB_8888>},
    {IMG_ARGB_4444, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_ARGB_4444, IMG_ARGB_8888>},
    {IMG_ARGB_1555, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_ARGB_1555, IMG_ARGB_8888>},
    {IMG_RGB_888, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_RGB_888, IMG_ARGB_8888>},
    {IMG_RGB_565, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_RGB_565, IMG_ARGB_8888>},
    {IMG_RGB_555, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_RGB_555, IMG_ARGB_8888>},
    {IMG_AL_88, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_AL_88, IMG_ARGB_8888>},
    {IMG_AL_44, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_AL_44, IMG_ARGB_8888>},
    {IMG_AL_8, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_AL_8, IMG_ARGB_8888>},
    {IMG_L_8, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_L_8, IMG_ARGB_8888>},
    {IMG_A_8, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_A_8, IMG_ARGB_8888>},
    {IMG_P_8, IMG_ARGB_8888, IMG_BLT_BLEND, Blend<IMG_P_8, IMG_ARGB_8888>},
};
}
