#include "Image/Squish.h"
#include "Support/Figure.h"

#include <cmath>

namespace
{
using Blocks = std::vector<uint8_t>;

void EncodeOurs(const Picture& picture, Blocks& blocks, bool hasAlpha)
{
    const ImgDxtCoding coding = ImgDxtCodingOf(hasAlpha ? IMG_DXT5 : IMG_DXT1);
    uint8_t* out = blocks.data();
    ForEachBlock(picture, [&](ImgDxtPixels& pixels) { out += 4 * ImgDxtEncodeBlock(out, pixels, coding); });
}

// Peak signal to noise in decibels, the channels weighted as given.
double Quality(const Picture& picture, const Blocks& blocks, bool hasAlpha, const float (&weights)[3])
{
    double squares = 0;
    const uint8_t* in = blocks.data();
    ForEachBlock(picture,
                 [&](const ImgDxtPixels& pixels)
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
        const int kind = hasAlpha ? squish::kDxt5 : squish::kDxt1;
        Blocks ours(picture.pixels.size()), range(ours.size()), cluster(ours.size());
        const std::string what = std::string("coding blocks, ") + picture.name;

        EncodeOurs(picture, ours, hasAlpha);
        EncodeSquish(picture, range.data(), kind | squish::kColourRangeFit);
        const auto compareQuality = [&](const char* how, const float(&weights)[3], double goal)
        {
            const double our = Quality(picture, ours, hasAlpha, weights),
                         other = Quality(picture, range, hasAlpha, weights);
            PrintFigure((what + how).c_str(), our, other, "dB", our / other, goal, Better::HIGHER);
        };
        compareQuality(": quality to the eye beside range fit", EYE_WEIGHTS, 1);
        compareQuality(": quality, all channels alike", {1 / 3.f, 1 / 3.f, 1 / 3.f}, 0);
        CompareSpeed((what + ": speed beside cluster fit").c_str(), 5, [&] { EncodeOurs(picture, ours, hasAlpha); },
                     [&] { EncodeSquish(picture, cluster.data(), kind | squish::kColourClusterFit); }, 3);
        CompareSpeed((what + ": speed beside range fit").c_str(), 0, [&] { EncodeOurs(picture, ours, hasAlpha); },
                     [&] { EncodeSquish(picture, range.data(), kind | squish::kColourRangeFit); }, 3);
    }
}
