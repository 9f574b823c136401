// Post-processing on the real layer: the finished frame holds what its formulas say. Plain colours tell what the effects
// do to a colour; a picture, worked out pixel by pixel, tells that each pass looks at the right places.
#include "Core/TestModel.h"
#include "Device/SmallScreen.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/PostProc.h"

#include <array>
#include <cmath>

namespace
{
using Color = std::array<double, 3>;

template <typename F>
Color Each(F&& f)
{
    return {f(size_t(0)), f(size_t(1)), f(size_t(2))};
}
Color Clamped(const Color& c)
{
    return Each([&](size_t i) { return std::clamp(c[i], 0.0, 1.0); });
}
double Brightness(const Color& c)
{
    return 0.2125 * c[0] + 0.7154 * c[1] + 0.0721 * c[2];
}
Color Mix(const Color& a, const Color& b, double t)
{
    return Each([&](size_t i) { return a[i] + (b[i] - a[i]) * t; });
}
double Amount(double value)
{
    return 0.98 * value + 0.008;
}

// The scene is one colour far around, so that its blurred picture is too.
Color Glow(const Color& scene, double level)
{
    return Each([&](size_t i) { return 2 * Amount(level) * scene[i] * Brightness(scene); });
}
Color Faded(const Color& scene, double saturation)
{
    const double grey = Brightness(scene);
    return Mix({grey, grey, grey}, scene, Amount(saturation));
}
Color Sum(const Color& a, const Color& b)
{
    return Clamped(Each([&](size_t i) { return a[i] + b[i]; }));
}

// The look of a tint, before the glow.
Color Tinted(const Color& scene, const Color& tint, double amount, double saturation)
{
    const Color faded = Faded(scene, saturation);
    const double bright = Brightness(scene) * Brightness(scene);
    const Color full = Each(
        [&](size_t i) { return bright * (1 - (1 - faded[i]) * (1 - tint[i])) + (1 - bright) * faded[i] * tint[i]; });
    return Mix(faded, full, amount);
}

// A picture as a device holds and samples it: 8 bits a channel, from (0, 0) at its upper left to (1, 1).
struct Image
{
    uint32_t width, height;
    std::vector<Color> pixels = std::vector<Color>(size_t(width) * height);

    // The colour of each pixel, by where its corner lies.
    template <typename F>
    static Image Draw(uint32_t width, uint32_t height, F&& colorAt)
    {
        Image image = {width, height};
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
            {
                const Color color = Clamped(colorAt(double(x) / width, double(y) / height));
                image.pixels[y * width + x] = Each([&](size_t i) { return std::round(color[i] * 255) / 255; });
            }
        return image;
    }

    Color At(double x, double y) const { return Sample(x + 0.5 / width, y + 0.5 / height); }     // by its corner
    Color Sample(double u, double v) const
    {
        const double x = u * width - 0.5, y = v * height - 0.5;
        const auto at = [&](double column, double row)
        {
            const auto cx = static_cast<size_t>(std::clamp(column, 0.0, width - 1.0));
            return pixels[static_cast<size_t>(std::clamp(row, 0.0, height - 1.0)) * width + cx];
        };
        const double left = std::floor(x), top = std::floor(y);
        return Mix(Mix(at(left, top), at(left + 1, top), x - left),
                   Mix(at(left, top + 1), at(left + 1, top + 1), x - left), y - top);
    }
};

// A quarter of the size, weighted by brightness, then blurred twice in both directions.
Image Blurred(const Image& scene)
{
    const double dx = 1.0 / scene.width, dy = 1.0 / scene.height;
    Image image = Image::Draw(scene.width / 4, scene.height / 4,
                              [&](double x, double y)
                              {
                                  Color mean = {};
                                  for (const double row : {1, 3})
                                      for (const double column : {1, 3})
                                      {
                                          const Color c = scene.Sample(x + column * dx, y + row * dy);
                                          mean = Each([&](size_t i) { return mean[i] + c[i] / 4; });
                                      }
                                  return Each([&](size_t i) { return mean[i] * Brightness(mean); });
                              });

    constexpr struct
    {
        double place, weight;
    } TAPS[] = {{-2.247664, 0.1479136}, {-0.444672, 0.4874275}, {1.339244, 0.3280261}, {3, 0.03663285}};
    const double texelX = 1.0 / image.width, texelY = 1.0 / image.height;
    for (const bool isAcross : {true, false, true, false})
        image = Image::Draw(image.width, image.height,
                            [&](double x, double y)
                            {
                                Color sum = {};
                                for (const auto& tap : TAPS)
                                {
                                    const Color c = image.Sample(x + texelX * (0.5 + (isAcross ? tap.place : 0)),
                                                                 y + texelY * (0.5 + (isAcross ? 0 : tap.place)));
                                    sum = Each([&](size_t i) { return sum[i] + c[i] * tap.weight; });
                                }
                                return sum;
                            });
    return image;
}
}

