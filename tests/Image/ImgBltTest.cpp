#include "Graphics/Image/ImgBlt.h"

#include "Graphics/Image/ImgBltInt.h"
#include "Graphics/Image/ImgChannel.h"
#include "Graphics/Image/ImgMip.h"
#include "Graphics/Image/ImgPal.h"
#include "Image/TestImage.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>
#include <vector>

TEST(ImgBlt, HasARoutineForEachKey)
{
    size_t count = 0;
    for (const auto* blitter = g_imgBlitters.First(); blitter; blitter = g_imgBlitters.Next(blitter), ++count)
        EXPECT_EQ(g_imgBlitters.Find(blitter->key), blitter) << "registered twice: " << blitter->key.to << " from "
                                                             << blitter->key.from << " mode " << blitter->key.mode;
    EXPECT_EQ(count, 154u);
    EXPECT_EQ(g_imgBlitters.BucketCount(), 1024u);
}

TEST(ImgBlt, WidensAndPacksPixels)
{
    const struct
    {
        ImgPixelFormat format;
        uint32_t raw, argb;
        bool both = true;     // packing gives the raw value back
    } cases[] = {
        {IMG_ARGB_4444, 0x8F3C, 0x88FF33CC},
        {IMG_ARGB_1555, 0x7FFF, 0x00FFFFFF},
        {IMG_ARGB_1555, 0x8000, 0xFF000000},
        {IMG_RGB_565, 0x0841, 0xFF080808},
        {IMG_RGB_555, 0x8000, 0xFF000000, false},
        {IMG_AL_88, 0x80C0, 0x80C0C0C0},
        {IMG_AL_44, 0x3A, 0x33AAAAAA},
        {IMG_A_8, 64, 0x40FFFFFF},
        {IMG_L_8, 64, 0xFF404040},
        {IMG_AL_8, 64, 0x40404040},
        {IMG_R_32F, 0x3F000000, 0xFF7F7F7F, false},
        {IMG_R_32F, 0x3FC00000, 0xFF7E7E7E, false},
        {IMG_R_32F, 0xFFC00000, 0xFF000000, false},
        {IMG_VU_88, 0x807F, 0xFFFF00FF},
        {IMG_XRGB_8888, 0x00123456, 0xFF123456, false},
        {IMG_RGB_888, 0x123456, 0xFF123456},
    };
    for (const auto& c : cases)
    {
        TestImage raw(c.format, {1, 1}), argb(IMG_ARGB_8888, {1, 1}), back(c.format, {1, 1});
        std::memcpy(raw.view.levels[0], &c.raw, raw.Bytes());
        EXPECT_EQ(ImgBltLevels(argb.view, raw.view), 1u);
        EXPECT_EQ(*argb.Argb(), c.argb) << "format " << c.format;
        if (c.both)
        {
            ImgBltLevels(back.view, argb.view);
            EXPECT_EQ(back.Level(), raw.Level()) << "format " << c.format;
        }
    }
}

