#include "Graphics/Image/ImgAtex.h"

#include "Graphics/Image/GrImage.h"
#include "Image/TestImage.h"

#include <gtest/gtest.h>

#include <random>

namespace
{
using Bytes = std::vector<uint8_t>;

constexpr ImgPixelFormat FORMATS[] = {IMG_DXT1, IMG_DXT2, IMG_DXT3, IMG_DXT4, IMG_DXT5, IMG_DXTA, IMG_DXTL, IMG_DXTN};

Bytes Encode(const ImgView& image, const char16_t* name = u"atex")
{
    Array<uint8_t> out;
    EXPECT_TRUE(GrImageEncode(out, name, image));
    return {out.begin(), out.end()};
}

// Blocks that every step finds: clear ones, uniform ones of several kinds, and others between them.
void DrawBlocks(TestImage& image, uint32_t seed)
{
    std::mt19937 random(seed);
    for (uint32_t level = 0; level < image.view.levelCount; ++level)
    {
        const ImgSize size = ImgLevelSize(image.view.size, level);
        TestImage argb(IMG_ARGB_8888, size);
        for (uint32_t by = 0; by < size.height; by += 4)
            for (uint32_t bx = 0; bx < size.width; bx += 4)
            {
                const uint32_t kind = random() % 64 < 60 ? bx / 32 % 4 : random() % 5;
                const uint32_t noise = random();
                for (uint32_t i = 0; i < 16; ++i)
                {
                    const uint32_t x = bx + i % 4, y = by + i / 4;
                    if (x >= size.width || y >= size.height)
                        continue;
                    uint32_t& pixel = argb.Argb()[y * size.width + x];
                    pixel = kind == 0   ? 0
                            : kind == 1 ? 0xFF4080C0
                            : kind == 2 ? 0x88FF0000 | (noise & 0x3F)
                            : kind == 3 ? 0xFF000000 | ((noise >> i % 7) & 0x1F1F1F)
                                        : random();
                }
            }
        ImgBltLevels(ImgViewOfLevel(image.view, level), argb.view);
    }
}
}

TEST(ImgAtex, GivesBackWhatItHolds)
{
    for (const ImgPixelFormat format : FORMATS)
        for (const ImgSize size : {ImgSize{128, 64}, {1, 1}, {20, 6}, {256, 256}})
        {
            SCOPED_TRACE(testing::Message() << "format " << format << ", " << size.width << " x " << size.height);
            const auto levelCount = std::min(3u, ImgCalcLevelCount(size));
            TestImage image(format, size, levelCount);
            DrawBlocks(image, format);
            const Bytes file = Encode(image.view);
            size_t rawBytes = 12 + 8 * levelCount;
            for (uint32_t level = 0; level < levelCount; ++level)
                rawBytes += image.Bytes(level);
            EXPECT_LE(file.size(), size.width < 128 ? rawBytes : rawBytes * 9 / 10) << "no step saved anything";

            ImgView read;
            ASSERT_TRUE(GrImageDecode(file, read));
            EXPECT_EQ(read.format, format);
            EXPECT_EQ(read.size, size);
            ASSERT_EQ(read.levelCount, levelCount);
            // Blocks may be written otherwise, but look the same. Colours under alpha 0 count for nothing.
            for (uint32_t level = 0; level < levelCount; ++level)
            {
                const auto wanted = ToArgb(ImgViewOfLevel(image.view, level));
                const auto got = ToArgb(ImgViewOfLevel(read, level));
                for (size_t i = 0; i < wanted.size(); ++i)
                    for (uint32_t shift = ImgAlphaOf(wanted[i]) ? 0 : 24; shift < 32; shift += 8)
                        ASSERT_NEAR(wanted[i] >> shift & 0xFF, got[i] >> shift & 0xFF, shift < 24 ? 4 : 0)
                            << "level " << level << ", pixel " << i;
            }

            // A file made here comes out the same when it is read and written again.
            EXPECT_TRUE(Encode(read) == file);
            GrImageFree(read.levels);
        }
}

