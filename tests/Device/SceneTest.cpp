// The graphics core on the real layer: what a game draws is what its window shows.
#include "Core/TestImage.h"
#include "Core/TestModel.h"
#include "Device/RecordingDevice.h"
#include "Win/Direct3DFaults.h"

namespace
{
constexpr uint32_t WIDTH = 128, HEIGHT = 96;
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
}

class Scene : public testing::Test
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
        GrDeviceSelectSettingBank(device, GrBank::WINDOWED);
        ASSERT_TRUE(GrDeviceApplySettings(device));
    }
    void TearDown() override
    {
        HandleClose(device);
        GfxFailNothing();
        RecordingRoot::Leave();
    }

    // Draws the models over blue, and keeps the picture.
    void Draw(std::span<const HGrModel> models)
    {
        GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, BLUE);
        GrDeviceRenderModels(device, models);
        picture.assign(WIDTH * HEIGHT, 0);
        GrDeviceCaptureBackBuffer(device, IMG_ARGB_8888, {WIDTH, HEIGHT}, picture.data());
        GrDeviceEndFrame(device);
    }
    uint32_t At(uint32_t x, uint32_t y) const { return 0xFF000000 | picture[y * WIDTH + x]; }

    HGrDevice device = nullptr;
    std::vector<uint32_t> picture;
};

TEST_F(Scene, ShowsTexturedModelsAlsoAfterLosses)
{
    // Red on the left, green on the right.
    const TestImage image({32, 32}, [](uint32_t x, uint32_t) { return x < 16 ? RED : GREEN; });
    const Owned<HGrTexture> texture(GrTextureCreate(image.view));
    const GrMatLayer layer = {texture.get()};
    const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}));
    const Owned<HGrGeoset> square = MakeSquare();
    const Owned<HGrModel> model = MakeModel(square, material);
    const HGrModel models[] = {model.get()};

    LookAlongZ(100);
    for (int frame = 0; frame < 12; ++frame)
    {
        PlaceModel(model, {0, 0, 3});
        if (frame % 4 == 2)
        {
            GfxFailNext(GfxCall::PRESENT, D3DERR_DEVICELOST);
            Draw(models);
        }
        Draw(models);
        EXPECT_EQ(At(WIDTH / 2 - 4, HEIGHT / 2), RED) << frame;
        EXPECT_EQ(At(WIDTH / 2 + 4, HEIGHT / 2), GREEN) << frame;
        EXPECT_EQ(At(2, 2), BLUE) << frame;
        EXPECT_EQ(At(WIDTH - 3, HEIGHT - 3), BLUE) << frame;
    }
    EXPECT_EQ(GrDeviceGetResetCount(device), 3u);
}
