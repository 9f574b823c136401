#include "Graphics/Image/ImgMip.h"

#include "Base/rtl/Mem.h"
#include "Graphics/Image/ImgMem.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace
{
// What 2 x 2 pixels become, or a pair side by side.
template <typename Word>
uint32_t Halve(ImgPixelFormat format, std::vector<Word> taps)
{
    Word made = 0;
    uint8_t* levels[] = {reinterpret_cast<uint8_t*>(taps.data()), reinterpret_cast<uint8_t*>(&made)};
    ImgMipGenerate({levels, nullptr, format, {2, static_cast<uint32_t>(taps.size() / 2)}, 2}, 1, 2);
    return made;
}
}

TEST(ImgMip, WeightsColorsByTheirAlpha)
{
    EXPECT_EQ(Halve<uint32_t>(IMG_ARGB_8888, {0xFFC80000, 0x000A0000, 0x00140000, 0x001E0000}), 0x3FC80000u);
    EXPECT_EQ(Halve<uint32_t>(IMG_ARGB_8888, {0xFF000000, 0xFF000000, 0xFF010000, 0xFF010000}), 0xFF010000u);
    EXPECT_EQ(Halve<uint32_t>(IMG_ARGB_8888, {0x64640000, 0x65000000}), 0x64310000u);     // 100 * 100 / 201 = 49
    EXPECT_EQ(Halve<uint16_t>(IMG_ARGB_4444, {0xF00F, 0x0000, 0x0000, 0x0000}), 0x300Fu);
    EXPECT_EQ(Halve<uint16_t>(IMG_RGB_555, {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF}), 0x7FFFu);
    EXPECT_EQ(Halve<uint8_t>(IMG_AL_44, {0xF8, 0x00}), 0x78u);
}

TEST(ImgMip, OneBitAlphaCountsOpaquePixels)
{
    const uint16_t opaque10 = 0x800A, opaque13 = 0x800D, clear = 0x001F;
    EXPECT_EQ(Halve<uint16_t>(IMG_ARGB_1555, {opaque10, opaque13, clear, clear}), 0x800Bu);
    EXPECT_EQ(Halve<uint16_t>(IMG_ARGB_1555, {opaque10, clear, clear, clear}), 0x000Au);
    EXPECT_EQ(Halve<uint16_t>(IMG_ARGB_1555, {clear, opaque13}), opaque13);
}

// An image of one colour stays that on every level, in every format and whatever its sides.
TEST(ImgMip, KeepsOneColor)
{
    for (uint32_t i = 0; i < IMG_FORMAT_COUNT; ++i)
    {
        const auto format = static_cast<ImgPixelFormat>(i);
        for (const ImgSize size : {ImgSize{32, 8}, {1, 16}, {6, 6}, {20, 12}})
        {
            if (!ImgMipCanGenerate(format))
                continue;
            const uint32_t count = ImgCalcLevelCount(size);
            uint8_t** image = ImgMemAlloc(format, size, count);
            uint8_t** argb = ImgMemAlloc(IMG_ARGB_8888, size, count);
            std::fill_n(reinterpret_cast<uint32_t*>(argb[0]), size.width * size.height, 0xFF80FF00);
            ImgBltLevels({image, nullptr, format, size, 1}, {argb, nullptr, IMG_ARGB_8888, size, 1});
            ImgMipGenerate({image, nullptr, format, size, count}, 1, count);
            ImgBltLevels({argb, nullptr, IMG_ARGB_8888, size, count}, {image, nullptr, format, size, count});
            for (uint32_t level = 1; level < count; ++level)
                for (uint32_t byte = 0; byte < ImgCalcLevelBytes(IMG_ARGB_8888, size, level); ++byte)
                    ASSERT_NEAR(argb[level][byte], argb[0][byte % 4], 8) << "format " << i << ", level " << level;
            MemFree(image);
            MemFree(argb);
        }
    }
}

TEST(ImgMip, RefusesWhatItCantHalve)
{
    uint32_t pixels[5] = {1, 1, 1, 1, 7};
    uint8_t* levels[] = {reinterpret_cast<uint8_t*>(pixels), reinterpret_cast<uint8_t*>(pixels + 4)};
    CheckRecorder expected;
    for (const ImgPixelFormat format : {IMG_R_32F, IMG_P_8, IMG_VU_88, IMG_DXTN, IMG_FORMAT_NONE})
        ImgMipGenerate({levels, nullptr, format, {2, 2}, 2}, 1, 2);
    ImgMipGenerate({levels, nullptr, IMG_ARGB_8888, {2, 2}, 2}, 0, 2);
    EXPECT_EQ(expected.Take(), 6u);
    EXPECT_EQ(pixels[4], 7u);
}
