// The graphics core on the real layer: what a game draws is what its window shows.
#include "Core/TestImage.h"
#include "Core/TestModel.h"
#include "Device/SmallScreen.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/PostProc.h"
#include "Graphics/Device/Dx9/Dx9Program.h"
#include "Support/Allocations.h"
#include "Win/Window.h"

#include <random>

namespace
{
#include "Materials/Techniques.inc"

constexpr uint32_t RED = 0xFFFF0000, GREEN = 0xFF00FF00, BLUE = 0xFF0000FF;

// A square of side 2 that faces the camera, with its texture once over it.
Owned<HGrGeoset> MakeSquare()
{
    const float vertices[4][8] = {
        {-1, -1, 0, 0, 0, -1, 0, 1}, {-1, 1, 0, 0, 0, -1, 0, 0}, {1, 1, 0, 0, 0, -1, 1, 0}, {1, -1, 0, 0, 0, -1, 1, 1}};
    const uint16_t indices[] = {0, 1, 2, 0, 2, 3};
    return Owned<HGrGeoset>(
        GrGeosetCreate(4, GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORD0, vertices, 6, indices));
}

// Such a square with a picture in a single layer.
struct PaintedSquare
{
    PaintedSquare(const TestImage& image, uint32_t flags) : texture(GrTextureCreate(image.view))
    {
        const GrMatLayer layer = {texture.get(), GR_OP_REPLACE, flags};
        material.reset(GrMaterialCreate({&layer, 1}));
        model = MakeModel(geoset, material);
    }

    Owned<HGrTexture> texture;
    Owned<HGrMaterial> material;
    Owned<HGrGeoset> geoset = MakeSquare();
    Owned<HGrModel> model;
};
}

class Scene : public SmallScreen
{
protected:
    // Draws the models over blue, and keeps the picture.
    void Draw(std::span<const HGrModel> models)
    {
        size = {GrDeviceGetSetting(device, GR_SET_WIDTH), GrDeviceGetSetting(device, GR_SET_HEIGHT)};
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, BLUE);
        GrDeviceRenderModels(device, models);
        picture.assign(size.width * size.height, 0);
        GrDeviceCaptureBackBuffer(device, IMG_ARGB_8888, size, picture.data());
        GrDeviceEndFrame(device);
    }
    uint32_t At(uint32_t x, uint32_t y) const { return 0xFF000000 | picture[y * size.width + x]; }

    // Each channel may be off by the tolerance.
    void ExpectInTheMiddle(uint32_t color, uint32_t tolerance) const
    {
        const uint32_t shown = At(WIDTH / 2, HEIGHT / 2);
        for (int shift = 0; shift < 24; shift += 8)
            EXPECT_NEAR(shown >> shift & 0xFF, color >> shift & 0xFF, tolerance)
                << std::hex << shown << " instead of " << color;
    }

    DdiSize size = {WIDTH, HEIGHT};
    std::vector<uint32_t> picture;
};

TEST_F(Scene, ShowsTexturedModelsAlsoAfterLosses)
{
    // Red on the left, green on the right.
    const TestImage image({32, 32}, [](uint32_t x, uint32_t) { return x < 16 ? RED : GREEN; });
    const PaintedSquare square(image, 0);
    const HGrModel models[] = {square.model.get()};

    LookAlongZ(100);
    for (int frame = 0; frame < 12; ++frame)
    {
        PlaceModel(square.model, {0, 0, 3});
        if (frame % 4 == 2)
        {
            GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
            Draw(models);
        }
        RecordingDevice::Forget();
        Draw(models);
        EXPECT_EQ(RecordingDevice::s_redundant, std::vector<std::string>());
        EXPECT_EQ(At(WIDTH / 2 - 4, HEIGHT / 2), RED) << frame;
        EXPECT_EQ(At(WIDTH / 2 + 4, HEIGHT / 2), GREEN) << frame;
        EXPECT_EQ(At(2, 2), BLUE) << frame;
        EXPECT_EQ(At(WIDTH - 3, HEIGHT - 3), BLUE) << frame;
    }
    EXPECT_EQ(GrDeviceGetResetCount(device), 3u);
}

