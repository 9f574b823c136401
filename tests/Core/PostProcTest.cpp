#include "TestModel.h"

#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/PostProc.h"

namespace
{
constexpr uint32_t ENOUGH_MEMORY = 0x4000000;

// A device on which post-processing is enabled. It has an empty scene.
class Screen : public TestDevice
{
public:
    explicit Screen(uint32_t caps = DDI_CAP_TARGETS | DDI_CAP_ANY_SIZE)
    {
        const auto bank = static_cast<uint32_t>(GrBank::WINDOWED);
        const uint32_t id = GrDeviceGetDefaultId();
        layer.Callbacks()->deviceSetSetting(id, bank, GR_SET_CAPS, caps, false);
        layer.Callbacks()->deviceSetSetting(id, bank, GR_SET_VIDEO_MEMORY, ENOUGH_MEMORY, false);
        GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, 2);
    }
    ~Screen() { PostProcDisable(); }

    // What was drawn where: a letter for each target that was selected, and a dot for each full-screen pass.
    std::string Render()
    {
        layer.Take();
        scene.clear();
        PostProcRender(scene, nullptr, true, 0);
        std::string drawn;
        for (const DdiRecorder::Packet& packet : layer.Take())
            if (const auto* target = packet.As<DdiRenderTarget>())
                drawn += NameOf(target->texture);
            else if (packet.Op() == DdiOp::DRAW_GEOSET)
                drawn += '.';
            else if (packet.Op() == DdiOp::COPY_BACK_BUFFER)
                drawn += 'c';
        return drawn;
    }

    std::vector<HGrModel> scene;

private:
    static char NameOf(uint32_t texture)
    {
        if (texture == GR_ID_NONE)
            return 'B';
        for (uint32_t target : {1, 2, 3})
            if (PostProcGetTexture(target) && GrTextureGetId(PostProcGetTexture(target)) == texture)
                return static_cast<char>('0' + target);
        return '?';
    }
};
}

TEST(PostProc, BlursTheSceneAndAddsItToThePicture)
{
    Screen screen;
    EXPECT_FALSE(PostProcGetTexture(POSTPROC_SCENE));
    PostProcEnable();
    EXPECT_TRUE(PostProcGetTexture(POSTPROC_SCENE));
    PostProcUpdate(0.1f);
    EXPECT_EQ(screen.Render(), "") << "nothing to do";

    PostProcSetBase(PostProcMode::NORMAL, 0.5f);
    PostProcUpdate(0.1f);
    EXPECT_EQ(screen.Render(), "31.2.1.2.1.B.");

    // The frame before is blended over the new one, which is copied then.
    PostProcFadeIn(1);
    PostProcSetPairTarget(0.5f, 1.1f);
    PostProcUpdate(0.1f);
    EXPECT_EQ(screen.Render(), ".c1.2.1.2.1.B.");

    // Gone at once, also while it was still coming.

    PostProcFadeOut(0);
    PostProcUpdate(0.1f);
    EXPECT_EQ(screen.Render(), "31.2.1.2.1.B.");
    GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, 0);
    EXPECT_EQ(screen.Render(), ".") << "only the square that brightens";
}

TEST(PostProc, BrightensThePictureWhereTheDeviceCantDoMore)
{
    Screen screen(DDI_CAP_TARGETS);
    PostProcEnable();
    EXPECT_TRUE(PostProcIsEnabled());
    EXPECT_FALSE(PostProcGetTexture(POSTPROC_SCENE));
    PostProcSetBase(PostProcMode::SCREEN, 0.5f);
    PostProcUpdate(0);
    screen.layer.Take();
    PostProcRender(screen.scene, nullptr, true, 0);
    ASSERT_EQ(screen.scene.size(), 1u);
    const auto draws = screen.layer.Take(DdiOp::DRAW_GEOSET);
    ASSERT_EQ(draws.size(), 1u);
    EXPECT_EQ(draws[0].Draw().color, 143 * 0x01010101u);
}

TEST(PostProc, GivesUpTargetsThatTheDeviceRefuses)
{
    Screen screen;
    size_t tries = 0;
    screen.layer.answer = [&](uint32_t, const DdiPacket& packet)
    {
        const bool isTarget = packet.op == DdiOp::RENDER_TARGET && DdiAs<DdiRenderTarget>(packet).texture != GR_ID_NONE;
        tries += isTarget;
        return isTarget ? DdiResult::FAILED : DdiResult::OK;
    };
    PostProcEnable();
    EXPECT_FALSE(PostProcGetTexture(POSTPROC_SCENE));
    PostProcSetBase(PostProcMode::NORMAL, 0.5f);
    PostProcUpdate(0.1f);
    const size_t before = tries;
    EXPECT_EQ(screen.Render(), ".");
    EXPECT_EQ(tries, before) << "until it is enabled again";
}

// Else the memory that the device lacks would stay taken.
TEST(PostProc, TargetsThatFailLaterGiveTheirTexturesBack)
{
    Screen screen;
    PostProcEnable();
    PostProcSetBase(PostProcMode::NORMAL, 0.5f);
    PostProcUpdate(0.1f);
    EXPECT_EQ(screen.Render(), "31.2.1.2.1.B.");
    const uint32_t scene = GrTextureGetId(PostProcGetTexture(POSTPROC_SCENE));

    screen.layer.answer = [](uint32_t, const DdiPacket& packet)
    {
        const bool isTarget = packet.op == DdiOp::RENDER_TARGET && DdiAs<DdiRenderTarget>(packet).texture != GR_ID_NONE;
        return isTarget ? DdiResult::OUT_OF_VIDEO_MEMORY : DdiResult::OK;
    };
    GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_WIDTH, 1600);
    screen.Render();
    EXPECT_FALSE(GrIdExists(GR_ID_TEXTURE, scene));
}
