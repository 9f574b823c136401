// Pixel formats: what the 23 formats of images look like in memory.
//
// Pixels are little-endian words; their channels follow each other from bit 0 upward as blue, green, red, alpha.
// Luminance sits where red does. An ARGB 8888 pixel is A << 24 | R << 16 | G << 8 | B.
#pragma once

#include "Graphics/Image/ImgRect.h"

enum ImgPixelFormat : uint32_t
{
    IMG_ARGB_8888,
    IMG_XRGB_8888,
    IMG_ARGB_4444,
    IMG_ARGB_1555,
    IMG_RGB_888,
    IMG_RGB_565,
    IMG_RGB_555,
    IMG_R_32F,
    IMG_AL_88,
    IMG_AL_44,
    IMG_AL_8,     // one byte that is both luminance and alpha
    IMG_L_8,
    IMG_A_8,
    IMG_P_8,       // index into a palette of 256 ARGB 8888 words
    IMG_VU_88,     // two signed bytes, U low
    IMG_DXT1,
    IMG_DXT2,     // as DXT3, colour multiplied by alpha
    IMG_DXT3,
    IMG_DXT4,     // as DXT5, colour multiplied by alpha
    IMG_DXT5,
    IMG_DXTA,     // alpha alone
    IMG_DXTL,     // brightness apart from the colour
    IMG_DXTN,     // normal map: red in the alpha part
    IMG_FORMAT_COUNT,
    IMG_FORMAT_NONE = IMG_FORMAT_COUNT
};

enum ImgFmtFlags : uint32_t
{
    IMG_FMT_BLOCK = 0x001,     // stored in 4 x 4 blocks
    IMG_FMT_RGB = 0x002,       // channels at fixed ARGB positions
    IMG_FMT_LUMINANCE = 0x004,
    IMG_FMT_PALETTE = 0x008,
    IMG_FMT_COLOR = 0x010,     // carries red, green and blue
    IMG_FMT_ALPHA = 0x020,
    IMG_FMT_ALPHA_ONE_BIT = 0x040,
    IMG_FMT_ALPHA_GRADED = 0x080,
    IMG_FMT_INTENSITY = 0x100,     // one value channel
    IMG_FMT_NORMAL_MAP = 0x200,
    IMG_FMT_SIGNED_PAIR = 0x400
};

// Which bits of a pixel hold which channel; 0 for a channel that the format lacks.
struct ImgMasks
{
    uint32_t blue;
    uint32_t green;
    uint32_t red;
    uint32_t alpha;
    bool operator==(const ImgMasks&) const = default;
};

constexpr uint32_t IMG_PALETTE_SIZE = 256;

uint32_t ImgFmtGetFlags(ImgPixelFormat format);
const char16_t* ImgFmtGetName(ImgPixelFormat format);

// Bits of one pixel; for block formats, those of a block shared out over its 16 pixels.
uint32_t ImgFmtGetBitsPerPixel(ImgPixelFormat format);

uint32_t ImgFmtGetAlphaBits(ImgPixelFormat format);

// 4 x 4 for block formats, else 1 x 1.
ImgSize ImgFmtGetBlockSize(ImgPixelFormat format);

// Bytes of one block, or of one pixel where the format has no blocks.
uint32_t ImgFmtGetBlockBytes(ImgPixelFormat format);

ImgMasks ImgFmtGetMasks(ImgPixelFormat format);

// The first format with these masks among the luminance or the RGB formats, or IMG_FORMAT_NONE.
// Several formats share their masks: a file that knows its bits per pixel gives them, 0 takes any.
ImgPixelFormat ImgFmtFindByMasks(const ImgMasks& masks, bool luminance, uint32_t bitsPerPixel = 0);

// A pixel's value in another format. Both must be RGB or luminance formats.
uint32_t ImgFmtConvertPixel(ImgPixelFormat to, ImgPixelFormat from, uint32_t value);
