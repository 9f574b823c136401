#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "SavedModels.h"

namespace
{
// Large models, so that sixteen views fill a sheet. All stand far from the camera.
class MdlImpostorTest : public SavedModels
{
protected:
    static constexpr size_t ROOM = 14 * 16;

    MdlImpostorTest()
    {
        m_device.layer.Callbacks()->deviceSetSetting(GrDeviceGetDefaultId(), static_cast<uint32_t>(GrBank::WINDOWED),
                                                     GR_SET_CAPS, DDI_CAP_TARGETS | DDI_CAP_ALPHA_TARGETS, false);
        SkeletonFile& skeleton = m_skeleton;
        skeleton.header.flags = MDL_FILE_IMPOSTOR;
        skeleton.header.impostorDistance = 1000;
        skeleton.sections[MDL_SECTION_SEQUENCES] = BytesOf(MdlFileSequence{0, 7, 0, 0, 0, 0, 0, 0});     // stands still
        skeleton.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{MODEL_CYLINDER_BODY, 50, 100, 0}));
        GeometryFile& geometry = m_geometry;
        geometry.header.hasSlots = 1;
        geometry.materials = BytesOf(MdlFileMaterial{0, 0, 0, 0, 1}, uint16_t{0}, int8_t{0}, uint32_t{0}, uint8_t{0},
                                     uint8_t{0}, uint8_t{1});
        geometry.header.geosetCount = 2;
        Append(geometry.geosets, GeometryFile::Triangle());
        m_name = Save("wolf.mdl", skeleton, geometry);
        ModelImpostorsCreate();
        ModelViewChanged({0, -5000, 0}, {0, 1, 0});
        m_device.layer.Take();
    }
    ~MdlImpostorTest() override { ModelImpostorsRelease(); }

    Owned<HModel> MakeWolf(HGrTexture skin) const { return Owned<HModel>(ModelCreate(m_name.c_str(), {}, 0, {skin})); }
    Owned<HModel> MakeWolf() const { return MakeWolf(Owned<HGrTexture>(GrBuildColorTexture(0xFF808080)).get()); }

    // Whether its picture is drawn, be it together with the model.
    static bool ShowsPicture(const Owned<HModel>& model)
    {
        std::vector<HGrModel> list;
        ModelAnimate(model.get(), &list, 0);
        return std::ranges::any_of(list, [own = MdlGetInstance(model.get())->model.get()](HGrModel drawn)
                                   { return drawn != own; });
    }
    // The textures that pictures were drawn into.
    std::vector<uint32_t> TakeTargets()
    {
        std::vector<uint32_t> targets;
        for (const DdiRecorder::Packet& packet : m_device.layer.Take(DdiOp::RENDER_TARGET))
            if (const uint32_t texture = packet.As<DdiRenderTarget>()->texture; texture != GR_ID_NONE)
                targets.push_back(texture);
        return targets;
    }

    std::u16string m_name;
    SkeletonFile m_skeleton;
    GeometryFile m_geometry;
};
}

TEST_F(MdlImpostorTest, PicturesHaveTheColoursOfTheirModels)
{
    const Owned<HGrTexture> gray(GrBuildColorTexture(0xFF808080)), red(GrBuildColorTexture(0xFFFF0000));
    const Owned<HModel> wolf = MakeWolf(gray.get()), same = MakeWolf(gray.get()), other = MakeWolf(red.get());
    EXPECT_TRUE(ShowsPicture(wolf));
    const std::vector<uint32_t> targets = TakeTargets();
    ASSERT_EQ(targets.size(), 1u);
    EXPECT_EQ(m_device.layer.Callbacks()->textureGetInfo(targets[0]).levelCount, 1u) << "nothing fills others";
    EXPECT_TRUE(ShowsPicture(same));
    EXPECT_TRUE(TakeTargets().empty());
    EXPECT_TRUE(ShowsPicture(other));
    EXPECT_EQ(TakeTargets().size(), 1u);

    ModelSetTexture(same.get(), 0, red.get());
    EXPECT_TRUE(ShowsPicture(same));
    EXPECT_TRUE(TakeTargets().empty()) << "it looks like the other one now";
}