class PostProcFrame : public SmallScreen
{
protected:
    void SetUp() override
    {
        ASSERT_NO_FATAL_FAILURE(SmallScreen::SetUp());
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, 2);
        ASSERT_TRUE(GrDeviceApplySettings(device));
        PostProcEnable();
        ASSERT_TRUE(PostProcGetTexture(POSTPROC_SCENE)) << "the device has no effects";

        // Orange above, blue below.
        upper = MakeHalf({0, 0.5f, 1, 1}, 0xFFC08020);
        lower = MakeHalf({0, 0, 1, 0.5f}, 0xFF2040A0);
    }
    void TearDown() override
    {
        PostProcDisable();
        upper.reset();
        lower.reset();
        SmallScreen::TearDown();
    }

    static Owned<HGrModel> MakeHalf(const Rect& rect, uint32_t argb)
    {
        const Owned<HGrMaterial> material(GrBuildColorMaterialEx(argb, GR_MATERIAL_TWO_SIDED, 0));
        Owned<HGrModel> model(GrBuildQuadModel(rect, GrBuildTexture::ONCE, 0.5f, material.get()));
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransOrtho(GR_TRANS_PROJECTION, {0, 0, 1, 1}, 1);
        PlaceModel(model, {});
        return model;
    }

    void Draw(bool hasOverlay = false)
    {
        PostProcUpdate(0.01f);
        std::vector<HGrModel> scene = {upper.get(), lower.get()};
        const std::vector<HGrModel> overlay = {lower.get()};     // nothing of it comes last
        PostProcRender(scene, hasOverlay ? &overlay : nullptr, true, 0);
        Capture();
    }

    void Capture()
    {
        picture.assign(WIDTH * HEIGHT, 0);
        GrDeviceCaptureBackBuffer(device, IMG_ARGB_8888, {WIDTH, HEIGHT}, picture.data());
        GrDeviceEndFrame(device);
    }

    // Both halves, far from their border.
    template <typename Formula>
    void Expect(const char* name, Formula&& formula)
    {
        const struct
        {
            uint32_t y;
            Color scene;
        } halves[] = {{6, m_orange}, {HEIGHT - 7, m_blue}};
        for (const auto& half : halves)
        {
            const Color expected = formula(half.scene);
            const uint32_t pixel = picture[half.y * WIDTH + WIDTH / 3];
            for (size_t i = 0; i < 3; ++i)
                EXPECT_NEAR(pixel >> (16 - 8 * i) & 0xFF, 255 * expected[i], 3)
                    << name << " at " << half.y << ", " << i;
        }
    }

    // The last frame.
    Image Shown() const
    {
        Image image = {WIDTH, HEIGHT};
        std::transform(picture.begin(), picture.end(), image.pixels.begin(),
                       [](uint32_t pixel)
                       { return Each([&](size_t i) { return (pixel >> (16 - 8 * i) & 0xFF) / 255.0; }); });
        return image;
    }

    enum class Picture
    {
        SMOOTH,
        EDGES
    };

    // Fills the screen, and answers what it shows without effects.
    Image ShowPicture(Picture kind)
    {
        std::vector<uint32_t> texels(WIDTH * WIDTH);     // the screen shows its upper part
        const auto wave = [](uint32_t place)
        { return static_cast<uint32_t>(127.5 + 127.5 * std::cos(2 * M_PI * place / WIDTH)); };
        for (uint32_t i = 0; i < texels.size(); ++i)
        {
            const uint32_t x = i % WIDTH, y = i / WIDTH;
            const uint32_t green = kind == Picture::EDGES ? (x / 16 + y / 12) % 2 * 0xFF : wave(x + y);
            texels[i] = 0xFF000000 | wave(x) << 16 | green << 8 | wave(y);
        }
        auto* level = reinterpret_cast<uint8_t*>(texels.data());
        const Owned<HGrTexture> texture(GrTextureCreate({&level, nullptr, IMG_ARGB_8888, {WIDTH, WIDTH}, 1, nullptr}));
        const GrMatLayer layer = {texture.get()};
        const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_TWO_SIDED));
        upper.reset(GrBuildQuadModel({0, 1 - float{WIDTH} / HEIGHT, 1, 1}, GrBuildTexture::ONCE, 0.5f, material.get()));
        lower.reset(GrBuildQuadModel({0, 0, 0, 0}, GrBuildTexture::ONCE, 0.5f, material.get()));
        PlaceModel(upper, {});
        PlaceModel(lower, {});

        const std::vector<HGrModel> scene = {upper.get(), lower.get()};
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, 0);
        GrDeviceRenderModels(device, scene);
        Capture();
        return Shown();
    }

    template <typename F>
    void ExpectPicture(const char* name, F&& colorAt)
    {
        const Image expected = Image::Draw(WIDTH, HEIGHT, colorAt), shown = Shown();
        double worst = 0;
        size_t where = 0;
        for (size_t i = 0; i < shown.pixels.size(); ++i)
            for (size_t c = 0; c < 3; ++c)
            {
                const double error = std::fabs(shown.pixels[i][c] - expected.pixels[i][c]) * 255;
                if (error > worst)
                {
                    worst = error;
                    where = i;
                }
            }
        EXPECT_LE(worst, 3) << name << " at (" << where % WIDTH << ", " << where / WIDTH << ")";
    }

    // As the block format of plain textures holds them.
    void LearnColors()
    {
        Draw();
        const auto read = [&](uint32_t y)
        {
            const uint32_t pixel = picture[y * WIDTH + WIDTH / 3];
            return Each([&](size_t i) { return (pixel >> (16 - 8 * i) & 0xFF) / 255.0; });
        };
        m_orange = read(6);
        m_blue = read(HEIGHT - 7);
        EXPECT_NEAR(m_orange[0], 0.75, 0.05);
        EXPECT_NEAR(m_blue[2], 0.63, 0.05);
    }

    Owned<HGrModel> upper, lower;
    std::vector<uint32_t> picture;

