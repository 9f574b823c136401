// The gallery's pictures: what the whole way from a model to the screen gives, in a few places of each.

#include "Support/Drawings.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace
{
void ExpectNear(const Color& color, const Color& expected, const char* what)
{
    constexpr int TOLERANCE = 4;
    EXPECT_TRUE(std::abs(color.r - expected.r) <= TOLERANCE && std::abs(color.g - expected.g) <= TOLERANCE &&
                std::abs(color.b - expected.b) <= TOLERANCE)
        << what << ": " << color.r << ' ' << color.g << ' ' << color.b;
}

class Gallery : public testing::Test
{
protected:
    static constexpr const char* HALF_A_SECOND = "-s 0.5";

    Picture PictureOf(const char* name) const { return m_drawings.Get(name); }

    const Drawings m_drawings{"gallery"};
};

// All that there are, a part at a time.
class EachScene : public Gallery, public testing::WithParamInterface<int>
{
};
constexpr int PARTS = 8;
INSTANTIATE_TEST_SUITE_P(Scenes, EachScene, testing::Range(0, PARTS));
}

TEST_F(Gallery, ScenesShowWhatTheyShould)
{
    m_drawings.Draw("operations blends stages model glow tint text cloud streak lightning frames cloth", HALF_A_SECOND);

    // A place of the rainbow that is (37, 82, 253) with 64 % cover, over a bright check of (240, 232, 216).
    const Picture operations = PictureOf("operations");
    ExpectNear(operations.At(70, 79), {37, 82, 253}, "replace");
    ExpectNear(operations.At(535, 194), {111, 137, 240}, "blend");

    // A layer gives the same over another layer as over the screen, and the same in one texture stage.
    const Picture blends = PictureOf("blends"), stages = PictureOf("stages");
    for (int y = 30; y < 460; y += 23)
        for (int x = 33; x < 620; x += 31)
            ExpectNear(blends.At(x, y), operations.At(x, y), "blend with the screen");
    ExpectNear(stages.At(70, 194), operations.At(535, 194), "blend in a stage");
    ExpectNear(stages.At(203, 378), {240, 232, 216}, "a check that a wave has moved");

    // The red lamp stands on one side, the blue one on the other.
    const Picture model = PictureOf("model");
    EXPECT_GT(model.Count([](const Color& c) { return c.r > c.b + 60; }), 1000);
    EXPECT_GT(model.Count([](const Color& c) { return c.b > c.r + 20 && c.b > 120; }), 1000);

    // Bright places spread their light; the tint is that of old photographs.
    const auto isBright = [](const Color& c) { return c.r + c.g + c.b > 600; };
    EXPECT_GT(PictureOf("glow").Count(isBright), 2 * model.Count(isBright) + 1000);
    EXPECT_GT(PictureOf("tint").Count([](const Color& c) { return c.r > c.g && c.g > c.b; }), 640 * 480 * 9 / 10);

    const auto isWhite = [](const Color& c) { return c.r > 200 && c.g > 200 && c.b > 200; };
    const auto isGold = [](const Color& c) { return c.r > 200 && c.g > 150 && c.b < 130; };
    const Picture text = PictureOf("text");
    EXPECT_GT(text.Count(isWhite), 300);
    EXPECT_GT(text.Count(isGold), 300);

    // Sparks are white when they are young and orange later; the streak fades towards its end.
    const Picture cloud = PictureOf("cloud");
    EXPECT_GT(cloud.Count([](const Color& c) { return c.r > 180 && c.g > 160; }), 100);
    EXPECT_GT(cloud.Count([](const Color& c) { return c.r > c.b + 60; }), 1000);
    const Picture streak = PictureOf("streak");
    for (const auto& [low, high] : {std::pair{80, 120}, {120, 160}, {160, 200}})
        EXPECT_GT(streak.Count([&, from = low, to = high](const Color& c)
                               { return c.g >= from && c.g < to && c.g > c.r + 20; }),
                  1000);
    EXPECT_GT(PictureOf("lightning").Count(isWhite), 300);

    // The outermost outline is solid and one pixel wide; the disc beside it has no mark, the next one has. A modal window
    // takes a fifth of the light from all of them.
    const Picture frames = PictureOf("frames");
    const Color outline = {192, 166, 102}, background = {26, 38, 51};
    for (const int x : {541, 600, 660})
    {
        ExpectNear(frames.At(x, 24), outline, "outline");
        ExpectNear(frames.At(x, 23), background, "above the outline");
        ExpectNear(frames.At(x, 25), background, "below the outline");
    }
    ExpectNear(frames.At(554, 141), {179, 58, 45}, "disc");
    ExpectNear(frames.At(585, 141), {204, 204, 204}, "mark");
    EXPECT_GT(PictureOf("cloth").Count([](const Color& c) { return c.r > c.b && c.r > 80; }), 40000);
}

