#include "Fuzz/Fuzz.h"

#include "Base/rtl/Array.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAdj.h"
#include "Graphics/Image/ImgFlip.h"
#include "Graphics/Image/ImgMip.h"

namespace
{
// What becomes of a texture that was read: it gets the levels that it lacks, is changed in place, and converted.
void Use(ImgView texture)
{
    if (ImgMipCanGenerate(texture.format))
    {
        const uint32_t read = texture.levelCount;
        texture.levelCount = GrImageCountLevels(texture.size);
        ImgMipGenerate(texture, read, texture.levelCount);
    }
    if (texture.format != IMG_DXTN)
        ImgFlipLevels(texture, true, true);
    if (ImgFmtGetFlags(texture.format) & IMG_FMT_COLOR)
    {
        ImgAdjMatrix matrix = ImgAdjMatrixIdentity();
        ImgAdjMatrixHueSaturationValue(matrix, 1, 2, 2);
        ImgAdjApply(texture, matrix);
    }
    const ImgView argb = {GrImageAlloc(IMG_ARGB_8888, texture.size), nullptr, IMG_ARGB_8888, texture.size,
                          texture.levelCount};
    GrImageBlt(argb, texture);
    GrImageFree(argb.levels);
}
}

// The input is an image file of any kind. What can be read is written again, which looks at every pixel.
void FuzzOne(std::span<const uint8_t> input)
{
    ImgView image, described;
    const bool readable = GrImageDecode(input, image, GrImageWant::PALETTE);
    GrImageDecode(input, described, GrImageWant::NOTHING);
    if (readable)
    {
        Array<uint8_t> out;
        for (const char16_t* name : {u"attx", u"dcx", u"dds", u"psd", u"rle", u"tga"})
            GrImageEncode(out, name, image);
        GrImageFree(image.levels);
    }

    ImgCube cube;
    if (GrImageLoadDds(input, cube))
        GrImageFree(cube.faces);

    // Small textures only: the large ones take long, and no other way.
    if (described.size.width <= 64 && described.size.height <= 64)
    {
        if (GrImageDecode(input, image))
        {
            Use(image);
            GrImageFree(image.levels);
        }
        Array<uint8_t> expanded;
        GrImageBloat(input, expanded);
    }
}