private:
    Color m_orange, m_blue;
};

TEST_F(PostProcFrame, HoldsWhatTheEffectsSay)
{
    LearnColors();

    PostProcSetBase(PostProcMode::NORMAL, 0.4f);
    Draw();
    Expect("glow", [](const Color& s) { return Sum(s, Glow(s, 0.4)); });

    PostProcSetBase(PostProcMode::SCREEN, 0.4f);
    Draw();
    Expect("screen",
           [](const Color& s) { return Each([&](size_t i) { return 1 - (1 - s[i]) * (1 - Glow(s, 0.4)[i]); }); });

    PostProcSetBase(PostProcMode::NORMAL, 0);
    PostProcSetBaseTint(0xFFFFFFFF, 0, 0.25f);
    Draw();
    Expect("saturation", [](const Color& s) { return Sum(Faded(s, 0.25), Glow(s, 0)); });

    const auto tinted = [](const Color& s) { return Sum(Tinted(s, {1, 128 / 255.0, 0}, 0.7, 0.5), Glow(s, 0)); };
    PostProcSetBaseTint(0xFFFF8000, 0.7f, 0.5f);
    Draw();
    Expect("tint", tinted);

    // Waves move places about, but the middle of a plain colour stays what it is.
    PostProcFadeIn(0);
    PostProcSetVectorTarget(0.02f, 3, 1);
    for (int i = 0; i < 5; ++i)
        Draw();
    Expect("waves", tinted);
}

