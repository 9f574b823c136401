// Device copies of textures: when they are made, bound, changed and reduced.
#include "Device/Dx9Fixture.h"

namespace
{
constexpr uint32_t TARGET = 0x10000;
constexpr uint32_t RED = 0xFFFF0000, GREEN = 0xFF00FF00;
}

// Calls the module on a device record of its own, with a real device.
class TextureTest : public Dx9Test
{
protected:
    void SetUp() override
    {
        Dx9Test::SetUp();
        g_dx9Core = FakeCore::Callbacks();
        IDirect3D9* root = Dx9BindGetInterface();
        ASSERT_TRUE(root);
        ASSERT_TRUE(Dx9BindAcquire());
        ASSERT_TRUE(Dx9EnumCopyAdapter(0, device.adapter));
        device.d3d = MakeBareDevice(root);
        ASSERT_TRUE(device.d3d);
        device.life.depthFormat = D3DFMT_D24S8;
        device.d3d->GetDisplayMode(0, &device.life.displayMode);
        Dx9TextureRestore(device);
        RecordingDevice::s_calls.clear();
    }
    void TearDown() override
    {
        Dx9BufferReleaseAll(device);
        Dx9TextureReleaseAll(device, true);
        Dx9ReleaseInterface(device.d3d);
        Dx9BindRelease();
        Dx9Test::TearDown();
    }

    void Bind(std::initializer_list<uint32_t> ids, float priority = 1)
    {
        Dx9TextureBindStages(device, std::span(ids.begin(), ids.size()), priority);
    }

    void Touch(std::initializer_list<uint32_t> words)
    {
        struct
        {
            DdiTouchedTextures packet;
            uint32_t words[8];
        } buffer = {};
        buffer.packet.wordCount = static_cast<uint32_t>(words.size());
        std::copy(words.begin(), words.end(), buffer.words);
        Dx9TextureTouchBits(device, buffer.packet);
    }

    uint32_t Skipped(uint32_t id) { return device.textures.byId[id]->skippedLevels; }

    uint32_t PixelOf(uint32_t id, uint32_t x, uint32_t y)
    {
        Dx9TextureSurface read;
        if (Dx9TextureGet(device, id, Dx9TextureUse::READ_BACK, read) != DdiResult::OK)
            return 0;
        D3DLOCKED_RECT locked = {};
        EXPECT_EQ(read.surface->LockRect(&locked, nullptr, D3DLOCK_READONLY), D3D_OK);
        const uint32_t pixel =
            reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(locked.pBits) + static_cast<int>(y) * locked.Pitch)[x];
        read.surface->UnlockRect();
        read.surface->Release();
        return pixel;
    }

    Dx9Device device;
};

TEST_F(TextureTest, StagesAreSetOnlyWhenTheyChange)
{
    for (const uint32_t id : {7u, 9u, 11u})
        AddTexture(id, 8, 8);
    const struct
    {
        std::initializer_list<uint32_t> stages;
        size_t calls;
    } steps[] = {
        {{7, 9}, 2}, {{7, 9}, 0}, {{7, GR_ID_NONE}, 1}, {{7}, 0}, {{11, 9, 7}, 3}, {{11, 9, 7}, 0}, {{}, 3},
    };
    for (const auto& step : steps)
    {
        RecordingDevice::s_calls.clear();
        Bind(step.stages);
        EXPECT_EQ(RecordingDevice::Count("SetTexture"), step.calls) << "step " << &step - steps;
    }

    // A new texture with the id of one that was bound is another texture.
    Bind({7});
    Dx9TextureRelease(device, 7);
    RecordingDevice::s_calls.clear();
    Bind({7});
    EXPECT_EQ(RecordingDevice::Count("SetTexture"), 1u);
    EXPECT_EQ(core.fills[7], 2u);
}

TEST_F(TextureTest, TouchesWhatStillExists)
{
    AddTexture(0, 8, 8);
    AddTexture(32, 8, 8);
    Touch({0x5, 0x1});     // 0, 2 and 32
    EXPECT_TRUE(device.textures.byId[0]);
    EXPECT_TRUE(device.textures.byId[32]);
    EXPECT_FALSE(device.textures.byId[2]);
}

TEST_F(TextureTest, TakesTheFirstFormatThatTheDeviceHas)
{
    AddTexture(1, 8, 8);
    core.textures[1].formats = {IMG_RGB_888, IMG_AL_8, IMG_XRGB_8888, IMG_ARGB_8888};
    AddTexture(2, 100, 100);
    core.textures[2].formats = {IMG_P_8};
    Touch({0x6});
    EXPECT_EQ(device.textures.byId[1]->format, IMG_XRGB_8888);

    // What has no format is a small blank, which changes of the real one don't reach.
    EXPECT_EQ(device.textures.byId[2]->format, IMG_FORMAT_NONE);
    EXPECT_TRUE(device.textures.byId[2]->texture);
    DdiTextureChanged change = {};
    change.texture = 2;
    change.rect = {0, 0, 100, 100};
    Dx9TextureUpdateRect(device, change);
    EXPECT_EQ(core.fills[2], 0u);
}

