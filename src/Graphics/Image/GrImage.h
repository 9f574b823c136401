// Images as the rest of the client uses them: made, read from files of any known kind, converted, scaled, written.
//
// Files are outside data: one that is damaged, or too large to be true, is refused, whatever its bytes.
// Whoever gets an image frees it with GrImageFree, or hands it on.
#pragma once

#include "Graphics/Image/ImgBlt.h"
#include "Graphics/Image/ImgMem.h"

#include <span>

template <typename T>
class Array;

// The cubic filter's sharpness for scaling: 0 is smooth, 1 keeps edges crisp.
constexpr float GR_IMAGE_FILTER_CRISP = 1.0f;

// Makes an image; a level count of 0 stands for the full chain. See ImgMemAlloc for the palette.
uint8_t** GrImageAlloc(ImgPixelFormat format, ImgSize size, uint32_t levelCount = 0, uint32_t** palette = nullptr);
void GrImageFree(void* image);

// Levels of the full chain.
uint32_t GrImageCountLevels(ImgSize size);

// Converts whole levels between two images of one size: as many as the full chain has, or the limit if that is not 0.
// Modes are those of ImgBltMode.
void GrImageBlt(const ImgView& to, const ImgView& from, uint32_t levelLimit = 0, uint32_t mode = IMG_BLT_REPLACE);

// Copies a rectangle to a point, through the levels. Sides are powers of two; places in block formats are whole blocks.
void GrImageBltRect(const ImgView& to, ImgPoint at, const ImgView& from, const ImgRect& rect, uint32_t levelLimit = 0,
                    uint32_t mode = IMG_BLT_REPLACE);

// Scales level after level from the one above, from the first level to build (1 or more) to the end of the chain, or
// to the limit if that is not 0. The image must have room for them, whatever its level count says.
void GrImageBuildMips(const ImgView& image, uint32_t firstLevel, uint32_t levelLimit, float filter);

// Scales the largest level of one image into that of another; format and size may differ.
void GrImageResize(const ImgView& to, const ImgView& from, float filter);

enum class GrImageWant
{
    PIXELS,      // images with a palette are converted: to ARGB 8888 when the palette has alpha, else to RGB 888
    PALETTE,     // images with a palette keep it
    NOTHING,     // only the format, the size and the level count, as PIXELS would give them
    SIZE,        // the same as the file has them: unpacks nothing
};

// Reads an image file of any kind that the client knows. The image has room for the full chain, and as many levels
// as the file filled. False, with an empty image, when the bytes are no such file. The palette lies in the image.
bool GrImageDecode(std::span<const uint8_t> bytes, ImgView& image, GrImageWant want = GrImageWant::PIXELS);
bool GrImageLoadFile(const char16_t* fileName, ImgView& image, GrImageWant want = GrImageWant::PIXELS);

struct ImgCube
{
    uint8_t*** faces = nullptr;     // one block for all six: GrImageFree frees it
    ImgPixelFormat format = IMG_FORMAT_NONE;
    ImgSize size = {};
    uint32_t levelCount = 0;
};

// Reads a cube map of six faces; false when the bytes are none.
bool GrImageLoadDds(std::span<const uint8_t> bytes, ImgCube& cube);

// Whether the bytes are a texture container of the archive, and what it holds.
bool GrImageIsAtex(std::span<const uint8_t> bytes, ImgView& image);

// Appends the levels that a downloaded texture comes without, and writes it again. With a slot (null at first), each
// call does a part of the work and answers true while the slot stays set; the last one answers for the whole.
struct ImgAtexBloatState;
bool GrImageBloat(std::span<const uint8_t> bytes, Array<uint8_t>& out, ImgAtexBloatState** slot = nullptr);

// Writes an image in the format that the file name's extension names: atex, attx, bmp, dcx, dds, jpg, pcx, psd, raw,
// rle or tga. False when the extension is unknown or its format can't hold the image. A level limit of 0 is no limit.
bool GrImageEncode(Array<uint8_t>& out, const char16_t* fileName, const ImgView& image, uint32_t levelLimit = 0);
bool GrImageSaveFile(const char16_t* fileName, const ImgView& image, uint32_t levelLimit = 0);