TEST_F(Gallery, LandLooksAsItShould)
{
    m_drawings.Draw("valley dusk valley-walk valley-arrival valley-shore valley-plain town ground plain-ground",
                    HALF_A_SECOND);

    // The same sky, seen at another time: blue, and as warm as the sun.
    const Color noon = PictureOf("valley").At(480, 60), dusk = PictureOf("dusk").At(400, 300);
    EXPECT_GT(noon.b, noon.r + 20);
    EXPECT_GT(dusk.r, dusk.b + 40);

    // Ground and houses take the same light: none of them is washed out, and none lies in the dark.
    const Picture village = PictureOf("valley-walk");
    int washedOut = 0;
    for (int y = 300; y < 640; y += 8)
        for (int x = 0; x < 1000; x += 8)
        {
            const Color color = village.At(x, y);
            washedOut += std::min({color.r, color.g, color.b}) > 235;
        }
    EXPECT_LT(washedOut, 20) << "white flowers at most";
    EXPECT_GT(village.At(900, 600).g, 110) << "grass in the sun";

    // What one sees of the land, on the whole. Models may still be on their way.
    const struct
    {
        const char* scene;
        const char* what;
        int left, top, right, bottom;
        Color mean;
    } regions[] = {{"valley-arrival", "sky", 200, 10, 320, 60, {197, 211, 216}},
                   {"valley-arrival", "path", 400, 560, 560, 630, {158, 133, 92}},
                   {"valley-arrival", "lake", 640, 270, 820, 300, {111, 133, 125}},
                   {"valley-shore", "mountain", 130, 120, 230, 170, {152, 155, 147}},
                   {"valley-shore", "earth", 150, 450, 350, 560, {154, 128, 88}},
                   {"valley-plain", "mountain without shaders", 130, 120, 230, 170, {156, 158, 148}},
                   {"valley-plain", "earth without shaders", 150, 450, 350, 560, {141, 118, 81}},
                   {"dusk", "sky", 300, 280, 500, 310, {216, 162, 135}},
                   {"dusk", "lake", 560, 560, 700, 630, {128, 137, 135}},
                   {"town", "paving", 460, 520, 560, 630, {146, 139, 105}}};
    for (const auto& region : regions)
    {
        const Picture scene = PictureOf(region.scene);
        Color sum;
        for (int y = region.top; y < region.bottom; ++y)
            for (int x = region.left; x < region.right; ++x)
            {
                const Color color = scene.At(x, y);
                sum = {sum.r + color.r, sum.g + color.g, sum.b + color.b};
            }
        const int pixels = (region.right - region.left) * (region.bottom - region.top);
        const Color mean = {sum.r / pixels, sum.g / pixels, sum.b / pixels},
                    away = {mean.r - region.mean.r, mean.g - region.mean.g, mean.b - region.mean.b};
        EXPECT_LT(std::max({std::abs(away.r), std::abs(away.g), std::abs(away.b)}), 15)
            << region.scene << ", " << region.what << ": " << mean.r << ' ' << mean.g << ' ' << mean.b;
    }

    // Without shaders, the device lights the ground by its normals.
    const Picture ground = PictureOf("ground"), plain = PictureOf("plain-ground");
    int difference = 0;
    for (int x = 700; x < 900; ++x)
        difference += plain.At(x, 560).g - ground.At(x, 560).g;
    EXPECT_LT(std::abs(difference), 200 * 12);
}

TEST_P(EachScene, IsDrawn)
{
    m_drawings.DrawPart(GetParam(), PARTS, HALF_A_SECOND);
}