TEST_F(PostProcFrame, KeepsALittleOfThePictureBefore)
{
    LearnColors();
    PostProcFadeIn(0);
    PostProcSetPairTarget(0.5f, 1);
    Draw();
    Draw();
    Expect("the same scene", [](const Color& s) { return s; });

    // Black now; half of the picture stays with each frame.
    const Owned<HGrMaterial> black(GrBuildColorMaterialEx(0xFF000000, GR_MATERIAL_TWO_SIDED, 0));
    GrModelSetMaterialAll(upper.get(), black.get());
    GrModelSetMaterialAll(lower.get(), black.get());
    Draw();
    Expect("after one frame", [](const Color& s) { return Each([&](size_t i) { return s[i] / 2; }); });
    Draw();
    Expect("after two", [](const Color& s) { return Each([&](size_t i) { return s[i] / 4; }); });
}

// What a glow adds to the picture.
class GlowOf
{
public:
    explicit GlowOf(const Image& scene) : m_blurred(Blurred(scene)) {}
    Color At(double x, double y, double level) const
    {
        const Color c = m_blurred.Sample(x + 0.125 / WIDTH, y + 0.125 / HEIGHT);
        return Each([&](size_t i) { return 2 * Amount(level) * c[i]; });
    }

private:
    Image m_blurred;
};

// Where the waves move a place of the picture to.
Vec2 MovedByWaves(double x, double y, double amplitude, double frequency, double phase)
{
    const double dx = x - 0.5, dy = y - 0.5, root = std::sqrt(2.0), distance = std::hypot(dx, dy);
    const auto wave = [&](double place) { return amplitude * std::sin(frequency * M_PI * place + phase); };
    const double around = distance > 0 ? wave(distance) / distance : 0;
    const double rising = root * wave(root * (dx + dy)), falling = root * wave(root * (dy - dx));
    const auto edge = [](double place) { return std::min(10 * std::min(place, 1 - place), 1.0); };
    const double strength = edge(x) * edge(y) / 3;
    return {static_cast<float>(x + strength * (dx * around + rising - falling)),
            static_cast<float>(y + strength * (dy * around + rising + falling))};
}

TEST_F(PostProcFrame, LooksAtTheRightPlaces)
{
    const Image scene = ShowPicture(Picture::EDGES);
    const GlowOf glow(scene);

    PostProcSetBase(PostProcMode::NORMAL, 0.4f);
    Draw();
    ExpectPicture("glow", [&](double x, double y) { return Sum(scene.At(x, y), glow.At(x, y, 0.4)); });

    PostProcSetBase(PostProcMode::SCREEN, 0.4f);
    Draw();
    ExpectPicture("screen",
                  [&](double x, double y)
                  {
                      const Color s = scene.At(x, y), light = glow.At(x, y, 0.4);
                      return Each([&](size_t i) { return 1 - (1 - s[i]) * (1 - light[i]); });
                  });

    PostProcSetBase(PostProcMode::NORMAL, 0.4f);
    PostProcSetBaseTint(0xFFFFFFFF, 0, 0.25f);
    Draw();
    ExpectPicture("saturation",
                  [&](double x, double y) { return Sum(Faded(scene.At(x, y), 0.25), glow.At(x, y, 0.4)); });

    PostProcSetBaseTint(0xFFFF8000, 0.7f, 0.5f);
    Draw();
    ExpectPicture("tint",
                  [&](double x, double y) {
                      return Sum(Tinted(scene.At(x, y), {1, 128 / 255.0, 0}, 0.7, 0.5), glow.At(x, y, 0.4));
                  });

    // An overlay makes the scene go through its target, and come back as it was.
    PostProcReset();
    Draw(true);
    ExpectPicture("copy", [&](double x, double y) { return scene.At(x, y); });
}