// Each routine against the way through ARGB 8888, with odd sizes and with gaps between the rows, which must stay.
TEST(ImgBlt, EveryRoutineAgreesWithTheWayThroughArgb)
{
    const ImgSize size = {13, 7};
    for (const auto* blitter = g_imgBlitters.First(); blitter; blitter = g_imgBlitters.Next(blitter))
    {
        const ImgBltKey key = blitter->key;
        const auto toFormat = static_cast<ImgPixelFormat>(key.to), fromFormat = static_cast<ImgPixelFormat>(key.from);
        SCOPED_TRACE(testing::Message() << "to " << key.to << " from " << key.from << " mode " << key.mode);

        TestImage from(fromFormat, size), plain(toFormat, size);
        from.Draw(1);
        plain.Draw(2);
        const std::vector<uint32_t> under = ToArgb(plain.view), over = ToArgb(from.view);
        ImgBltLevels(plain.view, from.view, key.mode);

        const uint32_t toPitch = ImgCalcPitch(toFormat, size.width) + 12;
        const uint32_t rows = ImgFmtGetFlags(toFormat) & IMG_FMT_BLOCK ? 2 : 7;
        std::vector<uint8_t> padded(toPitch * rows, 0xCD);
        TestImage start(toFormat, size);
        start.Draw(2);
        for (uint32_t row = 0; row < rows; ++row)
            std::memcpy(&padded[row * toPitch], start.view.levels[0] + row * (toPitch - 12), toPitch - 12);
        uint8_t* levels[] = {padded.data()};
        ImgView to = plain.view;
        to.levels = levels;
        to.pitches = &toPitch;
        ImgBltLevels(to, from.view, key.mode);
        for (uint32_t row = 0; row < rows; ++row)
        {
            ASSERT_EQ(std::memcmp(&padded[row * toPitch], plain.view.levels[0] + row * (toPitch - 12), toPitch - 12),
                      0);
            for (uint32_t i = toPitch - 12; i < toPitch; ++i)
                ASSERT_EQ(padded[row * toPitch + i], 0xCD);
        }

        // What the mode means, pixel by pixel, up to what the destination can hold.
        if (toFormat == IMG_R_32F || toFormat == IMG_DXTN || toFormat == IMG_VU_88 ||
            (key.from == key.to && (key.mode == IMG_BLT_REPLACE || toFormat == IMG_XRGB_8888)) ||
            (toFormat == IMG_DXT1 && fromFormat == IMG_DXT1 && key.mode == IMG_BLT_KEEP_COLOR))
            continue;
        const bool copies =
            key.mode == IMG_BLT_BLEND && !(ImgFmtGetFlags(toFormat) & IMG_FMT_ALPHA) && key.from == key.to;
        const bool copiesAlpha = key.mode == IMG_BLT_BLEND && toFormat == IMG_DXTA && key.from == key.to;
        TestImage expected(IMG_ARGB_8888, size), packed(toFormat, size);
        for (size_t i = 0; i < over.size(); ++i)
        {
            const uint32_t keep =
                (key.mode & IMG_BLT_KEEP_ALPHA ? 0xFF000000 : 0) | (key.mode & IMG_BLT_KEEP_COLOR ? 0x00FFFFFF : 0);
            uint32_t pixel =
                key.mode & IMG_BLT_BLEND && !copies && !copiesAlpha ? ImgBltBlendOver(over[i], under[i]) : over[i];
            if (toFormat == IMG_P_8 && fromFormat == IMG_P_8)
                pixel = ImgAlphaOf(over[i]) >= 128 ? over[i] : under[i];
            expected.Argb()[i] = (pixel & ~keep) | (under[i] & keep);
        }
        ImgBltLevels(packed.view, expected.view);
        const std::vector<uint32_t> wanted = ToArgb(packed.view), got = ToArgb(plain.view);
        const bool inBlocks = ImgFmtGetFlags(toFormat) & IMG_FMT_BLOCK;
        double misses = 0;
        for (size_t i = 0; i < wanted.size(); ++i)
            for (uint32_t shift = 0; shift < 32; shift += 8)
                if (shift == 24 || ImgAlphaOf(wanted[i]) > 64)     // colours that can hardly be seen may differ
                    misses += std::abs(static_cast<int>(wanted[i] >> shift & 0xFF) -
                                       static_cast<int>(got[i] >> shift & 0xFF));
        EXPECT_LE(misses / static_cast<double>(wanted.size()), inBlocks ? 24 : 0);
    }
}

TEST(ImgBlt, TakesOneStepOrTwo)
{
    const struct
    {
        ImgPixelFormat to, from;
        uint32_t mode;
        bool samePalette;
        bool direct;
    } cases[] = {
        {IMG_P_8, IMG_P_8, 0, true, true},         {IMG_P_8, IMG_P_8, 0, false, false},
        {IMG_P_8, IMG_P_8, 1, false, true},        {IMG_DXT5, IMG_ARGB_4444, 1, true, true},
        {IMG_DXT1, IMG_ARGB_4444, 1, true, false}, {IMG_DXT1, IMG_RGB_565, 0, true, false},
    };
    for (const auto& c : cases)
    {
        const ImgBltSteps steps = ImgBltFind(c.to, c.from, c.mode, c.samePalette);
        EXPECT_TRUE(steps.first);
        EXPECT_EQ(!steps.second, c.direct) << c.to << " from " << c.from;
    }

    CheckRecorder expected;
    TestImage from(IMG_DXT3, {4, 4}), to(IMG_R_32F, {4, 4});
    EXPECT_EQ(ImgBltLevels(to.view, from.view), 0u);
    EXPECT_GE(expected.Take(), 1u);
}

// An opaque block of a format with an alpha part may use index 3 of three colours; in DXT1 that would be a hole.
TEST(ImgBlt, OpaqueBlocksStayOpaqueInDxt1)
{
    TestImage from(IMG_DXT3, {4, 4}), to(IMG_DXT1, {4, 4});
    std::memset(from.view.levels[0], 0xFF, 8);
    const uint16_t colors[2] = {0x001F, 0xF800};
    std::memcpy(from.view.levels[0] + 8, colors, 4);
    std::memset(from.view.levels[0] + 12, 0xE4, 4);     // indexes 0, 1, 2, 3 in each row
    ImgBltLevels(to.view, from.view);
    for (const uint32_t pixel : ToArgb(to.view))
        EXPECT_EQ(ImgAlphaOf(pixel), 255u);
}