TEST(ImgAtex, MirrorsTheBordersOfTerrain)
{
    TestImage image(IMG_DXT3, {256, 256});
    std::mt19937 random(1);
    for (size_t i = 0; i < image.Bytes(); i += 4)
    {
        const uint32_t word = random();
        std::memcpy(image.view.levels[0] + i, &word, 4);
    }
    for (uint32_t i = 0; i < 4096; ++i)     // colours in the order that our coder writes
        std::swap(*reinterpret_cast<uint16_t*>(image.view.levels[0] + 16 * i + 8),
                  *reinterpret_cast<uint16_t*>(image.view.levels[0] + 16 * i + 10));
    const Bytes file = Encode(image.view, u"map.ATTX");
    EXPECT_LT(file.size(), image.Bytes() * 4 / 5);

    ImgView read;
    ASSERT_TRUE(GrImageDecode(file, read));
    const auto wanted = ToArgb(image.view), got = ToArgb(read);
    const auto inward = [](uint32_t place)
    {
        const uint32_t inQuarter = place % 128;
        return inQuarter < 8      ? place - inQuarter + 15 - inQuarter
               : inQuarter >= 120 ? place - inQuarter + 239 - inQuarter
                                  : place;
    };
    for (uint32_t y = 0; y < 256; ++y)
        for (uint32_t x = 0; x < 256; ++x)
            ASSERT_EQ(got[y * 256 + x], wanted[inward(y) * 256 + inward(x)]) << x << ", " << y;
    GrImageFree(read.levels);
}

TEST(ImgAtex, ExpandsDownloadedTextures)
{
    for (const ImgSize size : {ImgSize{256, 128}, {1, 1}, {64, 64}})
    {
        TestImage image(IMG_DXT5, size);
        DrawBlocks(image, 5);
        const Bytes file = Encode(image.view);
        Array<uint8_t> whole, stepped;
        ASSERT_TRUE(GrImageBloat(file, whole));
        ASSERT_GE(whole.Count(), file.size());
        EXPECT_TRUE(std::equal(file.begin(), file.end(), whole.begin())) << "what was downloaded has changed";

        ImgAtexBloatState* state = nullptr;
        uint32_t calls = 0;
        do
        {
            ASSERT_TRUE(GrImageBloat(file, stepped, &state));
            ++calls;
        } while (state);
        EXPECT_TRUE(whole == stepped);

        ImgView read;
        ASSERT_TRUE(GrImageDecode({whole.Data(), whole.Count()}, read));
        EXPECT_EQ(read.levelCount, ImgCalcLevelCount(size));
        EXPECT_EQ(calls, 2 * (read.levelCount - 1) + 3);     // read, widen, each level made and converted, write
        GrImageFree(read.levels);
    }
    Array<uint8_t> out;
    const uint8_t terrain[] = {'A', 'T', 'T', 'X', 0, 0, 0, 0};
    EXPECT_FALSE(GrImageBloat(terrain, out));
}

TEST(ImgAtex, RefusesDamagedFiles)
{
    TestImage image(IMG_DXT1, {64, 64}, 7);
    DrawBlocks(image, 9);
    const Bytes file = Encode(image.view);
    ImgView found;
    ASSERT_TRUE(ImgAtexProbe(file, found));
    size_t recordEnd = 12;
    for (size_t length = 0; length < file.size(); ++length)
    {
        const bool atRecordEnd = length == recordEnd && length > 12;
        EXPECT_EQ(ImgAtexProbe({file.data(), length}, found), atRecordEnd) << "cut to " << length;
        if (length == recordEnd)
            recordEnd += file[length] | file[length + 1] << 8;
    }

    const struct
    {
        size_t at;
        uint8_t value;
    } changes[] = {{0, 'B'}, {7, '9'}, {8, 0}, {9, 0x80}, {12, 8}, {13, 0xFF}, {16, 32}};
    for (const auto& change : changes)
    {
        Bytes damaged = file;
        damaged[change.at] = change.value;
        if (change.at == 12)
            damaged[13] = 0;
        EXPECT_FALSE(ImgAtexProbe(damaged, found)) << "byte " << change.at;
    }
}

// Bits that a record lacks are 0: 17 blocks of class 0 a run, and planes of zeros.
TEST(ImgAtex, ReadsShortRecordsAsZeros)
{
    Bytes file = {'A', 'T', 'E', 'X', 'D', 'X', 'T', '5', 32, 0, 32, 0, 9, 0, 0, 0, 0, 0, 0, 0, 0xFF};
    for (const uint8_t flags : {0x00, 0x1F})
    {
        file[16] = flags;
        ImgView read;
        ASSERT_TRUE(GrImageDecode(file, read));
        for (const uint32_t pixel : ToArgb(read))
            ASSERT_EQ(pixel, 0u);
        GrImageFree(read.levels);
    }
}
