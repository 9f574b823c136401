// Writes a picture as a texture of the archive.
#pragma once

#include "../pictures/Color.h"
#include "Base/rtl/Array.h"
#include "Base/rtl/Ids.h"
#include "Base/rtl/RtlMath.h"
#include "Graphics/Image/GrImage.h"

#include <fstream>
#include <string>
#include <vector>

struct TexturePicture
{
    explicit TexturePicture(ImgSize pictureSize) : size(pictureSize), pixels(size_t{size.width} * size.height) {}

    // Calls paint(x, y) for each pixel, from the upper left; it answers an ARGB colour.
    template <typename Paint>
    void Fill(Paint&& paint)
    {
        for (uint32_t y = 0; y < size.height; ++y)
            for (uint32_t x = 0; x < size.width; ++x)
                pixels[size_t{y} * size.width + x] = paint(x, y);
    }

    ImgSize size;
    std::vector<uint32_t> pixels;
};

// With all its levels. The containers "atex" and "attx", that of the ground, hold blocks only. False when it can't be written.
inline bool SaveTexture(const TexturePicture& picture, ImgPixelFormat format, const char16_t* container,
                        const std::string& path)
{
    const auto make = [&](ImgPixelFormat of) {
        return ImgView{GrImageAlloc(of, picture.size), nullptr, of, picture.size, GrImageCountLevels(picture.size)};
    };
    const ImgView plain = make(IMG_ARGB_8888), stored = make(format);
    std::copy(picture.pixels.begin(), picture.pixels.end(), reinterpret_cast<uint32_t*>(plain.levels[0]));
    GrImageBuildMips(plain, 1, 0, GR_IMAGE_FILTER_CRISP);
    GrImageBlt(stored, plain);
    Array<uint8_t> file;
    const bool isCoded = GrImageEncode(file, container, stored);
    GrImageFree(plain.levels);
    GrImageFree(stored.levels);
    std::ofstream out(path, std::ios::binary);
    return isCoded &&
           out.write(reinterpret_cast<const char*>(file.Data()), static_cast<std::streamsize>(file.Count())).flush();
}

// Calls paint(place) for the middle of each pixel, between 0 and 1; it answers a Color.
template <typename Paint>
bool SavePainted(ImgSize size, FileId id, const std::string& folder, Paint&& paint)
{
    TexturePicture picture(size);
    picture.Fill(
        [&](uint32_t x, uint32_t y)
        {
            return ToArgb(paint(Vec2{(static_cast<float>(x) + 0.5f) / static_cast<float>(size.width),
                                     (static_cast<float>(y) + 0.5f) / static_cast<float>(size.height)}));
        });
    return SaveTexture(picture, IMG_DXT5, u"atex", folder + "/" + std::to_string(IdNumber(id)));
}
