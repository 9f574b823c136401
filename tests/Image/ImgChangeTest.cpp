// Changes of images in place: colours, mirroring, alpha ranges; and scaling.

#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgAdj.h"
#include "Graphics/Image/ImgDxt.h"
#include "Graphics/Image/ImgFlip.h"
#include "Graphics/Image/ImgMip.h"
#include "Graphics/Image/ImgScale.h"
#include "Graphics/Image/ImgUnpack.h"
#include "Image/TestImage.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace
{
constexpr ImgPixelFormat ADJUSTABLE[] = {IMG_ARGB_8888, IMG_XRGB_8888, IMG_ARGB_4444, IMG_ARGB_1555, IMG_RGB_888,
                                         IMG_RGB_565,   IMG_RGB_555,   IMG_AL_88,     IMG_AL_44,     IMG_AL_8,
                                         IMG_L_8,       IMG_DXT1,      IMG_DXT2,      IMG_DXT3,      IMG_DXT4,
                                         IMG_DXT5,      IMG_DXTL};
}

TEST(ImgAdj, TheIdentityChangesNothing)
{
    for (const ImgPixelFormat format : ADJUSTABLE)
    {
        TestImage image(format, {13, 9}, 3);
        image.Draw(1);
        const auto before = ToArgb(image.view);
        const auto bytes = image.Level(1);
        ImgAdjApply(image.view, ImgAdjMatrixIdentity());
        const auto after = ToArgb(image.view);
        for (size_t i = 0; i < before.size(); ++i)
            for (uint32_t shift = 0; shift < 32; shift += 8)
                ASSERT_NEAR(before[i] >> shift & 0xFF, after[i] >> shift & 0xFF, format == IMG_DXTL ? 12 : 0)
                    << "format " << format;
        EXPECT_TRUE(format == IMG_DXTL || bytes == image.Level(1)) << "format " << format;
    }
}

// Every format against the same change of ARGB 8888 pixels, up to what the format can hold.
TEST(ImgAdj, ChangesAllFormatsAlike)
{
    ImgAdjMatrix matrix = ImgAdjMatrixIdentity();
    ImgAdjMatrixHueSaturationValue(matrix, 1.0f, 0.8f, 1.1f);
    ImgAdjMatrixBrightnessContrast(matrix, -0.1f, 0.9f);
    for (const ImgPixelFormat format : ADJUSTABLE)
    {
        TestImage image(format, {16, 8}), argb(IMG_ARGB_8888, {16, 8});
        image.Draw(2);
        ImgBltLevels(argb.view, image.view);
        ImgAdjApply(image.view, matrix);
        ImgAdjApply(argb.view, matrix);
        const bool isGrey = ImgFmtGetFlags(format) & IMG_FMT_INTENSITY;
        const auto got = ToArgb(image.view);
        double misses = 0;
        for (size_t i = 0; i < got.size(); ++i)
            for (uint32_t shift = 0; shift < 24; shift += 8)
            {
                const uint32_t wanted = isGrey ? ImgBltLuminance(argb.Argb()[i]) : argb.Argb()[i] >> shift & 0xFF;
                misses += ImgAlphaOf(got[i])
                              ? std::abs(static_cast<int>(wanted) - static_cast<int>(got[i] >> shift & 0xFF))
                              : 0;
            }
        EXPECT_LT(misses / static_cast<double>(3 * got.size()), 9) << "format " << format;
    }
}