// Else woods would have holes, each in the shape of a tree before them that fades.
TEST_F(MdlImpostorTest, PicturesShowBehindWhatIsFaded)
{
    const Owned<HModel> far = MakeWolf(), faded = MakeWolf();
    ModelSetPosition(faded.get(), {0, -4500, 0}, {0, 1, 0});
    ModelSetOpacity(faded.get(), 100);
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 1, 9000);
    GrTransLookAt(GR_TRANS_VIEW, {0, -5000, 0}, {0, 0, 0}, {0, 0, -1});
    const auto draw = [&](std::initializer_list<HModel> models)
    {
        std::vector<HGrModel> list;
        for (int i = 0; i < 60; ++i)     // they fade in at first
        {
            list.clear();
            for (const HModel model : models)
                ModelAnimate(model, &list, 0.1f);
        }
        m_device.layer.Take();
        GrModelBindCurrentViewMany(list);
        GrDeviceRenderModels(m_device.device, list);
        GrDeviceEndFrame(m_device.device);
        std::vector<uint32_t> drawn;
        for (const auto& packet : m_device.layer.Take(DdiOp::DRAW_GEOSET))
            drawn.push_back(packet.Draw().model);
        return drawn;
    };
    const std::vector<uint32_t> picture = draw({far.get()}), all = draw({faded.get(), far.get()});
    ASSERT_EQ(picture.size(), 1u);
    ASSERT_EQ(all.size(), 5u) << "the faded one has two parts, each with its depth";
    EXPECT_EQ(all[0], picture[0]);
}

TEST_F(MdlImpostorTest, ModelsAreWholeAgainWithoutTheirPictures)
{
    const Owned<HModel> wolf = MakeWolf();
    ModelViewChanged({0, -100, 0}, {0, 1, 0});
    EXPECT_FALSE(ShowsPicture(wolf));
    ModelViewChanged({0, -5000, 0}, {0, 1, 0});
    ModelAdvanceTime(0.5f);
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(ShowsPicture(wolf));
    EXPECT_LT(MdlGetInstance(wolf.get())->opacity, 255);
    ModelImpostorsRelease();
    EXPECT_FALSE(ShowsPicture(wolf));
    EXPECT_EQ(MdlGetInstance(wolf.get())->opacity, 255);
}

// A newcomer takes the room of what fewer ask for, and all others keep theirs.
TEST_F(MdlImpostorTest, FullSheetsHoldWhatIsAskedForMost)
{
    std::vector<Owned<HModel>> pack;
    for (size_t i = 0; i < ROOM; ++i)
        pack.push_back(MakeWolf());
    const Owned<HModel> newcomer = MakeWolf();
    const auto animate = [&](size_t seen, int times)
    {
        for (size_t i = 0; i < seen; ++i)
            EXPECT_TRUE(ShowsPicture(pack[i])) << i;
        bool isPicture = false;
        for (int i = 0; i < times; ++i)
            isPicture = ShowsPicture(newcomer);
        ModelAdvanceTime(1);
        return isPicture;
    };
    EXPECT_FALSE(animate(ROOM, 1));
    EXPECT_EQ(TakeTargets().size(), ROOM);
    EXPECT_FALSE(animate(ROOM, 1)) << "all are asked for as often";
    EXPECT_FALSE(animate(ROOM - 1, 1));
    EXPECT_EQ(TakeTargets().size(), 1u);
    EXPECT_TRUE(animate(ROOM - 1, 1));
    EXPECT_TRUE(TakeTargets().empty());

    const Owned<HModel> wanted = MakeWolf();
    for (const bool isPicture : {false, true})
    {
        for (size_t i = 0; i < ROOM - 1; ++i)
            ShowsPicture(pack[i]);
        ShowsPicture(newcomer);
        ShowsPicture(wanted);
        EXPECT_EQ(ShowsPicture(wanted), isPicture);
        ModelAdvanceTime(1);
    }
}

TEST_F(MdlImpostorTest, ModelsThatReachTheEyeHaveNone)
{
    SkeletonFile skeleton;
    skeleton.header.flags = MDL_FILE_IMPOSTOR;
    skeleton.header.impostorDistance = 40;     // and the body is wider
    skeleton.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{MODEL_CYLINDER_BODY, 50, 100, 0}));
    GeometryFile geometry;
    geometry.header.geosetCount = 2;
    Append(geometry.geosets, GeometryFile::Triangle());
    const Owned<HModel> model(ModelCreateDefault(Save("hill.mdl", skeleton, geometry).c_str(), {}));
    EXPECT_FALSE(ShowsPicture(model));
    EXPECT_EQ(MdlGetInstance(model.get())->impostor, 0u);
}

TEST_F(MdlImpostorTest, WhatCannotBeShownHasNone)
{
    SkeletonFile line = m_skeleton;
    line.sections[MDL_SECTION_CYLINDERS] = BytesOf(MdlFileCylinder{MODEL_CYLINDER_BODY, 0, 100, 0});
    m_skeleton.sections[MDL_SECTION_SEQUENCES].clear();
    for (const SkeletonFile& skeleton : {line, m_skeleton})
    {
        const Owned<HModel> model(ModelCreate(Save("damaged.mdl", skeleton, m_geometry).c_str(), {}, 0));
        EXPECT_FALSE(ShowsPicture(model));
    }
}
