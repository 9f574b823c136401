// Cloth, clouds, lightning, streaks and the final frame together, as a game has them.
#include "TestModel.h"

#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrCloth.h"
#include "Graphics/Core/GrCloud.h"
#include "Graphics/Core/GrLightning.h"
#include "Graphics/Core/GrStreak.h"
#include "Graphics/Core/PostProc.h"
#include "Support/Allocations.h"

#include <cmath>

// A model would make room for all bones up to that one, or for none at all.
TEST(GrEffect, ImpossibleBonesAreRefused)
{
    const TestDevice device;
    for (const uint32_t bone : {GR_MOST_BONES, ~0u})
    {
        EXPECT_FALSE(Owned<HGrCloud>(GrCloudCreate({.bone = bone, .lifetime = {1, 1}})));
        EXPECT_FALSE(Owned<HGrLightning>(GrLightningCreate({.bone = bone})));
        EXPECT_FALSE(Owned<HGrStreak>(GrStreakCreate(bone)));
    }
}

#ifdef __SANITIZE_ADDRESS__
// Maps may have thousands, each of which breaks out when the one before has ended.
TEST(GrEffect, WhatHasEndedLeavesItsMemoryToOthers)
{
    constexpr size_t MANY = 32, MOST_BYTES = 2 << 20;
    const TestDevice device;
    const size_t before = AllocatedBytes();
    std::vector<Owned<HGrGeoset>> effects;
    for (size_t i = 0; i < MANY; ++i)
    {
        const HGrCloud cloud = GrCloudCreate({.lifetime = {0.1f, 0.1f}});
        effects.emplace_back(cloud);
        GrCloudAddEmitter(cloud, {.interval = 1e-5f});
        GrCloudSetFrames(cloud, {.columns = 256, .rows = 256, .count = 0x10000});
        const HGrLightning lightning = GrLightningCreate({.lifetime = {0.1f, 0.1f}, .segments = 10'000});
        effects.emplace_back(lightning);
        GrLightningAddSource(lightning, {});
        GrLightningAddTarget(lightning, {.position = {1, 0, 0}});

        constexpr uint32_t ON[] = {1}, OFF[] = {0};
        EXPECT_TRUE(GrCloudUpdate(cloud, 0.05f, ON));
        EXPECT_FALSE(GrCloudUpdate(cloud, 1, OFF));
        EXPECT_TRUE(GrLightningUpdate(lightning, 1, 1, 1));
        EXPECT_FALSE(GrLightningUpdate(lightning, 1, 0, 0));
    }
    EXPECT_LT(AllocatedBytes(), before + MOST_BYTES);
}

TEST(GrEffect, ASteadyFrameAllocatesNothing)
{
    TestDevice device;
    device.layer.keepsPackets = false;
    const uint32_t id = GrDeviceGetDefaultId();
    const auto set = [&](GrSetting setting, uint32_t value)
    { device.layer.Callbacks()->deviceSetSetting(id, static_cast<uint32_t>(GrBank::WINDOWED), setting, value, false); };
    set(GR_SET_CAPS, DDI_CAP_TARGETS | DDI_CAP_ANY_SIZE);
    set(GR_SET_VIDEO_MEMORY, 0x4000000);
    GrDeviceSetSetting(device.device, GrBank::WINDOWED, GR_SET_SHADER_QUALITY, 2);
    PostProcEnable();
    ASSERT_TRUE(PostProcGetTexture(POSTPROC_SCENE));
    PostProcSetBase(PostProcMode::NORMAL, 1);

    const float corners[] = {0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1, 0, 0};
    const uint16_t triangle[] = {0, 1, 2};
    const Owned<HGrCloth> cloth(GrClothCreate({.vertices = corners, .indices = triangle, .pinnedCount = 1}));
    GrClothAddShape(cloth.get(), {GrClothShapeKind::SPHERE, 0, {}, {}, 1});
    const Owned<HGrCloud> cloud(GrCloudCreate({.lifetime = {0.5f, 1}}));
    GrCloudAddEmitter(cloud.get(), {.interval = 0.01f});
    const Owned<HGrLightning> lightning(GrLightningCreate({.lifetime = {0.1f, 0.5f}, .flickerRate = 10}));
    GrLightningSource source;
    source.interval = 0.05f;
    GrLightningAddSource(lightning.get(), source);
    GrLightningAddTarget(lightning.get(), {.position = {1, 0, 0}});
    const Owned<HGrStreak> streak(GrStreakCreate(0));
    GrStreakAdd(streak.get(), {});

    const HGrGeoset geosets[] = {cloth.get(), cloud.get(), lightning.get(), streak.get()};
    const Owned<HGrMaterial> material = MakeMaterial({.sortOrder = 2});
    const HGrMaterial materials[] = {material.get(), material.get(), material.get(), material.get()};
    const Owned<HGrModel> model(GrModelCreate(geosets, materials));
    LookAlongZ();
    PlaceModel(model, {0, 0, 100});

    std::vector<uint8_t> vertices(0x100000);
    std::vector<uint16_t> indices(0x10000);
    std::vector<HGrModel> scene = {model.get()};
    float time = 0;
    const auto frame = [&]
    {
        constexpr float SECONDS = 1.0f / 30;
        constexpr uint32_t ON[] = {1};
        time += SECONDS;
        const Vec3 place = {std::sin(time), std::cos(time), 0};
        GrClothUpdate(cloth.get(), model.get(), 0, {4, SECONDS, place});
        GrCloudUpdate(cloud.get(), SECONDS, ON);
        GrLightningUpdate(lightning.get(), SECONDS, ~0u, ~0u);
        GrStreakUpdate(streak.get(), 0, SECONDS, {place, {}, place * 2, {}});
        GrStreakUpdateBound(streak.get());
        for (const HGrGeoset geoset : geosets)
        {
            auto& object = *static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset));
            DdiDynamicOutput output = {object.GetVertexCount(), vertices.data(), object.GetVertexFormat(),
                                       object.GetIndexCount(),  indices.data(),  &GR_MATRIX_IDENTITY,
                                       GR_MATERIAL_SORTED};
            object.OutputVertices(output, GR_MATRIX_IDENTITY);
        }
        PostProcUpdate(SECONDS);
        PostProcRender(scene, nullptr, true, 0);
        GrDeviceEndFrame(device.device);
    };
    for (int i = 0; i < 300; ++i)
        frame();
    for (const HGrGeoset geoset : geosets)
        EXPECT_GT(static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset))->GetVertexCount(), 2u);
    EXPECT_EQ(CountSteadyAllocations(frame), 0u);
    PostProcDisable();
}
#endif