TEST(ImgAdj, BuildsItsMatrices)
{
    const auto apply = [](uint32_t color, void (*change)(ImgAdjMatrix&))
    {
        TestImage pixel(IMG_ARGB_8888, {1, 1});
        *pixel.Argb() = color;
        ImgAdjMatrix matrix = ImgAdjMatrixIdentity();
        change(matrix);
        ImgAdjApply(pixel.view, matrix);
        return *pixel.Argb();
    };
    EXPECT_EQ(apply(0x20306490, [](ImgAdjMatrix& m) { ImgAdjMatrixBrightnessContrast(m, 0.5f, 1); }), 0x20B0E4FFu);
    EXPECT_EQ(apply(0x20306490, [](ImgAdjMatrix& m) { ImgAdjMatrixBrightnessContrast(m, 0, 0); }), 0x20808080u);
    EXPECT_EQ(apply(0xFF306490, [](ImgAdjMatrix& m) { ImgAdjMatrixScale(m, 0, 1, 2); }), 0xFF606400u);
    EXPECT_EQ(apply(0xFF306490, [](ImgAdjMatrix& m) { ImgAdjMatrixBrightnessContrastRgb(m, 0, 0, -1, 1); }),
              0xFF006490u);

    const uint32_t grey = apply(0xFF306490, [](ImgAdjMatrix& m) { ImgAdjMatrixHueSaturationValue(m, 0, 0, 1); });
    for (uint32_t shift = 0; shift < 24; shift += 8)
        EXPECT_NEAR(grey >> shift & 0xFF, (0x30 + 0x64 + 0x90) / 3, 1);
    // A third of the circle turns blue into green or red.
    const uint32_t turned =
        apply(0xFF0000C0, [](ImgAdjMatrix& m) { ImgAdjMatrixHueSaturationValue(m, 2.0943951f, 1, 1); });
    EXPECT_NEAR(std::max(ImgRedOf(turned), ImgGreenOf(turned)), 0xC0, 1);
    EXPECT_LE(ImgBlueOf(turned), 1u);

    // The order of the steps counts: brighter first, then half the contrast.
    EXPECT_EQ(apply(0xFF000000,
                    [](ImgAdjMatrix& m)
                    {
                        ImgAdjMatrixBrightnessContrast(m, 0.5f, 1);
                        ImgAdjMatrixScale(m, 0.5f, 0.5f, 0.5f);
                    }),
              0xFF404040u);
}

// The colours of a block may change their order; its transparent pixels must stay that.
TEST(ImgAdj, KeepsTheModeOfDxt1Blocks)
{
    for (const bool hasHoles : {false, true})
    {
        TestImage image(IMG_DXT1, {4, 4});
        const uint16_t dark = 0x0841, bright = 0xC618;
        const ImgDxtColorPart part = {hasHoles ? dark : bright, hasHoles ? bright : dark, 0xE4E4E4E4};
        std::memcpy(image.view.levels[0], &part, sizeof(part));
        const auto before = ToArgb(image.view);
        ImgAdjMatrix negative = ImgAdjMatrixIdentity();
        ImgAdjMatrixBrightnessContrast(negative, 0, -1);
        ImgAdjApply(image.view, negative);
        const auto after = ToArgb(image.view);
        for (size_t i = 0; i < 16; ++i)
        {
            EXPECT_EQ(ImgAlphaOf(after[i]), ImgAlphaOf(before[i]));
            EXPECT_NEAR(ImgGreenOf(after[i]), 255 - ImgGreenOf(before[i]), 6) << i;
        }
    }
}

TEST(ImgFlip, MirrorsEveryFormat)
{
    for (uint32_t i = 0; i < IMG_FORMAT_COUNT; ++i)
        for (const ImgSize size : {ImgSize{8, 8}, {3, 3}, {12, 4}, {8, 2}, {1, 4}})
            for (uint32_t flags = 1; flags < 4; ++flags)
            {
                const auto format = static_cast<ImgPixelFormat>(i);
                if (format == IMG_DXTN)
                    continue;
                SCOPED_TRACE(testing::Message()
                             << "format " << i << ", " << size.width << " x " << size.height << ", flags " << flags);
                const bool horizontal = flags & 1, vertical = flags & 2;
                const uint32_t levelCount = ImgCalcLevelCount(size);
                TestImage image(format, size, levelCount), original(format, size, levelCount);
                image.Draw(3);
                original.Draw(3);
                ImgFlipLevels(image.view, horizontal, vertical);
                const bool isBlock = ImgFmtGetFlags(format) & IMG_FMT_BLOCK;
                const bool recoded = isBlock && !(size.width <= 4 && size.height <= 4) &&
                                     ((horizontal && size.width % 4) || (vertical && size.height % 4));
                const auto before = ToArgb(original.view), after = ToArgb(image.view);
                for (uint32_t y = 0; y < size.height && !recoded; ++y)
                    for (uint32_t x = 0; x < size.width; ++x)
                        ASSERT_EQ(after[y * size.width + x], before[(vertical ? size.height - 1 - y : y) * size.width +
                                                                    (horizontal ? size.width - 1 - x : x)]);
                ImgFlipLevels(image.view, horizontal, vertical);
                EXPECT_TRUE(recoded || image.Level() == original.Level());
                EXPECT_TRUE(image.Level(levelCount - 1) == original.Level(levelCount - 1));
            }

    CheckRecorder expected;
    TestImage normals(IMG_DXTN, {4, 4});
    ImgFlipLevels(normals.view, true, false);
    EXPECT_EQ(expected.Take(), 1u);
}

