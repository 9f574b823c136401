#include "Win/Direct3D/Formats.h"

#include <algorithm>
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
}

const GfxFormat* GfxFindFormat(D3DFORMAT format)
{
    const auto found = std::ranges::find(FORMATS, format, &GfxFormat::format);
    return found == std::end(FORMATS) ? nullptr : found;
}
