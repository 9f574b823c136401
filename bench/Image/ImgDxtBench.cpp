#include "Graphics/Image/ImgDxt.h"

#include "Graphics/Image/ImgChannel.h"
#include "Image/Picture.h"
#include "Support/Figure.h"

#include <squish.h>

#include <cmath>
#include <cstring>

namespace
{
// How much the eye sees of red, green and blue; the rival is told to judge by them too.
constexpr float WEIGHTS[3] = {0.2126f, 0.7152f, 0.0722f};

using Blocks = std::vector<uint8_t>;

template <typename Encode>
void ForEachBlock(const Picture& picture, Encode&& encode)
{
    uint8_t* block = nullptr;
    for (uint32_t y = 0; y < picture.size.height; y += 4)
        for (uint32_t x = 0; x < picture.size.width; x += 4)
        {
            ImgDxtPixels pixels;
            for (uint32_t row = 0; row < 4; ++row)
                std::memcpy(pixels + 4 * row, &picture.pixels[(y + row) * size_t{picture.size.width} + x], 16);
            encode(pixels, block);
        }
}

void EncodeOurs(const Picture& picture, Blocks& blocks, bool hasAlpha)
{
    const ImgDxtCoding coding = ImgDxtCodingOf(hasAlpha ? IMG_DXT5 : IMG_DXT1);
    uint8_t* out = blocks.data();
    ForEachBlock(picture, [&](ImgDxtPixels& pixels, uint8_t*) { out += 4 * ImgDxtEncodeBlock(out, pixels, coding); });
}

void EncodeSquish(const Picture& picture, Blocks& blocks, bool hasAlpha, int fit)
{
    uint8_t* out = blocks.data();
    ForEachBlock(picture,
                 [&](ImgDxtPixels& pixels, uint8_t*)
                 {
                     squish::u8 rgba[64];
                     for (uint32_t i = 0; i < 16; ++i)
                     {
                         rgba[4 * i] = static_cast<uint8_t>(ImgRedOf(pixels[i]));
                         rgba[4 * i + 1] = static_cast<uint8_t>(ImgGreenOf(pixels[i]));
                         rgba[4 * i + 2] = static_cast<uint8_t>(ImgBlueOf(pixels[i]));
                         rgba[4 * i + 3] = static_cast<uint8_t>(ImgAlphaOf(pixels[i]));
                     }
                     squish::Compress(rgba, out, (hasAlpha ? squish::kDxt5 : squish::kDxt1) | fit,
                                      const_cast<float*>(WEIGHTS));
                     out += hasAlpha ? 16 : 8;
                 });
}

// Peak signal to noise in decibels, the channels weighted as given.
double Quality(const Picture& picture, const Blocks& blocks, bool hasAlpha, const float (&weights)[3])
{
    double squares = 0;
    const uint8_t* in = blocks.data();
    ForEachBlock(picture,
                 [&](const ImgDxtPixels& pixels, uint8_t*)
                 {
                     ImgDxtPixels decoded;
                     ImgDxtDecodeBlock(decoded, in, ImgDxtCodingOf(hasAlpha ? IMG_DXT5 : IMG_DXT1));
                     in += hasAlpha ? 16 : 8;
                     for (uint32_t i = 0; i < 16; ++i)
                         for (uint32_t channel = 0; channel < 3; ++channel)
                         {
                             const uint32_t shift = 16 - 8 * channel;
                             const double miss = static_cast<double>(pixels[i] >> shift & 0xFF) -
                                                 static_cast<double>(decoded[i] >> shift & 0xFF);
                             squares += static_cast<double>(weights[channel]) * miss * miss;
                         }
                 });
    return 10 * std::log10(255 * 255 * static_cast<double>(picture.pixels.size()) / std::max(squares, 1.0));
}
}

BENCH(ImgDxt)
{
    for (const Picture& picture : MakePictures())
    {
        const bool hasAlpha = std::strcmp(picture.name, "alpha") == 0;
        Blocks ours(picture.pixels.size()), range(ours.size()), cluster(ours.size());
        const std::string what = std::string("coding blocks, ") + picture.name;

        EncodeOurs(picture, ours, hasAlpha);
        EncodeSquish(picture, range, hasAlpha, squish::kColourRangeFit);
        const auto compareQuality = [&](const char* how, const float(&weights)[3], double goal)
        {
            const double our = Quality(picture, ours, hasAlpha, weights),
                         other = Quality(picture, range, hasAlpha, weights);
            PrintFigure((what + how).c_str(), our, other, "dB", our / other, goal, Better::HIGHER);
        };
        compareQuality(": quality to the eye beside range fit", WEIGHTS, 1);
        compareQuality(": quality, all channels alike", {1 / 3.f, 1 / 3.f, 1 / 3.f}, 0);
        CompareSpeed((what + ": speed beside cluster fit").c_str(), 5, [&] { EncodeOurs(picture, ours, hasAlpha); },
                     [&] { EncodeSquish(picture, cluster, hasAlpha, squish::kColourClusterFit); }, 3);
        CompareSpeed((what + ": speed beside range fit").c_str(), 0, [&] { EncodeOurs(picture, ours, hasAlpha); },
                     [&] { EncodeSquish(picture, range, hasAlpha, squish::kColourRangeFit); }, 3);
    }
}
