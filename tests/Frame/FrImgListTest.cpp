#include "Ui/Frame/FrImgList.h"

#include "Core/TestDevice.h"
#include "Core/TestImage.h"
#include "Support/TestRoot.h"

namespace
{
constexpr uint32_t RED = 0xFFFF0000, BLUE = 0xFF0000FF, CLEAR = 0;
constexpr FrImageLayer LAYER = {IMG_ARGB_8888};

Owned<HGrTexture> MakeTexture(ImgSize size, const TestImage::Color& color)
{
    return Owned<HGrTexture>(GrTextureCreate(TestImage(size, color).view, GR_TEX_MODIFIABLE));
}
Owned<HGrTexture> MakeTexture(ImgSize size, uint32_t argb)
{
    return MakeTexture(size, [argb](uint32_t, uint32_t) { return argb; });
}

// What a cell shows, in rows.
std::vector<uint32_t> PixelsOf(const Owned<HFrameImageList>& list, uint32_t cell)
{
    return DevicePixels(FrImageListGetCellTexture(list.get(), cell).texture.get());
}

HandleObject* MaterialOf(const Owned<HFrameImageList>& list, uint32_t cell)
{
    const FrImageCell shown = FrImageListGetCell(list.get(), cell);
    return reinterpret_cast<HandleObject*>(HandleGetRecObject(HandleToRec(shown.material.get()), HANDLE_ANY_KEY));
}
}

TEST(FrImgList, CellsLieInRowsOnPages)
{
    const TestDevice device;
    const TestRoot root;
    const Owned<HFrameImageList> icons = FrImageListCreate(LAYER, {56, 56});
    EXPECT_EQ(FrImageListGetCellSize(icons.get()), (ImgSize{56, 56}));
    for (uint32_t i = 0; i < 3; ++i)
        EXPECT_EQ(FrImageListAllocCell(icons.get()), i);
    constexpr float FIRST = 0.5f / 64, LAST = 55.5f / 64;
    EXPECT_EQ(FrImageListGetCell(icons.get(), 2).texture, (Rect{FIRST, FIRST, LAST, LAST}));

    const Owned<HFrameImageList> bullets = FrImageListCreateNamed(LAYER, {13, 13}, {32, 16}, u"C:\\none", 4);
    EXPECT_EQ(FrImageListGetCell(bullets.get(), 3).texture, (Rect{13.5f / 32, 0.5f / 16, 25.5f / 32, 12.5f / 16}));
    EXPECT_NE(MaterialOf(bullets, 3), MaterialOf(bullets, 0)) << "on the second page";
    EXPECT_EQ(MaterialOf(bullets, 1), MaterialOf(bullets, 0));
    EXPECT_EQ(FrImageListAllocCell(bullets.get()), 4u);

    // Larger than the pages are otherwise.
    const Owned<HFrameImageList> maps = FrImageListCreate(LAYER, {600, 40});
    EXPECT_EQ(FrImageListAllocCell(maps.get()), 0u);
    EXPECT_EQ(FrImageListGetCell(maps.get(), 0).texture.x1, 599.5f / 1024);
}

TEST(FrImgList, FreedCellsAreUsedAgain)
{
    const Owned<HFrameImageList> list = FrImageListCreate(LAYER, {16, 16});
    for (uint32_t i = 0; i < 6; ++i)
        FrImageListAllocCell(list.get());
    FrImageListFreeCell(list.get(), 5);
    FrImageListFreeCell(list.get(), 2);
    for (const uint32_t expected : {2u, 5u, 6u})
        EXPECT_EQ(FrImageListAllocCell(list.get()), expected);
}

