// Codes and decodes single DXT blocks of 4 x 4 pixels.
//
// A block is an alpha part, a colour part, or both in this order, 8 bytes each. Pixels are 16 ARGB 8888 words, row by
// row. In a colour part whose first colour is not above its second, index 3 is transparent for formats without an
// alpha part of their own.
#pragma once

#include "Graphics/Image/ImgFmt.h"

constexpr uint32_t IMG_DXT_SIDE = 4;
constexpr uint32_t IMG_DXT_PIXELS = 16;
using ImgDxtPixels = uint32_t[IMG_DXT_PIXELS];

enum ImgDxtAlpha : uint32_t
{
    IMG_DXT_OPAQUE,          // no alpha part, every pixel opaque
    IMG_DXT_ONE_BIT,         // no alpha part, the colour part says which pixels are transparent
    IMG_DXT_EXPLICIT,        // 4 bits a pixel
    IMG_DXT_INTERPOLATED     // 3 bits a pixel, between two values
};

enum ImgDxtMode : uint32_t
{
    IMG_DXT_PLAIN,
    IMG_DXT_PREMULTIPLIED,     // colour multiplied by alpha
    IMG_DXT_BRIGHTNESS,        // the alpha part holds the brightness, the colour is scaled up to the full one
    IMG_DXT_ALPHA_ONLY         // no colour part
};

struct ImgDxtCoding
{
    ImgDxtAlpha alpha;
    ImgDxtMode mode;
};

// How the blocks of a DXT format are coded. DXTN blocks are those of DXT5: who codes them moves red to alpha first.
constexpr ImgDxtCoding ImgDxtCodingOf(ImgPixelFormat format)
{
    switch (format)
    {
    case IMG_DXT1:
        return {IMG_DXT_ONE_BIT, IMG_DXT_PLAIN};
    case IMG_DXT2:
        return {IMG_DXT_EXPLICIT, IMG_DXT_PREMULTIPLIED};
    case IMG_DXT3:
        return {IMG_DXT_EXPLICIT, IMG_DXT_PLAIN};
    case IMG_DXT4:
        return {IMG_DXT_INTERPOLATED, IMG_DXT_PREMULTIPLIED};
    case IMG_DXTA:
        return {IMG_DXT_INTERPOLATED, IMG_DXT_ALPHA_ONLY};
    case IMG_DXTL:
        return {IMG_DXT_INTERPOLATED, IMG_DXT_BRIGHTNESS};
    default:
        return {IMG_DXT_INTERPOLATED, IMG_DXT_PLAIN};
    }
}

// Two RGB 565 colours and 2 bits a pixel, the first pixel lowest.
struct ImgDxtColorPart
{
    uint16_t color0;
    uint16_t color1;
    uint32_t indices;

    bool IsFourColor() const { return color0 > color1; }
    bool operator==(const ImgDxtColorPart&) const = default;
};
static_assert(sizeof(ImgDxtColorPart) == 8);

// Either 4 bits a pixel, or two bytes and 3 bits a pixel; the first pixel lowest.
using ImgDxtAlphaPart = uint64_t;

constexpr ImgDxtAlphaPart IMG_DXT_ALPHA4_OPAQUE = ~0ull;
constexpr ImgDxtAlphaPart IMG_DXT_ALPHA4_CLEAR = 0;

// Writes a block and answers its length in 32-bit words: 2 or 4. The pixels are changed on the way.
uint32_t ImgDxtEncodeBlock(uint8_t* block, ImgDxtPixels& pixels, ImgDxtCoding coding);
void ImgDxtDecodeBlock(ImgDxtPixels& pixels, const uint8_t* block, ImgDxtCoding coding);

// The parts alone. Pixels whose alpha is below the threshold are coded as transparent.
ImgDxtColorPart ImgDxtEncodeColor(const ImgDxtPixels& pixels, uint32_t alphaThreshold);
ImgDxtAlphaPart ImgDxtEncodeAlpha4(const ImgDxtPixels& pixels);
ImgDxtAlphaPart ImgDxtEncodeAlpha8(const ImgDxtPixels& pixels);

// Sets the alpha of each pixel and keeps its colour.
void ImgDxtDecodeAlpha4(ImgDxtPixels& pixels, ImgDxtAlphaPart part);
void ImgDxtDecodeAlpha8(ImgDxtPixels& pixels, ImgDxtAlphaPart part);

// A part whose pixels all come as near to the colour as they can; its alpha is ignored. Formats without an alpha part
// have more colours to choose from.
ImgDxtColorPart ImgDxtSolidBlock(uint32_t color, bool isDxt1);

// An interpolated part with one alpha for all pixels.
ImgDxtAlphaPart ImgDxtUniformAlphaBlock(uint32_t alpha);

// The alpha of a DXT5 level at a place that runs from 0 to 1 in both directions; 255 for wrong arguments.
uint32_t ImgSampleAlpha(const uint8_t* level, ImgPixelFormat format, ImgSize size, float u, float v);

// The colours that the indices of a colour part stand for. Alpha is 255, or 0 for all in blocks with an alpha part.
void ImgBltDxtColorPalette(uint32_t (&palette)[4], ImgDxtColorPart part, bool hasAlphaPart);

// The alphas that the codes of an interpolated part stand for.
void ImgBltDxtAlphaPalette(uint32_t (&palette)[8], ImgDxtAlphaPart part);

// Undoes the multiplication of a pixel's colour by its alpha.
uint32_t ImgBltUnpremultiply(uint32_t argb);

// Mirrors the fields that a part holds for its pixels, as far as they lie inside a level of up to 4 x 4 pixels; those
// outside stay. Fields are 2 bits in colour parts, 4 or 3 in alpha parts, the first pixel's lowest.
uint64_t ImgDxtMirrorFields(uint64_t fields, uint32_t bits, ImgSize level, bool horizontal, bool vertical);
