#include "Ui/BareControls/CtlImg.h"
#include "Graphics/Core/GrMat.h"

#include "Frame/SeenFixture.h"
#include "Graphics/Core/GrTex.h"

namespace
{
// Red tells how far to the right a texel lies, green how far down, and blue that it is there.
constexpr uint32_t TEXELS = 256;

Owned<HGrMaterial> MakeMap()
{
    static uint32_t s_pixels[TEXELS * TEXELS];
    for (uint32_t i = 0; i < std::size(s_pixels); ++i)
        s_pixels[i] = 0xFF0000FF | i % TEXELS << 16 | i / TEXELS << 8;
    auto* level = reinterpret_cast<uint8_t*>(s_pixels);
    const Owned<HGrTexture> texture(
        GrTextureCreate({&level, nullptr, IMG_ARGB_8888, {TEXELS, TEXELS}, 1, nullptr}, GR_TEX_ONE_LEVEL));
    const GrMatLayer layer = {texture.get()};
    return Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
}

class CtlImgTest : public SeenFixture
{
protected:
    void SetUp() override
    {
        SeenFixture::SetUp();
        m_map = MakeMap();
    }
    void TearDown() override
    {
        m_map.reset();
        SeenFixture::TearDown();
    }

    Owned<HGrMaterial> m_map;
};
}

// Whatever the fit, the picture's place that a pixel shows is the one that is told for it.
TEST_F(CtlImgTest, ThePictureLiesWhereItIsSaidTo)
{
    struct Case
    {
        uint32_t style;
        FrArea size;
        Vec2 first, last;     // the places at the frame's upper left and lower right corner
    };
    constexpr Case CASES[] = {
        {0, {100, 50}, {0, 0}, {1, 1}},
        {CTL_IMG_CONTAIN, {100, 50}, {0, -0.5f}, {1, 1.5f}},
        {CTL_IMG_CONTAIN, {50, 100}, {-0.5f, 0}, {1.5f, 1}},
        {CTL_IMG_COVER, {100, 50}, {0.25f, 0}, {0.75f, 1}},
        {CTL_IMG_COVER, {50, 100}, {0, 0.25f}, {1, 0.75f}},
        {CTL_IMG_COVER_CORNER, {100, 50}, {0, 0}, {0.5f, 1}},
        {CTL_IMG_COVER_CORNER, {50, 100}, {0, 0}, {1, 0.5f}},
    };
    constexpr int SIDE = 200, EDGE = 100;     // of the frame, and its distance from the lower left
    for (const Case& test : CASES)
    {
        SCOPED_TRACE(std::to_string(test.style) + " for a width of " + std::to_string(test.size.width));
        const FrameId image = FrCreate(
            FR_ROOT, {.proc = &CtlImgProc, .style = test.style, .parameter = CtlImage{m_map.get(), test.size}});
        FrSetPlacement(image, {EDGE, EDGE, EDGE + SIDE, EDGE + SIDE});
        const std::vector<uint32_t> pixels = Draw();
        const auto pixelAt = [&](Vec2 point)
        {
            const auto x = static_cast<size_t>(point.x / FrGetPixelSize()),
                       y = static_cast<size_t>(point.y / FrGetPixelSize());
            return pixels[(SCREEN.height - 1 - y) * SCREEN.width + x];
        };
        const auto placeOf = [&](Vec2 point) { return FrSendMessage(image, CtlImgFromFrameMsg{point}).place; };
        const Vec2 first = placeOf({0, SIDE}), last = placeOf({SIDE, 0});
        EXPECT_NEAR(first.x, test.first.x, 1e-5f);
        EXPECT_NEAR(first.y, test.first.y, 1e-5f);
        EXPECT_NEAR(last.x, test.last.x, 1e-5f);
        EXPECT_NEAR(last.y, test.last.y, 1e-5f);

        for (int y = 5; y < SIDE; y += 10)
            for (int x = 5; x < SIDE; x += 10)
            {
                const Vec2 point = {float(x) + 0.5f, float(y) + 0.5f}, place = placeOf(point);
                const Vec2 back = FrSendMessage(image, CtlImgToFrameMsg{place}).point;
                EXPECT_NEAR(back.x, point.x, 1e-3f);
                EXPECT_NEAR(back.y, point.y, 1e-3f);

                const uint32_t pixel = pixelAt({EDGE + point.x, EDGE + point.y});
                const bool isInside = place.x > 0 && place.x < 1 && place.y > 0 && place.y < 1;
                ASSERT_EQ((pixel & 0xFF) > 0x80, isInside) << x << ", " << y;
                if (isInside)
                {
                    EXPECT_NEAR(float(pixel >> 16 & 0xFF), place.x * TEXELS, 8) << x << ", " << y;
                    EXPECT_NEAR(float(pixel >> 8 & 0xFF), place.y * TEXELS, 8) << x << ", " << y;
                }
            }
        FrDestroy(image);
    }
}

TEST_F(CtlImgTest, APictureWithoutASizeCantKeepItsShape)
{
    const FrameId image = FrCreate(
        FR_ROOT, {.proc = &CtlImgProc, .style = CTL_IMG_CONTAIN, .parameter = CtlImage{m_map.get(), {0, 100}}});
    FrSetPlacement(image, {0, 0, 100, 100});
    for (const uint32_t pixel : Draw())
        ASSERT_EQ(pixel & 0xFFFFFF, 0u);
    const Vec2 place = FrSendMessage(image, CtlImgFromFrameMsg{{5, 5}, {}}).place;
    EXPECT_EQ(place.x, 0);
    EXPECT_EQ(place.y, 0);
}