TEST(FrImgList, DrawsIntoOneCellOnly)
{
    const TestDevice device;
    const TestRoot root;
    const Owned<HFrameImageList> list = FrImageListCreateNamed(LAYER, {8, 8}, {16, 16}, u"C:\\none", 0);
    for (uint32_t i = 0; i < 8; ++i)
        FrImageListAllocCell(list.get());

    // On the second page, which has no sheet.
    const Owned<HGrTexture> red = MakeTexture({16, 16}, RED);
    const Owned<HGrTexture> halfBlue = MakeTexture({8, 8}, [](uint32_t x, uint32_t) { return x < 4 ? BLUE : CLEAR; });
    FrImageListBlitTexture(list.get(), 5, red.get(), {4, 4});
    FrImageListBlitTexture(list.get(), 5, halfBlue.get(), {}, FR_IMAGE_OVER);
    FrImageListBlitRect(list.get(), 7, {4, 4}, red.get(), {0, 0, 4, 4});
    FrImageListCopyCell(list.get(), 6, list.get(), 5);

    const std::vector<uint32_t> over = PixelsOf(list, 5);
    EXPECT_EQ(over[0], BLUE);
    EXPECT_EQ(over[4], RED);
    EXPECT_EQ(PixelsOf(list, 6), over);
    EXPECT_EQ(PixelsOf(list, 4), std::vector<uint32_t>(64, CLEAR));
    const std::vector<uint32_t> corner = PixelsOf(list, 7);
    EXPECT_EQ(corner[0], CLEAR);
    EXPECT_EQ(corner[63], RED);
}

TEST(FrImgList, ASecondLayerLiesOverTheFirst)
{
    const TestDevice device;
    const Owned<HFrameImageList> list = FrImageListCreate(LAYER, {8, 8});
    FrImageListAddPage(list.get(), LAYER);
    FrImageListAllocCell(list.get());
    const HandleObject* blank = MaterialOf(list, 0);
    EXPECT_TRUE(blank) << "pictures may come later";

    FrImageListBlitTexture(list.get(), 0, MakeTexture({8, 8}, RED).get());
    FrImageListBlitTexture(list.get(), 0,
                           MakeTexture({8, 8}, [](uint32_t, uint32_t y) { return y < 4 ? BLUE : CLEAR; }).get(), {},
                           FR_IMAGE_SECOND);
    const std::vector<uint32_t> pixels = PixelsOf(list, 0);
    EXPECT_EQ(pixels.front(), BLUE);
    EXPECT_EQ(pixels.back(), RED);
    EXPECT_NE(MaterialOf(list, 0), blank);
}

TEST(FrImgList, RefusesWhatWouldSpoilOtherCells)
{
    const TestDevice device;
    const Owned<HFrameImageList> list = FrImageListCreate(LAYER, {8, 8}), other = FrImageListCreate(LAYER, {16, 16});
    const Owned<HGrTexture> red = MakeTexture({16, 16}, RED);
    for (uint32_t i = 0; i < 2; ++i)
        FrImageListAllocCell(list.get());
    FrImageListFreeCell(list.get(), 1);
    FrImageListAllocCell(other.get());

    CheckRecorder checks;
    const auto refuses = [&](const char* what) { EXPECT_EQ(checks.Take(), 1u) << what; };
    FrImageListBlitTexture(list.get(), 2, red.get());
    refuses("a cell that nobody has asked for");
    FrImageListFreeCell(list.get(), 1);
    refuses("a free cell");
    FrImageListCopyCell(list.get(), 0, other.get(), 0);
    refuses("a cell of another size");
    FrImageListBlitRect(list.get(), 0, {4, 0}, red.get(), {0, 0, 8, 8});
    refuses("a rectangle beyond the cell");
    FrImageListBlitTexture(list.get(), 0, red.get(), {}, FR_IMAGE_SECOND);
    refuses("a layer that the list lacks");
    EXPECT_FALSE(FrImageListGetCell(list.get(), 900).material);
    refuses("a cell far behind the last");
    EXPECT_FALSE(FrImageListCreate(LAYER, {0, 8}));
    refuses("cells without a size");
}
