// Pictures at their own size on the real layer: each pixel shows one texel, to the last row and column.

#include "Core/TestImage.h"
#include "Frame/SeenFixture.h"
#include "Graphics/Image/GrImage.h"
#include "Support/TestRoot.h"

namespace
{
constexpr uint32_t SIDE = 16;
constexpr FrTexture PICTURE = {u"C:\\picture.tga", {SIDE, SIDE}};

constexpr uint32_t ColorAt(uint32_t x, uint32_t y)
{
    constexpr uint32_t STEP = 15;
    return 0xFF000000 | x * STEP << 16 | y * STEP << 8;
}

class Shown : public CtlInstance
{
public:
    void Build(const FrBuildMsg& in) { s_build(Frame(), in.rect); }

    static inline void (*s_build)(FrameId frame, const Rect& rect);
};
constexpr FrRow<Shown> ROWS[] = {FrOn<FrBuildMsg, &Shown::Build>};
constinit const FrClass SHOWN = {.rows = ROWS};

class FrSharp : public SeenFixture
{
protected:
    void SetUp() override
    {
        Array<uint8_t> file;
        ASSERT_TRUE(GrImageEncode(file, u".tga", TestImage({SIDE, SIDE}, ColorAt).view));
        m_root.Write("picture.tga", {file.begin(), file.end()});
        SeenFixture::SetUp();
        ASSERT_EQ(FrGetPixelSize(), 1);
    }
    void TearDown() override
    {
        SeenFixture::TearDown();
        FrModelFlushTextureCache();
    }

    // What is shown in such a frame, from its upper left corner.
    uint32_t At(uint32_t x, uint32_t y) const { return m_pixels[(SCREEN.height - TOP + y) * SCREEN.width + LEFT + x]; }

    void Show(uint32_t side, void (*build)(FrameId frame, const Rect& rect))
    {
        Shown::s_build = build;
        const FrameId frame = FrCreate(FR_ROOT, {.proc = &SHOWN});
        FrSetPlacement(frame, {LEFT, TOP - float(side), LEFT + float(side), TOP});
        m_pixels = Draw();
        FrDestroy(frame);
    }

    static constexpr uint32_t LEFT = 40, TOP = 200;

private:
    const TestRoot m_root;
    std::vector<uint32_t> m_pixels;
};
}

TEST_F(FrSharp, APictureShowsAllItsTexels)
{
    void (*const ways[])(FrameId, const Rect&) = {
        [](FrameId frame, const Rect& rect) {
            FrContentAddTexture(frame, PICTURE, rect, {0, 0, SIDE, SIDE}, 1);
        },
        [](FrameId frame, const Rect& rect) { FrContentAddTextureFramed(frame, PICTURE, rect, 1); },
        [](FrameId frame, const Rect& rect)
        { FrContentAddModel(frame, FrModelTextureMaterial(PICTURE).get(), rect, 1); },
        [](FrameId frame, const Rect& rect)
        {
            const ImgSize size = {SIDE, SIDE};
            const Owned<HFrameImageList> list(FrImageListCreateNamed({IMG_ARGB_8888}, size, size, PICTURE.name, 1));
            FrContentAddImageListCell(frame, list.get(), 0, rect, 1);
        },
    };
    for (size_t way = 0; way < std::size(ways); ++way)
    {
        Show(SIDE, ways[way]);
        for (uint32_t i = 0; i < SIDE; ++i)
        {
            EXPECT_EQ(At(i, 0), ColorAt(i, 0)) << way;
            EXPECT_EQ(At(SIDE - 1, i), ColorAt(SIDE - 1, i)) << way;
        }
    }
}

TEST_F(FrSharp, WhatIsStretchedKeepsItsBorders)
{
    constexpr uint32_t WIDE = 40, BORDER = 5;
    Show(WIDE, [](FrameId frame, const Rect& rect) { FrContentAddTextureFramed(frame, PICTURE, rect, 1); });
    for (uint32_t i = 0; i < BORDER; ++i)
    {
        EXPECT_EQ(At(i, i), ColorAt(i, i));
        EXPECT_EQ(At(WIDE - 1 - i, WIDE - 1 - i), ColorAt(SIDE - 1 - i, SIDE - 1 - i));
    }
}