// Where the processor draws, it would do that for each texel that it reads.
TEST_F(TextureTest, CompressedOnesCanBeUnpackedBeforehand)
{
    constexpr ImgPixelFormat OWN[] = {IMG_DXT1, IMG_DXT5, IMG_DXTN, IMG_ARGB_4444};
    constexpr ImgPixelFormat UNPACKED[] = {IMG_ARGB_8888, IMG_ARGB_8888, IMG_DXTN, IMG_ARGB_4444};
    for (const bool wantsUnpacked : {false, true})
    {
        device.adapter.wantsUnpacked = wantsUnpacked;
        for (uint32_t id = 0; id < std::size(OWN); ++id)
        {
            Dx9TextureRelease(device, id);
            AddTexture(id, 8, 8);
            core.textures[id].formats = {OWN[id]};
            Touch({1u << id});
            EXPECT_EQ(device.textures.byId[id]->format, (wantsUnpacked ? UNPACKED : OWN)[id]) << id;
        }
    }
}

// Everything else makes room for them.
TEST_F(TextureTest, TargetsGetASecondAttempt)
{
    AddTexture(1, 16, 16, 1, TARGET);
    AddTexture(2, 16, 16, 1, TARGET);
    core.textures[2].kind = GrTextureKind::CUBE;
    GfxFailNext(GfxCall::CREATE_TEXTURE, D3DERR_OUTOFVIDEOMEMORY);
    GfxFailNext(GfxCall::CREATE_CUBE_TEXTURE, D3DERR_OUTOFVIDEOMEMORY);
    Touch({0x6});
    EXPECT_TRUE(device.textures.byId[1]->texture);
    EXPECT_TRUE(device.textures.byId[2]->texture);
}

TEST_F(TextureTest, ChangesReachOnlyTheirRectangle)
{
    for (const uint32_t flags : {0u, TARGET})
    {
        const uint32_t id = flags ? 2 : 1;
        AddTexture(id, 16, 16, 1, flags);
        core.textures[id].color = RED;
        Touch({1u << id});
        DdiTextureChanged change = {};
        change.texture = id;
        change.rect = {0, 0, 16, 16};
        Dx9TextureUpdateRect(device, change);
        core.textures[id].color = GREEN;
        change.rect = {-3, 4, 8, 100};     // as much of it as there is
        Dx9TextureUpdateRect(device, change);
        EXPECT_EQ(PixelOf(id, 0, 3), RED);
        EXPECT_EQ(PixelOf(id, 0, 4), GREEN);
        EXPECT_EQ(PixelOf(id, 7, 15), GREEN);
        EXPECT_EQ(PixelOf(id, 8, 15), RED);
    }
}

TEST_F(TextureTest, LeavesOutLevelsAsThePlayerWants)
{
    AddTexture(1, 64, 64, 7);
    AddTexture(2, 64, 64, 7, 0x8);      // one level less
    AddTexture(3, 64, 64, 7, 0x10);     // none
    AddTexture(4, 4, 4, 3);
    AddTexture(5, 64, 64, 2);
    Touch({0x3E});
    Dx9TextureSetLevelReduction(device, 2);
    const uint32_t expected[] = {0, 2, 1, 0, 0, 1};
    for (uint32_t id = 1; id < 6; ++id)
        EXPECT_EQ(Skipped(id), expected[id]) << id;

    // Textures that come later are made that way.
    AddTexture(6, 64, 64, 7);
    Touch({0x40});
    EXPECT_EQ(Skipped(6), 2u);
    Dx9TextureSetLevelReduction(device, 0);
    EXPECT_EQ(Skipped(1), 0u);
}

TEST_F(TextureTest, FitsIntoTheVideoMemory)
{
    // Six textures of 349525 bytes each; the farthest loses its detail first.
    constexpr uint32_t COUNT = 6;
    for (uint32_t id = 0; id < COUNT; ++id)
        AddTexture(id, 256, 256, 9);
    const auto frame = [&](uint32_t count, bool reversed = false)
    {
        ++device.life.frame;
        device.life.frameBytes = 0;
        Touch({(1u << count) - 1});
        for (uint32_t id = 0; id < count; ++id)
            Bind({id}, static_cast<float>(reversed ? COUNT - id : id));
        Dx9TextureManageMemory(device, 0);
    };
    frame(COUNT, true);     // what is far now was near before
    device.life.videoMemory = 1400 * 1024;
    frame(COUNT);
    const uint32_t after[COUNT] = {0, 0, 0, 1, 1, 1};
    for (uint32_t id = 0; id < COUNT; ++id)
        EXPECT_EQ(Skipped(id), after[id]) << id;

    // With room again, detail comes back, but not before the frames were quiet for long.
    device.life.videoMemory = 64u << 20;
    for (int i = 0; i < 600; ++i)
        frame(COUNT);
    EXPECT_EQ(device.textures.reducedFurther, 3u);
    frame(COUNT);
    EXPECT_EQ(Skipped(3), 0u);
    EXPECT_EQ(device.textures.reducedFurther, 2u);

    // When the screen alone nearly fills the memory, textures can't help.
    device.life.videoMemory = 1024 * 1024;
    ++device.life.frame;
    device.life.frameBytes = 0;
    Bind({0});
    Dx9TextureManageMemory(device, 1000 * 1024);
    EXPECT_EQ(Skipped(0), 0u);
}
