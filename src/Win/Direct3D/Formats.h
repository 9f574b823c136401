// Pixel formats: what stands behind each Direct3D format in OpenGL.
#pragma once

#include "Win/Direct3D9.h"

#include <array>
#include <epoxy/gl.h>
#include <vector>

struct GfxFormat
{
    D3DFORMAT format;
    GLenum internal;     // of textures
    GLenum surface;      // of surfaces of their own, such as the back buffer; 0: there are none
    GLenum external;     // 0: compressed in blocks of 4 x 4
    GLenum type;
    BYTE bytes;     // of a pixel, or of a block
    bool texture;
    bool target;          // textures can be drawn into
    GLint swizzle[4];     // what red, green, blue and alpha are read from

    bool Blocks() const { return external == 0; }
    bool Depth() const { return external == GL_DEPTH_COMPONENT || external == GL_DEPTH_STENCIL; }

    // Rows and their length in memory: whole blocks, rows at multiples of four bytes.
    UINT Pitch(UINT width) const { return Blocks() ? (width + 3) / 4 * bytes : (width * bytes + 3) & ~3u; }
    UINT Rows(UINT height) const { return Blocks() ? (height + 3) / 4 : height; }
};

// Red, green, blue and alpha of 0xAARRGGBB, from 0 to 1.
constexpr std::array<float, 4> GfxColor(DWORD argb)
{
    const auto channel = [argb](int shift) { return static_cast<float>(argb >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// The colours of compressed pixels, row by row, as 0xAARRGGBB. Sizes and pitch are those of the picture: blocks at its
// edges may reach beyond it.
std::vector<DWORD> GfxUnpackBlocks(const GfxFormat& format, const BYTE* blocks, UINT pitch, UINT width, UINT height);

// Null for a format that isn't supported.
const GfxFormat* GfxFindFormat(D3DFORMAT format);