TEST_F(Scene, LightsShineOnTextures)
{
    const TestImage image({4, 4}, [](uint32_t, uint32_t) { return 0xFFFF8040; });
    const PaintedSquare square(image, GR_LAYER_LIT);
    const HGrModel models[] = {square.model.get()};
    const Owned<HGrLight> sun(GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 0.5f));
    GrLightSetSecondColor(sun.get(), 0xFF0000FF, 0.25f);
    GrLightSetDirection(sun.get(), {0, 0, 1}, false);

    LookAlongZ(100);
    PlaceModel(square.model, {0, 0, 3});
    Draw(models);
    const uint32_t lit = At(WIDTH / 2, HEIGHT / 2);
    EXPECT_NEAR(lit >> 16 & 0xFF, 0xFF * 0.5, 2);
    EXPECT_NEAR(lit >> 8 & 0xFF, 0x80 * 0.5, 2);
    EXPECT_NEAR(lit & 0xFF, 0x40 * 0.75, 2);

    // From behind only the second colour is left.
    GrLightSetDirection(sun.get(), {0, 0, -1}, false);
    PlaceModel(square.model, {0, 0, 3});
    Draw(models);
    EXPECT_NEAR(At(WIDTH / 2, HEIGHT / 2) & 0xFF, 0x40 * 0.25, 2);
    EXPECT_EQ(At(WIDTH / 2, HEIGHT / 2) & 0xFFFF00, 0u);
}

// Vertices stay on the device as the first material wanted them; the next one may need more.
TEST_F(Scene, EarlierMaterialsDontChangeTheLight)
{
    const float vertices[4][5] = {{-1, -1, 0, 0, 0}, {-1, 1, 0, 0, 0}, {1, 1, 0, 0, 0}, {1, -1, 0, 0, 0}};
    const uint16_t indices[] = {0, 1, 2, 0, 2, 3};
    const TestImage image({4, 4}, 0xFFFF8040);
    const Owned<HGrTexture> texture(GrTextureCreate(image.view));
    const GrMatLayer lit = {texture.get(), GR_OP_REPLACE, GR_LAYER_LIT}, plain = {texture.get()};
    const Owned<HGrMaterial> litMaterial(GrMaterialCreate({&lit, 1})), plainMaterial(GrMaterialCreate({&plain, 1}));
    const Owned<HGrLight> sun(GrLightCreate(GrLightKind::DIRECTIONAL, 0xFFFFFFFF, 0.5f));
    GrLightSetDirection(sun.get(), {0, 0, 1}, false);
    LookAlongZ(100);

    const auto drawLit = [&](bool wasDrawnPlain)
    {
        const Owned<HGrGeoset> square(GrGeosetCreate(4, GR_FVF_POSITION | GR_FVF_TEXCOORD0, vertices, 6, indices));
        for (const auto* material : {&plainMaterial, &litMaterial})
        {
            if (material == &plainMaterial && !wasDrawnPlain)
                continue;
            const Owned<HGrModel> model = MakeModel(square, *material);
            const HGrModel models[] = {model.get()};
            PlaceModel(model, {0, 0, 3});
            Draw(models);
        }
        return At(WIDTH / 2, HEIGHT / 2);
    };
    EXPECT_EQ(drawLit(true), drawLit(false));
}

// Materials of the client's own come with shaders, and with layers for players who want none.
TEST_F(Scene, BuiltInMaterialsHaveLayersToFallBackTo)
{
    const TestImage image({4, 4}, [](uint32_t, uint32_t) { return 0x4000FF00; });
    const Owned<HGrTexture> texture(GrTextureCreate(image.view));
    const HGrTexture textures[] = {texture.get()};
    const Owned<HGrMaterial> material(GrMaterialCreateFromData(RED_OR_LAYER, textures));
    const Owned<HGrGeoset> square = MakeSquare();
    const Owned<HGrModel> model = MakeModel(square, material);
    const HGrModel models[] = {model.get()};
    LookAlongZ(100);
    for (const auto& [quality, color] : {std::pair{3u, RED}, {0u, 0xFF0040BF}})
    {
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, quality);
        PlaceModel(model, {0, 0, 3});
        Draw(models);
        ExpectInTheMiddle(color, 8);
    }
}

