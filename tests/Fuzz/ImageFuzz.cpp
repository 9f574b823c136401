#include "Fuzz/Fuzz.h"

#include "Base/rtl/Array.h"
#include "Graphics/Image/GrImage.h"

// The input is an image file of any kind. What can be read is written again, which looks at every pixel.
void FuzzOne(std::span<const uint8_t> input)
{
    ImgView image, described;
    const bool readable = GrImageDecode(input, image, GrImageWant::PALETTE);
    GrImageDecode(input, described, GrImageWant::NOTHING);
    if (readable)
    {
        Array<uint8_t> out;
        for (const char16_t* name : {u"atex", u"dds", u"tga", u"rle", u"pcx"})
            GrImageEncode(out, name, image);
        GrImageFree(image.levels);
    }

    ImgCube cube;
    if (GrImageLoadDds(input, cube))
        GrImageFree(cube.faces);

    // Small textures only: the large ones take long, and no other way.
    if (described.size.width <= 64 && described.size.height <= 64)
    {
        Array<uint8_t> expanded;
        GrImageBloat(input, expanded);
    }
}
