// Post-processing on the real layer: the finished frame holds what its formulas say.
#include "Core/TestModel.h"
#include "Device/RecordingDevice.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/PostProc.h"

#include <array>

namespace
{
constexpr uint32_t WIDTH = 128, HEIGHT = 96;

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
}

class PostProcFrame : public testing::Test
{
protected:
    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "0", 0);     // tests already run side by side
        RecordingRoot::Enter();
        device = GrDeviceCreate(GrApi::DIRECT3D_9, 0);
        ASSERT_TRUE(device);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_WIDTH, WIDTH);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_HEIGHT, HEIGHT);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, 2);
        GrDeviceSelectSettingBank(device, GrBank::WINDOWED);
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
        HandleClose(device);
        RecordingRoot::Leave();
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

    void Draw()
    {
        PostProcUpdate(0.01f);
        Array<HGrModel> scene = {upper.get(), lower.get()};
        PostProcRender(scene, nullptr, true, 0);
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

    HGrDevice device = nullptr;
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

    const auto tinted = [](const Color& s)
    {
        const Color tint = {1, 128 / 255.0, 0}, faded = Faded(s, 0.5);
        const double bright = Brightness(s) * Brightness(s);
        const Color full =
            Each([&](size_t i)
                 { return bright * (1 - (1 - faded[i]) * (1 - tint[i])) + (1 - bright) * faded[i] * tint[i]; });
        return Sum(Mix(faded, full, 0.7), Glow(s, 0));
    };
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