// The parts of a material file may contradict each other: that is no caller's mistake.
TEST_F(Scene, APassMayWantBumpsThatItsMaterialLacks)
{
    constexpr size_t PASS_FLAGS = 48;
    std::vector<uint8_t> data(std::begin(MOVED_AND_TINTED), std::end(MOVED_AND_TINTED));
    const auto pass = std::ranges::search(data, std::string_view("PASS"));
    ASSERT_FALSE(pass.empty());
    pass.begin()[PASS_FLAGS + 1] |= DX9_PASS_BUMP >> 8;

    const TestImage image({4, 4}, [](uint32_t, uint32_t) { return GREEN; });
    const Owned<HGrTexture> texture(GrTextureCreate(image.view));
    const Owned<HGrMaterial> material(GrMaterialCreateFromData(data, std::array{texture.get()}, std::array{0u}));
    const Owned<HGrGeoset> square = MakeSquare();
    const Owned<HGrModel> model = MakeModel(square, material);
    LookAlongZ(100);
    PlaceModel(model, {0, 0, 3});
    Draw(std::array{model.get()});
    ExpectInTheMiddle(GREEN, 0);
}

// A frame through the final passes, against what they stand for.
TEST_F(Scene, BrightPlacesGlow)
{
    constexpr float GLOW = 0.5f;
    PostProcEnable();
    PostProcSetBase(PostProcMode::NORMAL, GLOW);
    PostProcUpdate(0.1f);
    std::vector<HGrModel> none;
    for (int frame = 0; frame < 2; ++frame)
    {
        PostProcRender(none, nullptr, true, 0xFF80C040);
        picture.assign(WIDTH * HEIGHT, 0);
        GrDeviceCaptureBackBuffer(device, IMG_ARGB_8888, {WIDTH, HEIGHT}, picture.data());
        GrDeviceEndFrame(device);
        const double scene[3] = {0x80 / 255.0, 0xC0 / 255.0, 0x40 / 255.0};
        const double brightness = 0.2125 * scene[0] + 0.7154 * scene[1] + 0.0721 * scene[2];
        for (int i = 0; i < 3; ++i)
        {
            const double wanted = std::min(1.0, scene[i] * (1 + 2 * (0.98 * GLOW + 0.008) * brightness));
            EXPECT_NEAR((At(WIDTH / 2, HEIGHT / 2) >> (16 - 8 * i) & 0xFF) / 255.0, wanted, 0.02) << "colour " << i;
        }
        EXPECT_EQ(At(0, 0), At(WIDTH - 1, HEIGHT - 1));
    }
    PostProcDisable();
}

// Half way into the fog a picture is half fog. Light that is added to the picture fades instead.
TEST_F(Scene, FogHidesWhatIsFar)
{
    const TestImage image({4, 4}, [](uint32_t, uint32_t) { return 0xFF800000; });
    const Owned<HGrTexture> texture(GrTextureCreate(image.view));
    const Owned<HGrGeoset> square = MakeSquare();
    GrDeviceSetFog(device, 0xFF008000, 0, 6);
    LookAlongZ(100);
    for (const auto& [operation, color] : {std::pair{GR_OP_REPLACE, 0xFF404000u}, {GR_OP_ADD, 0xFF4000FFu}})
    {
        const GrMatLayer layer = {texture.get(), operation};
        const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}));
        const Owned<HGrModel> model = MakeModel(square, material);
        const HGrModel models[] = {model.get()};
        PlaceModel(model, {0, 0, 3});
        Draw(models);
        ExpectInTheMiddle(color, 2);
    }
}