// No file can be that wide, but an image that the client makes can. It has more levels than are ever converted at once.
TEST(ImgBlt, ConvertsSingleLevelsOfVeryWideImages)
{
    const ImgSize size = {65535, 1};
    TestImage from(IMG_RGB_565, size, ImgCalcLevelCount(size)), to(IMG_ARGB_8888, size);
    std::memset(from.view.levels[0], 0xFF, from.Bytes());
    EXPECT_EQ(ImgBltLevels(to.view, from.view), 1u);
    EXPECT_EQ(to.Argb()[65534], 0xFFFFFFFFu);
}

TEST(ImgBlt, MapsColorsToTheNearestOfAPalette)
{
    uint32_t palette[256];
    for (uint32_t i = 0; i < 256; ++i)
        palette[i] = ImgArgb(i == 0 ? 0 : 255, i, i, i);
    palette[200] = palette[100];
    uint8_t* map = ImgPalBuildIndexMap(palette);
    EXPECT_EQ(map[65536], 0);
    EXPECT_EQ(map[0], 1);     // black, but not the clear one
    EXPECT_EQ(map[0xFFFF], 255);
    EXPECT_EQ(map[12 << 11 | 25 << 5 | 12], 100);     // the first of two equal ones
    ImgPalFreeIndexMap(map);
    EXPECT_TRUE(ImgPalHasAlpha(palette));
    palette[0] |= 0xFF000000;
    EXPECT_FALSE(ImgPalHasAlpha(palette));
}

TEST(ImgBlt, CopiesRectanglesThroughTheLevels)
{
    const struct
    {
        ImgPixelFormat to, from;
        ImgPoint at;
        ImgRect rect;
    } cases[] = {
        {IMG_ARGB_8888, IMG_ARGB_8888, {32, 48}, {0, 0, 16, 16}},
        {IMG_ARGB_8888, IMG_ARGB_8888, {36, 48}, {0, 0, 16, 16}},
        {IMG_ARGB_8888, IMG_ARGB_8888, {5, 7}, {1, 3, 12, 14}},
        {IMG_RGB_565, IMG_DXT1, {20, 8}, {4, 8, 16, 16}},
        {IMG_DXT3, IMG_ARGB_8888, {12, 4}, {4, 4, 16, 12}},
        {IMG_DXT3, IMG_DXT3, {60, 60}, {0, 0, 16, 16}},     // cut at the edge
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << "to " << c.to << " at " << c.at.x << ", " << c.at.y);
        TestImage from(c.from, {16, 16}, 5), to(c.to, {64, 64}, 7), whole(c.to, {16, 16}, 1);
        from.Draw(3);
        to.Draw(1);
        ImgMipGenerate(from.view, 1, 5);
        ImgMipGenerate(to.view, 1, 7);
        const std::vector<uint32_t> before = ToArgb(to.view);
        EXPECT_GE(ImgBltRegion(to.view, c.at, from.view, c.rect), 1u);

        // Level 0 is the destination, but for the rectangle.
        ImgView first = from.view;
        first.levelCount = 1;
        ImgBltLevels(whole.view, first);
        const std::vector<uint32_t> after = ToArgb(to.view), source = ToArgb(whole.view);
        for (uint32_t y = 0; y < 64; ++y)
            for (uint32_t x = 0; x < 64; ++x)
            {
                const uint32_t u = x - c.at.x + c.rect.x0, v = y - c.at.y + c.rect.y0;
                const bool inside = x >= c.at.x && y >= c.at.y && u < c.rect.x1 && v < c.rect.y1;
                ASSERT_EQ(after[y * 64 + x], inside ? source[v * 16 + u] : before[y * 64 + x]) << x << ", " << y;
            }

        // The lower levels are what halving the whole gives; after a conversion they are only near to it.
        TestImage again(c.to, {64, 64}, 7);
        std::memcpy(again.view.levels[0], to.view.levels[0], to.Bytes());
        ImgMipGenerate(again.view, 1, 7);
        for (uint32_t level = 1; level < 7 && c.to == c.from; ++level)
            EXPECT_TRUE(again.Level(level) == to.Level(level)) << level;
    }
}
