#include "Win/Direct3D/Formats.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace
{
constexpr GLint R = GL_RED, G = GL_GREEN, B = GL_BLUE, A = GL_ALPHA, O = GL_ZERO, I = GL_ONE;

// A target without alpha needs an OpenGL format without it: blending must find 1 there. A 16-bit back buffer is drawn
// with 8 bits a channel, which spares it the dithering.
constexpr GfxFormat FORMATS[] = {
    {D3DFMT_A8R8G8B8, GL_RGBA8, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4, true, true, {R, G, B, A}},
    {D3DFMT_X8R8G8B8, GL_RGB8, GL_RGB8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, 4, true, true, {R, G, B, I}},
    {D3DFMT_R5G6B5, GL_RGB565, GL_RGB8, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, 2, true, false, {R, G, B, I}},
    {D3DFMT_X1R5G5B5, GL_RGB5_A1, 0, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, 2, true, false, {R, G, B, I}},
    {D3DFMT_A1R5G5B5, GL_RGB5_A1, 0, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, 2, true, false, {R, G, B, A}},
    {D3DFMT_A4R4G4B4, GL_RGBA4, 0, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, 2, true, false, {R, G, B, A}},
    {D3DFMT_A8, GL_R8, 0, GL_RED, GL_UNSIGNED_BYTE, 1, true, false, {O, O, O, R}},
    {D3DFMT_L8, GL_R8, 0, GL_RED, GL_UNSIGNED_BYTE, 1, true, false, {R, R, R, I}},
    {D3DFMT_A8L8, GL_RG8, 0, GL_RG, GL_UNSIGNED_BYTE, 2, true, false, {R, R, R, G}},
    {D3DFMT_V8U8, GL_RG8_SNORM, 0, GL_RG, GL_BYTE, 2, true, false, {R, G, I, I}},
    {D3DFMT_R32F, GL_R32F, GL_R32F, GL_RED, GL_FLOAT, 4, true, true, {R, I, I, I}},
    {D3DFMT_DXT1, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, 0, 0, 0, 8, true, false, {R, G, B, A}},
    {D3DFMT_DXT2, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, 0, 0, 0, 16, true, false, {R, G, B, A}},
    {D3DFMT_DXT3, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, 0, 0, 0, 16, true, false, {R, G, B, A}},
    {D3DFMT_DXT4, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0, 0, 0, 16, true, false, {R, G, B, A}},
    {D3DFMT_DXT5, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0, 0, 0, 16, true, false, {R, G, B, A}},
    {D3DFMT_D24S8,
     GL_DEPTH24_STENCIL8,
     GL_DEPTH24_STENCIL8,
     GL_DEPTH_STENCIL,
     GL_UNSIGNED_INT_24_8,
     4,
     false,
     false,
     {R, R, R, I}},
    {D3DFMT_D16,
     GL_DEPTH_COMPONENT16,
     GL_DEPTH_COMPONENT16,
     GL_DEPTH_COMPONENT,
     GL_UNSIGNED_SHORT,
     2,
     false,
     false,
     {R, R, R, I}},
};

using Texels = std::array<DWORD, 16>;

template <typename Word>
Word ReadWord(const BYTE* from)
{
    Word word;
    std::memcpy(&word, from, sizeof word);
    return word;
}

// 8 bytes: two colours, and which mixture of them each texel has. Only DXT1 knows clear texels.
void UnpackColors(const BYTE* from, bool knowsClear, Texels& texels)
{
    const DWORD ends[] = {ReadWord<WORD>(from), ReadWord<WORD>(from + 2)};
    std::array<std::array<DWORD, 3>, 2> parts;
    for (size_t i = 0; i < 2; ++i)
    {
        const DWORD red = ends[i] >> 11, green = ends[i] >> 5 & 0x3F, blue = ends[i] & 0x1F;
        parts[i] = {red << 3 | red >> 2, green << 2 | green >> 4, blue << 3 | blue >> 2};
    }
    const auto mix = [&](DWORD first, DWORD second)
    {
        const DWORD sum = first + second;
        DWORD color = 0xFF;
        for (size_t i = 0; i < 3; ++i)
            color = color << 8 | (parts[0][i] * first + parts[1][i] * second + sum / 2) / sum;
        return color;
    };
    const bool hasClear = knowsClear && ends[0] <= ends[1];
    const DWORD colors[] = {mix(1, 0), mix(0, 1), hasClear ? mix(1, 1) : mix(2, 1), hasClear ? 0 : mix(1, 2)};
    const auto choices = ReadWord<DWORD>(from + 4);
    for (size_t i = 0; i < texels.size(); ++i)
        texels[i] = colors[choices >> 2 * i & 3];
}

void SetAlpha(DWORD& texel, DWORD alpha)
{
    texel = (texel & 0xFFFFFF) | alpha << 24;
}

// 8 bytes: four bits for each texel.
void UnpackPlainAlpha(const BYTE* from, Texels& texels)
{
    const auto alphas = ReadWord<uint64_t>(from);
    for (size_t i = 0; i < texels.size(); ++i)
        SetAlpha(texels[i], (alphas >> 4 * i & 0xF) * 0x11);
}

// 8 bytes: two alphas, and which mixture of them each texel has.
void UnpackMixedAlpha(const BYTE* from, Texels& texels)
{
    const auto word = ReadWord<uint64_t>(from);
    const DWORD first = from[0], second = from[1], steps = first > second ? 7 : 5;
    std::array<DWORD, 8> alphas = {first, second, 0, 0, 0, 0, 0, 0xFF};
    for (DWORD i = 1; i < steps; ++i)
        alphas[i + 1] = (first * (steps - i) + second * i + steps / 2) / steps;
    for (size_t i = 0; i < texels.size(); ++i)
        SetAlpha(texels[i], alphas[word >> (16 + 3 * i) & 7]);
}
}

std::vector<DWORD> GfxUnpackBlocks(const GfxFormat& format, const BYTE* blocks, UINT pitch, UINT width, UINT height)
{
    const bool isDxt1 = format.format == D3DFMT_DXT1;
    const bool hasPlainAlpha = format.internal == GL_COMPRESSED_RGBA_S3TC_DXT3_EXT;
    std::vector<DWORD> pixels(size_t{width} * height);
    Texels texels;
    for (UINT y = 0; y < height; y += 4)
        for (UINT x = 0; x < width; x += 4)
        {
            const BYTE* block = blocks + size_t{y / 4} * pitch + size_t{x / 4} * format.bytes;
            UnpackColors(isDxt1 ? block : block + 8, isDxt1, texels);
            if (!isDxt1)
                (hasPlainAlpha ? UnpackPlainAlpha : UnpackMixedAlpha)(block, texels);
            for (UINT row = 0; row < std::min(height - y, 4u); ++row)
                std::copy_n(&texels[size_t{row} * 4], std::min(width - x, 4u), &pixels[size_t{y + row} * width + x]);
        }
    return pixels;
}

const GfxFormat* GfxFindFormat(D3DFORMAT format)
{
    const auto found = std::ranges::find(FORMATS, format, &GfxFormat::format);
    return found == std::end(FORMATS) ? nullptr : found;
}
