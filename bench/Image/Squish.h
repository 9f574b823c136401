// The rival that codes blocks too.
#pragma once

#include "Graphics/Image/ImgChannel.h"
#include "Graphics/Image/ImgDxt.h"
#include "Image/Picture.h"

#include <squish.h>

#include <cstring>

// How much the eye sees of red, green and blue; the rival is told to judge by them too.
constexpr float EYE_WEIGHTS[3] = {0.2126f, 0.7152f, 0.0722f};

// Calls take(pixels) for each block of a picture whose sides are multiples of 4.
template <typename Take>
void ForEachBlock(const Picture& picture, Take&& take)
{
    for (uint32_t y = 0; y < picture.size.height; y += 4)
        for (uint32_t x = 0; x < picture.size.width; x += 4)
        {
            ImgDxtPixels pixels;
            for (uint32_t row = 0; row < 4; ++row)
                std::memcpy(pixels + 4 * row, &picture.pixels[(y + row) * size_t{picture.size.width} + x], 16);
            take(pixels);
        }
}

inline void EncodeSquish(const Picture& picture, uint8_t* out, int flags)
{
    ForEachBlock(picture,
                 [&](const ImgDxtPixels& pixels)
                 {
                     squish::u8 rgba[64];
                     for (uint32_t i = 0; i < 16; ++i)
                     {
                         rgba[4 * i] = static_cast<uint8_t>(ImgRedOf(pixels[i]));
                         rgba[4 * i + 1] = static_cast<uint8_t>(ImgGreenOf(pixels[i]));
                         rgba[4 * i + 2] = static_cast<uint8_t>(ImgBlueOf(pixels[i]));
                         rgba[4 * i + 3] = static_cast<uint8_t>(ImgAlphaOf(pixels[i]));
                     }
                     squish::Compress(rgba, out, flags, const_cast<float*>(EYE_WEIGHTS));
                     out += flags & squish::kDxt1 ? 8 : 16;
                 });
}