TEST_F(PostProcFrame, WavesMoveThePicture)
{
    // After 50 seconds the waves start in the middle with half a turn, so that the picture isn't torn there.
    constexpr float AMPLITUDE = 0.03f, FREQUENCY = 3, SPEED = 3.1415927f / 50;
    const Image scene = ShowPicture(Picture::SMOOTH);
    const GlowOf glow(scene);
    PostProcSetBase(PostProcMode::NORMAL, 0.4f);
    PostProcFadeIn(0);
    PostProcSetVectorTarget(AMPLITUDE, FREQUENCY, SPEED);
    for (int i = 0; i < 5; ++i)
        PostProcUpdate(10);     // until it has its full strength
    Draw();
    ExpectPicture("waves",
                  [&](double x, double y)
                  {
                      // Found step by step: the place that is moved here.
                      double fromX = x, fromY = y;
                      for (int i = 0; i < 20; ++i)
                      {
                          const Vec2 moved = MovedByWaves(fromX, fromY, AMPLITUDE, FREQUENCY, SPEED * 50);
                          fromX += x - moved.x;
                          fromY += y - moved.y;
                      }
                      return Sum(Faded(scene.At(fromX, fromY), 1), glow.At(fromX, fromY, 0.4));
                  });
}

TEST_F(PostProcFrame, BlendsThePictureBeforeOverTheNewOne)
{
    const Image scene = ShowPicture(Picture::EDGES);
    PostProcFadeIn(0);
    PostProcSetPairTarget(0.5f, 1);
    for (int i = 0; i < 10; ++i)
        Draw();
    ExpectPicture("a still picture stays sharp", [&](double x, double y) { return scene.At(x, y); });

    // Half as large again, from the middle.
    PostProcFadeOut(0);
    Draw();
    PostProcFadeIn(0);
    PostProcSetPairTarget(0.5f, 1.5f);
    Draw();
    const Image before = Shown(), next = ShowPicture(Picture::SMOOTH);
    Draw();
    ExpectPicture("zoom",
                  [&](double x, double y)
                  {
                      const auto zoomed = [](double place) { return place / 2 + 0.25; };
                      const Color old = before.Sample(zoomed(x + 0.5 / WIDTH), zoomed(y + 0.5 / HEIGHT));
                      return Mix(next.At(x, y), old, 0.5);
                  });
}

TEST_F(PostProcFrame, GetsBrighterWithoutShaders)
{
    const Image scene = ShowPicture(Picture::EDGES);
    GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, 0);
    PostProcSetBase(PostProcMode::NORMAL, 1);
    Draw();
    ExpectPicture("bright",
                  [&](double x, double y)
                  {
                      const Color s = scene.At(x, y);
                      return Each([&](size_t i) { return 2 * 191 / 255.0 * s[i]; });
                  });
}

// Another size needs other targets, and with smooth edges the scene is drawn to the screen before it is taken from there.
TEST_F(PostProcFrame, FollowsTheScreen)
{
    PostProcSetBase(PostProcMode::NORMAL, 0.4f);
    PostProcUpdate(0.01f);
    const auto apply = [&](GrSetting setting, uint32_t value)
    {
        GrDeviceSetSetting(device, GrBank::WINDOWED, setting, value);
        ASSERT_TRUE(GrDeviceApplySettings(device));
        ASSERT_EQ(GrDeviceGetSetting(device, setting), value);
        std::vector<HGrModel> scene = {upper.get()};
        PostProcRender(scene, nullptr, true, 0);
        EXPECT_EQ(scene.size(), 1u) << "the effects were given up";
        GrDeviceEndFrame(device);
    };
    apply(GR_SET_WIDTH, WIDTH / 2);
    apply(GR_SET_WIDTH, WIDTH);
    apply(GR_SET_MULTISAMPLE, 4);

    const Image scene = ShowPicture(Picture::EDGES);
    const GlowOf glow(scene);
    Draw();
    ExpectPicture("glow", [&](double x, double y) { return Sum(scene.At(x, y), glow.At(x, y, 0.4)); });
}