TEST(ImgUnpack, StretchesHalfOfTheAlphas)
{
    const struct
    {
        ImgUnpackHalf half;
        uint32_t before, after;
    } cases[] = {
        {IMG_UNPACK_LOWER, 0, 0},     {IMG_UNPACK_LOWER, 1, 2},   {IMG_UNPACK_LOWER, 127, 254},
        {IMG_UNPACK_LOWER, 128, 255}, {IMG_UNPACK_UPPER, 127, 0}, {IMG_UNPACK_UPPER, 129, 2},
        {IMG_UNPACK_UPPER, 255, 254},
    };
    for (const auto& c : cases)
        for (const ImgPixelFormat format : {IMG_ARGB_8888, IMG_DXT5})
        {
            TestImage image(format, {4, 1}, 3);
            for (uint32_t level = 0; level < 3; ++level)
                for (size_t at = 0; at < image.Bytes(level); at += format == IMG_DXT5 ? 16 : 4)
                {
                    const uint32_t pixel = c.before << 24 | 0x123456, uniform = c.before * 257;
                    std::memcpy(image.view.levels[level] + at, format == IMG_DXT5 ? &uniform : &pixel, 4);
                }
            ImgUnpackApply(image.view, c.half);
            for (uint32_t level = 0; level < 3; ++level)
            {
                EXPECT_EQ(ImgAlphaOf(ToArgb(ImgViewOfLevel(image.view, level)).back()), c.after)
                    << c.before << ", format " << format;
            }
        }

    CheckRecorder expected;
    TestImage other(IMG_DXT3, {4, 4});
    ImgUnpackApply(other.view, IMG_UNPACK_LOWER);
    EXPECT_EQ(expected.Take(), 1u);
}

TEST(ImgScale, WeightsColorsByAlphaAndWrapsAround)
{
    uint32_t to[16];
    const uint32_t one = 0xC0123456;
    ImgScaleArgb(to, {4, 4}, &one, {1, 1}, 0.7f);
    for (const uint32_t pixel : to)
        EXPECT_EQ(pixel, one);

    // Without sharpness a half is the plain average; clear pixels add nothing to the colour.
    const uint32_t four[] = {0xFF800000, 0x0000FF00, 0x0000FF00, 0x0000FF00};
    ImgScaleArgb(to, {1, 1}, four, {2, 2}, 0);
    EXPECT_EQ(to[0], 0x40800000u);

    // A column of three rows, twice as high: the first row is taken from the last one too.
    const uint32_t three[] = {0xFF000000, 0xFF000000, 0xFFFFFFFF};
    ImgScaleArgb(to, {1, 6}, three, {1, 3}, 0);
    EXPECT_GT(ImgRedOf(to[0]), 20u);
    EXPECT_EQ(ImgRedOf(to[2]), 0u);

    // The filter may overshoot, but no channel wraps.
    const uint32_t edge[] = {0xFF000000, 0xFF000000, 0xFFFFFFFF, 0xFFFFFFFF};
    ImgScaleArgb(to, {16, 1}, edge, {4, 1}, 1);
    EXPECT_TRUE(std::is_sorted(to + 2, to + 10));
}

TEST(GrImage, BuildsLevelsFromTheFirstOneThatIsMissing)
{
    TestImage image(IMG_RGB_565, {256, 64}, 9);
    image.Draw(1);
    TestImage small(IMG_RGB_565, {256, 64}, 9);
    small.Draw(1);
    GrImageBuildMips(image.view, 1, 0, 0);
    ImgMipGenerate(small.view, 1, 9);
    for (uint32_t level = 1; level < 9; ++level)
    {
        const auto a = ToArgb(ImgViewOfLevel(image.view, level)), b = ToArgb(ImgViewOfLevel(small.view, level));
        for (size_t i = 0; i < a.size(); ++i)
            for (uint32_t shift = 0; shift < 24; shift += 8)
                ASSERT_NEAR(a[i] >> shift & 0xFF, b[i] >> shift & 0xFF, 20) << "level " << level;
    }
}
