#include "Graphics/Image/ImgMem.h"

#include "Base/rtl/Mem.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{
void FillLevel(uint8_t** image, ImgPixelFormat format, ImgSize size, uint32_t level, uint8_t value)
{
    std::memset(image[level], value, ImgCalcLevelBytes(format, size, level));
}

bool LevelHolds(uint8_t** image, ImgPixelFormat format, ImgSize size, uint32_t level, uint8_t value)
{
    const size_t bytes = ImgCalcLevelBytes(format, size, level);
    return image[level][0] == value && std::memcmp(image[level], image[level] + 1, bytes - 1) == 0;
}
}

TEST(ImgMem, LaysOutTheSmallestLevelFirst)
{
    uint32_t* palette = nullptr;
    uint8_t** image = ImgMemAlloc(IMG_P_8, {256, 256}, 0, &palette);
    EXPECT_EQ(reinterpret_cast<uint8_t*>(palette), reinterpret_cast<uint8_t*>(image) + 14 * sizeof(void*));
    EXPECT_EQ(image[8], reinterpret_cast<uint8_t*>(palette + 256));
    EXPECT_EQ(image[7], image[8] + 4);
    EXPECT_EQ(image[9], nullptr);
    MemFree(image);

    image = ImgMemAlloc(IMG_DXT1, {4, 4}, 3, &palette);
    EXPECT_EQ(palette, nullptr);
    EXPECT_EQ(image[1], image[2] + 8);
    EXPECT_EQ(image[0], image[2] + 16);
    MemFree(image);
}

TEST(ImgMem, KeepsTheSmallLevelsWhenTheLargeEndChanges)
{
    ImgSize size = {64, 1};
    uint32_t count = 7;
    uint8_t** image = ImgMemAlloc(IMG_L_8, size, count);
    for (uint32_t level = 0; level < count; ++level)
        FillLevel(image, IMG_L_8, size, level, static_cast<uint8_t>(level + 1));

    // Past the spare slots of the table, so that both the block and its table have to grow on the way.
    for (; count < 13; ++count)
    {
        size.width *= 2;
        image = ImgMemSetLevelCount(image, IMG_L_8, size, count + 1);
        ASSERT_TRUE(ImgMemValidate(image, IMG_L_8, size, count + 1, false)) << count;
        FillLevel(image, IMG_L_8, size, 0, static_cast<uint8_t>(100 + count));
    }
    for (uint32_t level = 0; level < 5; ++level)
        EXPECT_TRUE(LevelHolds(image, IMG_L_8, size, level, static_cast<uint8_t>(112 - level))) << level;
    EXPECT_EQ(image[count - 1][0], 7);

    image = ImgMemSetLevelCount(image, IMG_L_8, {size.width / 4, 1}, count - 2);
    EXPECT_TRUE(ImgMemValidate(image, IMG_L_8, {size.width / 4, 1}, count - 2, false));
    EXPECT_TRUE(LevelHolds(image, IMG_L_8, {size.width / 4, 1}, 0, 110));
    MemFree(image);
}

TEST(ImgMem, TakesOverOnlyItsOwnLayout)
{
    const ImgSize size = {32, 16};
    uint8_t** image = ImgMemAlloc(IMG_RGB_565, size, 4);
    EXPECT_TRUE(ImgMemValidate(image, IMG_RGB_565, size, 4, false));
    EXPECT_FALSE(ImgMemValidate(image, IMG_RGB_565, size, 0, false));     // the full chain has more
    EXPECT_FALSE(ImgMemValidate(image, IMG_RGB_565, size, 3, false));
    EXPECT_FALSE(ImgMemValidate(image, IMG_RGB_565, {256, 256}, 4, false));
    image[1] += 4;
    EXPECT_FALSE(ImgMemValidate(image, IMG_RGB_565, size, 4, false));
    MemFree(image);

    uint8_t*** cube = ImgMemAllocCube(IMG_DXT1, {8, 8}, 0);
    EXPECT_TRUE(ImgMemValidateCube(cube, IMG_DXT1, {8, 8}, 0));
    EXPECT_FALSE(ImgMemValidateCube(cube, IMG_DXT1, {8, 8}, 3));
    for (uint32_t face = 0; face < IMG_CUBE_FACES; ++face)
        FillLevel(cube[face], IMG_DXT1, {8, 8}, 0, static_cast<uint8_t>(face));
    EXPECT_TRUE(ImgMemValidateCube(cube, IMG_DXT1, {8, 8}, 0));     // no face lies over another's table
    ++cube[5];
    EXPECT_FALSE(ImgMemValidateCube(cube, IMG_DXT1, {8, 8}, 0));
    MemFree(cube);
}