TEST_F(Scene, ClipPlanesCutModels)
{
    const TestImage image({4, 4}, [](uint32_t, uint32_t) { return RED; });
    const PaintedSquare square(image, 0);
    const HGrModel models[] = {square.model.get()};
    LookAlongZ(100);
    PlaceModel(square.model, {0, 0, 3});
    const GrPlane right = {1, 0, 0, 0}, below = {0, -1, 0, 0};
    for (const auto& [plane, x, y] : {std::tuple{right, 1, 0}, {below, 0, 1}})
    {
        GrDeviceSetClipPlanes(device, {&plane, 1});
        Draw(models);
        const auto at = [&](int side) {
            return At(static_cast<uint32_t>(WIDTH / 2 + 6 * side * x),
                      static_cast<uint32_t>(HEIGHT / 2 + 6 * side * y));
        };
        EXPECT_EQ(at(1), RED);
        EXPECT_EQ(at(-1), BLUE);
    }
    GrDeviceSetClipPlanes(device, {});
    Draw(models);
    EXPECT_EQ(At(WIDTH / 2 - 6, HEIGHT / 2), RED);
}

// On a real display, with a window manager.
class DISABLED_SceneOnDisplay : public Scene
{
protected:
    void SetUp() override
    {
        Scene::SetUp();
        window = GrDeviceGetWindow(device);
    }

    void DispatchMessages()
    {
        for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
            DispatchMessage(&message);
    }

    void ChangeSomething(uint32_t kind, uint32_t by, std::span<const HGrModel> models, HGrTexture target)
    {
        const auto place = static_cast<int>(by % 200), side = static_cast<int>(100 + by % 301);
        switch (kind)
        {
        case 0:
            SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
            break;
        case 1:
            MoveWindow(window, place, place / 2, side, 400 - side / 2, TRUE);
            break;
        case 2:
            ShowWindow(window, SW_MINIMIZE);
            if (by % 2)
                GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
            Draw(models);
            Draw(models);
            ShowWindow(window, SW_RESTORE);
            break;
        case 3:
            GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
            Draw(models);
            break;
        case 4:
            GrDeviceSetRenderTarget(device, target, 1);
            GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, GREEN);
            GrDeviceSetRenderTarget(device, nullptr, 1);
            break;
        default:
            GrDeviceReset(device);
            break;
        }
    }

    // What the process holds while the window is as it always is here.
    size_t AllocatedAtRest(std::span<const HGrModel> models)
    {
        if (GrDeviceGetSettingBank(device) != GrBank::WINDOWED)
            SendMessage(window, WM_SYSCOMMAND, SC_KEYMENU, ALT_ENTER);
        MoveWindow(window, 0, 0, 300, 300, TRUE);
        DispatchMessages();
        Draw(models);
        return AllocatedBytes();
    }

    static constexpr LPARAM ALT_ENTER = 13;
    HWND window = 0;
};

// Whatever the user does to the window, and whenever the driver loses the device, the next picture is right, and nothing
// is left behind.
TEST_F(DISABLED_SceneOnDisplay, HundredsOfChangesWhileDrawing)
{
    constexpr uint32_t CHANGES = 200, WARM = 50;
    const TestImage image({32, 32}, [](uint32_t x, uint32_t) { return x < 16 ? RED : GREEN; });
    const Owned<HGrTexture> target(GrTextureCreateRenderTarget({256, 256}, false));
    const PaintedSquare square(image, 0);
    const HGrModel models[] = {square.model.get()};

    std::mt19937 random(1);
    size_t before = 0;
    for (uint32_t i = 0; i < CHANGES; ++i)
    {
        LookAlongZ(100);
        PlaceModel(square.model, {0, 0, 3});
        RecordingDevice::Forget();
        const uint32_t kind = random() % 6;
        ChangeSomething(kind, random(), models, target.get());
        DispatchMessages();
        LookAlongZ(100);
        PlaceModel(square.model, {0, 0, 3});
        Draw(models);
        const uint32_t x = size.width / 2, y = size.height / 2, beside = size.height / 8;
        ASSERT_TRUE(At(x - beside, y) == RED && At(x + beside, y) == GREEN && At(2, 2) == BLUE &&
                    At(size.width - 3, size.height - 3) == BLUE)
            << "change " << i << ", of kind " << kind;
        if (i == WARM)
            before = AllocatedAtRest(models);
    }
    constexpr size_t NOISE = 128 * 1024;
    EXPECT_LT(AllocatedAtRest(models), before + NOISE);
}
