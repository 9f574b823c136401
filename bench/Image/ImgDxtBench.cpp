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

// Peak signal to noise in decibels, the colours weighted as the eye does. Alpha counts as much as they do together.
double Quality(const Picture& picture, const Blocks& blocks, bool hasAlpha)
{
    static constexpr uint32_t SHIFTS[] = {16, 8, 0, 24};
    double squares = 0;
    const uint8_t* in = blocks.data();
    ForEachBlock(picture,
                 [&](const ImgDxtPixels& pixels)
                 {
                     ImgDxtPixels decoded;
                     ImgDxtDecodeBlock(decoded, in, ImgDxtCodingOf(hasAlpha ? IMG_DXT5 : IMG_DXT1));
                     in += hasAlpha ? 16 : 8;
                     for (uint32_t i = 0; i < 16; ++i)
                         for (uint32_t channel = 0; channel < (hasAlpha ? 4 : 3); ++channel)
                         {
                             const uint32_t shift = SHIFTS[channel];
                             const double miss = static_cast<double>(pixels[i] >> shift & 0xFF) -
                                                 static_cast<double>(decoded[i] >> shift & 0xFF);
                             squares += (channel < 3 ? static_cast<double>(EYE_WEIGHTS[channel]) : 1) * miss * miss;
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
        const double quality = Quality(picture, ours, hasAlpha), other = Quality(picture, range, hasAlpha);
        PrintFigure((what + ": quality beside range fit").c_str(), quality, other, "dB", quality / other, 1,
                    Better::HIGHER);
        CompareSpeed((what + ": speed beside cluster fit").c_str(), 5, [&] { EncodeOurs(picture, ours, hasAlpha); },
                     [&] { EncodeSquish(picture, cluster.data(), kind | squish::kColourClusterFit); }, 3);
    }
}
