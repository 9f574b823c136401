#include "Graphics/Image/ImgFmt.h"
#include "Graphics/Image/ImgCalc.h"

#include <gtest/gtest.h>

TEST(ImgFmt, FindsFormatsByTheMasksThatFilesGive)
{
    EXPECT_EQ(ImgFmtGetMasks(IMG_RGB_565), (ImgMasks{0x1F, 0x7E0, 0xF800, 0}));
    EXPECT_EQ(ImgFmtGetMasks(IMG_ARGB_1555), (ImgMasks{0x1F, 0x3E0, 0x7C00, 0x8000}));
    EXPECT_EQ(ImgFmtGetMasks(IMG_R_32F), (ImgMasks{0, 0, 0xFFFFFFFF, 0}));

    const ImgMasks rgb = {0xFF, 0xFF00, 0xFF0000, 0};
    EXPECT_EQ(ImgFmtFindByMasks(rgb, false), IMG_XRGB_8888);
    EXPECT_EQ(ImgFmtFindByMasks(rgb, false, 24), IMG_RGB_888);
    EXPECT_EQ(ImgFmtFindByMasks(rgb, true), IMG_FORMAT_NONE);
    EXPECT_EQ(ImgFmtFindByMasks({0, 0, 0xFF, 0xFF00}, true), IMG_AL_88);
    EXPECT_EQ(ImgFmtFindByMasks({0, 0, 0xFF, 0xFF00}, false), IMG_FORMAT_NONE);
}

TEST(ImgFmt, ConvertsSinglePixels)
{
    const struct
    {
        ImgPixelFormat to, from;
        uint32_t value, expected;
    } cases[] = {
        {IMG_RGB_565, IMG_ARGB_8888, 0xFF808080, 0x8410},
        {IMG_L_8, IMG_ARGB_8888, 0xFF3060F0, 0x80},
        {IMG_ARGB_8888, IMG_L_8, 0x40, 0xFF404040},
        {IMG_ARGB_8888, IMG_AL_8, 0x40, 0x40404040},
        {IMG_ARGB_4444, IMG_ARGB_8888, 0x80FF8040, 0x8F84},
        {IMG_ARGB_8888, IMG_ARGB_1555, 0x8001, 0xFF000008},
        {IMG_AL_44, IMG_AL_88, 0xFF00, 0xF0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ImgFmtConvertPixel(c.to, c.from, c.value), c.expected) << c.from << " to " << c.to;
}

TEST(ImgCalc, CountsLevelsByTheNearestPowerOfTwo)
{
    const struct
    {
        ImgSize size;
        uint32_t count;
    } cases[] = {{{1, 1}, 1}, {{256, 1}, 9},    {{3, 3}, 3},      {{5, 5}, 3},
                 {{6, 6}, 4}, {{768, 512}, 11}, {{640, 480}, 10}, {{0x80000000, 1}, 32}};
    for (const auto& c : cases)
        EXPECT_EQ(ImgCalcLevelCount(c.size), c.count) << c.size.width;
}
