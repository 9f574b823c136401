#include "Graphics/Image/GrImage.h"

#include "Base/rtl/Array.h"
#include "Graphics/Image/ImgFile.h"
#include "Graphics/Image/ImgScale.h"
#include "Image/Picture.h"
#include "Image/Squish.h"
#include "Support/Figure.h"

#include <zlib.h>

#include <cstring>

namespace
{
// A picture as a texture of one level, in blocks and as the file that is downloaded.
struct Texture
{
    explicit Texture(const Picture& picture, ImgPixelFormat format)
    {
        std::vector<uint32_t> pixels = picture.pixels;
        uint8_t* from[] = {reinterpret_cast<uint8_t*>(pixels.data())};
        blocks.resize(ImgCalcLevelBytes(format, picture.size, 0));
        uint8_t* to[] = {blocks.data()};
        const ImgView image = {to, nullptr, format, picture.size, 1};
        ImgBltLevels(image, {from, nullptr, IMG_ARGB_8888, picture.size, 1});
        GrImageEncode(file, u"atex", image);
    }
    std::vector<uint8_t> blocks;
    Array<uint8_t> file;
};

// The picture and its halves, down to one block.
std::vector<Picture> MakeLevels(const Picture& picture)
{
    std::vector<Picture> levels = {picture};
    for (uint32_t side = picture.size.width / 2; side >= 4; side /= 2)
    {
        Picture level = {picture.name, {side, side}, std::vector<uint32_t>(side * side)};
        ImgScaleArgb(level.pixels.data(), level.size, levels.back().pixels.data(), levels.back().size, 0);
        levels.push_back(std::move(level));
    }
    return levels;
}
}

BENCH(ImgAtexDecode)
{
    for (const Picture& picture : MakePictures({1024, 1024}))
    {
        const Texture texture(picture, IMG_DXT3);
        std::vector<uint8_t> deflated(compressBound(texture.blocks.size())), inflated(texture.blocks.size());
        uLongf deflatedBytes = deflated.size();
        compress(deflated.data(), &deflatedBytes, texture.blocks.data(), texture.blocks.size());
        // Both into memory that is there already.
        const ImgView image = {GrImageAlloc(IMG_DXT3, picture.size), nullptr, IMG_DXT3, picture.size, 1};
        CompareSpeed(
            (std::string("decoding a texture beside inflating its blocks, ") + picture.name).c_str(), 3,
            [&] {
                Require(ImgAtexDecode({texture.file.Data(), texture.file.Count()}, image, nullptr), "decoding");
            },
            [&]
            {
                uLongf bytes = inflated.size();
                uncompress(inflated.data(), &bytes, deflated.data(), deflatedBytes);
            });
        GrImageFree(image.levels);
    }
}

// Expanding decodes the texture, makes its lower levels, codes them and writes all of it; the rival codes the blocks
// of all levels, and does nothing else.
BENCH(ImgAtexExpand)
{
    for (const Picture& picture : MakePictures({1024, 1024}))
    {
        const Texture texture(picture, IMG_DXT3);
        const std::vector<Picture> levels = MakeLevels(picture);
        std::vector<uint8_t> coded(texture.blocks.size());
        CompareSpeed((std::string("expanding a texture beside range fit, ") + picture.name).c_str(), 1,
                     [&]
                     {
                         Array<uint8_t> expanded;
                         Require(GrImageBloat({texture.file.Data(), texture.file.Count()}, expanded), "expanding");
                     },
                     [&]
                     {
                         for (const Picture& level : levels)
                             EncodeSquish(level, coded.data(), squish::kDxt3 | squish::kColourRangeFit);
                     },
                     3);
    }
}
