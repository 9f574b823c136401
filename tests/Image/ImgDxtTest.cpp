#include "Graphics/Image/ImgDxt.h"

#include "Graphics/Image/ImgChannel.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <vector>

namespace
{
constexpr ImgPixelFormat DXT_FORMATS[] = {IMG_DXT1, IMG_DXT2, IMG_DXT3, IMG_DXT4, IMG_DXT5, IMG_DXTA, IMG_DXTL};

uint32_t LargestMiss(const ImgDxtPixels& a, const ImgDxtPixels& b, uint32_t mask = 0xFFFFFFFF)
{
    int largest = 0;
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        for (uint32_t shift = 0; shift < 32; shift += 8)
            if (mask >> shift & 0xFF)
                largest = std::max(
                    largest, std::abs(static_cast<int>(a[i] >> shift & 0xFF) - static_cast<int>(b[i] >> shift & 0xFF)));
    return static_cast<uint32_t>(largest);
}
}

TEST(ImgDxt, DecodesBothColorModes)
{
    uint32_t palette[4];
    ImgBltDxtColorPalette(palette, {0xF800, 0x001F, 0}, false);
    EXPECT_EQ(palette[2], 0xFFAA0055);
    EXPECT_EQ(palette[3], 0xFF5500AA);
    ImgBltDxtColorPalette(palette, {0x001F, 0xF800, 0}, false);
    EXPECT_EQ(palette[2], 0xFF800080);
    EXPECT_EQ(palette[3], 0x00800080u);     // transparent, but not black

    uint32_t alphas[8];
    ImgBltDxtAlphaPalette(alphas, 0x00FF);
    EXPECT_EQ((std::vector(alphas, alphas + 8)), (std::vector<uint32_t>{255, 0, 219, 182, 146, 109, 73, 36}));
    ImgBltDxtAlphaPalette(alphas, 0xFF00);
    EXPECT_EQ((std::vector(alphas, alphas + 8)), (std::vector<uint32_t>{0, 255, 51, 102, 153, 204, 0, 255}));
}

// What every format can hold nearly: two colours of full brightness with the mixes between them, opaque.
TEST(ImgDxt, GivesBackWhatItCoded)
{
    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round)
    {
        const uint32_t a = random() | 0xFFFF0000, b = random() | 0xFFFF0000;
        ImgDxtPixels pixels;
        for (uint32_t& pixel : pixels)
        {
            const uint32_t t = random() % 4;
            pixel = 0;
            for (uint32_t shift = 0; shift < 32; shift += 8)
                pixel |= ((a >> shift & 0xFF) * t + (b >> shift & 0xFF) * (3 - t)) / 3 << shift;
        }
        for (const ImgPixelFormat format : DXT_FORMATS)
        {
            uint8_t block[16];
            ImgDxtPixels work, decoded;
            std::memcpy(work, pixels, sizeof(work));
            const uint32_t words = ImgDxtEncodeBlock(block, work, ImgDxtCodingOf(format));
            EXPECT_EQ(words * 4, ImgFmtGetBlockBytes(format));
            ImgDxtDecodeBlock(decoded, block, ImgDxtCodingOf(format));
            EXPECT_LE(LargestMiss(decoded, pixels, format == IMG_DXTA ? 0xFF000000 : 0xFFFFFFFF), 32u)
                << "format " << format << ", colours " << std::hex << a << " " << b;
        }
    }
}

TEST(ImgDxt, CodesTransparentPixelsInDxt1)
{
    ImgDxtPixels pixels, decoded;
    uint8_t block[8];
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        pixels[i] = i % 3 ? 0xFF2040F0 + i * 0x30000 : 0x7FFFFFFF;
    ImgDxtEncodeBlock(block, pixels, ImgDxtCodingOf(IMG_DXT1));
    ImgDxtDecodeBlock(decoded, block, ImgDxtCodingOf(IMG_DXT1));
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        EXPECT_EQ(ImgAlphaOf(decoded[i]), i % 3 ? 255u : 0u) << i;

    std::fill(pixels, pixels + IMG_DXT_PIXELS, 0);
    EXPECT_EQ(ImgDxtEncodeColor(pixels, 128), (ImgDxtColorPart{0, 1, 0xFFFFFFFF}));
}

TEST(ImgDxt, ChoosesTheAlphaModeByWhatLiesBetweenTheEnds)
{
    ImgDxtPixels pixels, decoded;
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        pixels[i] = i % 2 ? 0xFF000000 : 0;
    EXPECT_EQ(ImgDxtEncodeAlpha8(pixels) & 0xFFFF, 254u | 255u << 8);
    ImgDxtDecodeAlpha8(decoded, ImgDxtEncodeAlpha8(pixels));
    EXPECT_EQ(LargestMiss(pixels, decoded, 0xFF000000), 0u);

    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        pixels[i] = (10 + 16 * i) << 24;
    EXPECT_EQ(ImgDxtEncodeAlpha8(pixels) & 0xFFFF, 250u | 10u << 8);
    ImgDxtDecodeAlpha8(decoded, ImgDxtEncodeAlpha8(pixels));
    EXPECT_LE(LargestMiss(pixels, decoded, 0xFF000000), 18u);
}

TEST(ImgDxt, BuildsBlocksOfOneColor)
{
    EXPECT_EQ(ImgDxtSolidBlock(0xFFFFFF, false), (ImgDxtColorPart{0xFFFF, 0xFFFE, 0}));
    EXPECT_EQ(ImgDxtSolidBlock(0xFFFFFF, true), (ImgDxtColorPart{0xFFFF, 0xFFFF, 0xAAAAAAAA}));

    std::mt19937 random(3);
    for (int round = 0; round < 4000; ++round)
    {
        const uint32_t color = random() & 0xFFFFFF;
        for (const bool isDxt1 : {false, true})
        {
            const ImgDxtColorPart part = ImgDxtSolidBlock(color, isDxt1);
            uint32_t palette[4];
            ImgBltDxtColorPalette(palette, part, !isDxt1);
            const uint32_t found = palette[part.indices & 3];
            if (isDxt1)
            {
                ASSERT_EQ(ImgAlphaOf(found), 255u);
            }
            for (uint32_t shift = 0; shift < 24; shift += 8)
                ASSERT_NEAR(found >> shift & 0xFF, color >> shift & 0xFF, 5) << std::hex << color;
        }
    }
}

TEST(ImgDxt, SamplesTheAlphaAtAPlace)
{
    // Two blocks side by side; the second one's alphas are 0, 1, ... 15 times 17 nearly.
    uint8_t level[32] = {200, 200};
    ImgDxtPixels pixels;
    for (uint32_t i = 0; i < IMG_DXT_PIXELS; ++i)
        pixels[i] = i / 4 * 0x55000000;
    const ImgDxtAlphaPart part = ImgDxtEncodeAlpha8(pixels);
    std::memcpy(level + 16, &part, 8);
    EXPECT_EQ(ImgSampleAlpha(level, IMG_DXT5, {8, 4}, 0, 1), 200u);
    EXPECT_EQ(ImgSampleAlpha(level, IMG_DXT5, {8, 4}, 1, 1), 255u);
    EXPECT_EQ(ImgSampleAlpha(level, IMG_DXT5, {8, 4}, 0.99f, 0), 0u);

    CheckRecorder expected;
    EXPECT_EQ(ImgSampleAlpha(level, IMG_DXT3, {8, 4}, 0, 0), 255u);
    EXPECT_EQ(ImgSampleAlpha(level, IMG_DXT5, {8, 4}, -1, 0), 255u);
    EXPECT_EQ(expected.Take(), 2u);
}
