#include "Graphics/Core/GrGeoInt.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "SavedModels.h"

namespace
{
constexpr ModelLocationId HAND{0x5F19EA9B};

// One with a hand, and whatever else a model can have.
SkeletonFile PersonSkeleton()
{
    SkeletonFile file;
    file.header.ownLocation = IdNumber(HAND);
    file.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{IdNumber(HAND), {}, 0, 0}));
    file.Add(MDL_SECTION_SCALE_TRACKS, BytesOf(MdlFileTrack{42, 1}, MdlTime{0}, 3.0f));
    return file;
}

GeometryFile FullGeometry(float clothDrag = 1)
{
    GeometryFile file;
    file.header.flags = MDL_FILE_CLOTH | MDL_FILE_LIGHTNING;
    file.header.lightCount = 1;
    file.lights = BytesOf(MdlLight{0, 255, 255, 255, 1, 10, 20, {}});

    MdlFileCloth cloth = {};
    cloth.rangeCount = 1;
    cloth.rangeBoneCount = 1;
    cloth.drag = clothDrag;
    cloth.iterations = 2;
    cloth.texCoordSets = 1;
    cloth.vertexCount = 3;
    cloth.indexCount = 3;
    cloth.pinnedCount = 1;
    cloth.constraintCounts[0] = 1;
    const Bytes body = BytesOf(cloth, uint32_t{1}, uint32_t{0}, uint32_t{0},
                               std::array<float, 15>{0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1},
                               std::array<uint16_t, 3>{0, 1, 2}, std::array<uint16_t, 2>{1, 2}, 1.5f);
    file.cloth = BytesOf(static_cast<uint32_t>(body.size()), uint32_t{1});
    Append(file.cloth, body);

    file.header.lightningCount = 1;
    file.lightning = BytesOf(MdlLightning{0, {1, 2}, 0, 0, 4, 0, 1, 1, 0, 1, 1}, MdlLightningSource{0, 0, {}, 1, 1, 0},
                             MdlLightningTarget{0, 0, {}, 0});

    MdlStreak streak = {};
    streak.duration = 1;
    streak.interval = 0.1f;
    streak.textureScale = 1;
    file.header.streakSetCount = 1;
    file.header.streakCount = 1;
    file.streaks = BytesOf(MdlStreakSet{1, -1, -1, 0}, streak);

    MdlEmitter emitter = {};
    emitter.bone = -1;
    emitter.size = 1;
    emitter.lifetime[0] = emitter.lifetime[1] = 1;
    emitter.scaleTrack = 42;
    emitter.sourceCount = 1;
    MdlFileSource source = {};
    source.kind = MDL_SOURCE_SURFACE;
    source.interval = 1;
    source.leastWeight = source.mostWeight = 1;
    file.emitters = BytesOf(emitter, source);
    file.header.emitterSize = static_cast<uint32_t>(file.emitters.size());
    file.header.emitterCount = 1;
    file.header.sourceCount = 1;

    file.AddFloor(1, {{{-10, -10, -5}, {10, -10, -5}, {0, 10, -5}}});
    return file;
}

class MdlInstanceTest : public SavedModels
{
protected:
    Owned<HModel> CreatePerson() { return Create(Save("person.mdl", PersonSkeleton())); }
};
}

TEST_F(MdlInstanceTest, HasEverythingThatItsFileDescribes)
{
    const Owned<HModel> model = Create(Save("full.mdl", PersonSkeleton(), FullGeometry()));
    ASSERT_TRUE(ModelIsLoaded(model.get()));
    const MdlInstance& instance = *MdlGetInstance(model.get());
    const MdlGeometryParts& parts = *instance.geometry->parts;
    EXPECT_EQ(parts.firstPart, (std::array<uint32_t, MDL_RUNS + 1>{0, 1, 2, 3, 4, 5}));
    EXPECT_EQ(instance.lights.size(), 1u);
    EXPECT_TRUE(instance.Has(MDL_FULL_PASS));
    // What stays in the world follows a transform of its own, behind that of the bone.
    EXPECT_EQ(GrModelGetBoneCount(instance.model.get()), 2u);
    EXPECT_EQ(parts.worldBone, 1u);
}

// The eye comes close to whoever it follows, and then one would see a head through its hair.
TEST_F(MdlInstanceTest, FadedOnesHideWhatLiesWithin)
{
    GeometryFile inDepth;
    ++inDepth.header.geosetCount;
    Append(inDepth.geosets, GeometryFile::Triangle(0, 40));
    const Owned<HModel> model = Create(Save("two.mdl", PersonSkeleton(), inDepth)), behind = CreatePerson();
    ModelSetPosition(behind.get(), {0, 100, 0}, {0, 1, 0});
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 1, 5000);
    GrTransLookAt(GR_TRANS_VIEW, {1, -300, 3}, {1, 2, 3}, {0, 0, -1});
    const auto draw = [&](uint8_t opacity)
    {
        ModelSetOpacity(model.get(), opacity);
        std::vector<HGrModel> list;
        for (int i = 0; i < 60; ++i)     // it fades in at first
        {
            list.clear();
            ModelAnimate(model.get(), &list, 0.1f);
            ModelAnimate(behind.get(), &list, 0.1f);
        }
        m_device.layer.Take();
        GrModelBindCurrentViewMany(list);
        GrDeviceRenderModels(m_device.device, list);
        GrDeviceEndFrame(m_device.device);
        std::vector<uint32_t> models;
        for (const auto& packet : m_device.layer.Take(DdiOp::DRAW_GEOSET))
            models.push_back(packet.Draw().model);
        return models;
    };
    const std::vector<uint32_t> whole = draw(255), none = draw(0), faded = draw(100);
    ASSERT_EQ(whole.size(), 3u);
    ASSERT_EQ(none.size(), 1u);
    ASSERT_EQ(faded.size(), 5u);
    EXPECT_EQ(faded[0], none[0]) << "what stands behind can be seen";
    EXPECT_FALSE(std::ranges::count(whole, faded[1])) << "then comes its depth";
    EXPECT_EQ(faded[2], faded[1]) << "all of it, or one part would show through another";
    EXPECT_TRUE(std::ranges::count(whole, faded[3]));
    EXPECT_EQ(faded[4], faded[3]);
    EXPECT_EQ(draw(255), whole);

    ModelSetOpacity(behind.get(), 100);
    const std::vector<uint32_t> both = draw(100);
    ASSERT_EQ(both.size(), 6u);
    EXPECT_EQ(both[1], none[0]) << "what shines through itself can be seen behind it, too";
}

// A weight of nothing must not make wind of any strength.
TEST_F(MdlInstanceTest, WeightlessClothStaysThere)
{
    const Owned<HModel> model = Create(Save("flag.mdl", PersonSkeleton(), FullGeometry(0)));
    ModelSetWind({300, 0, 0});
    std::vector<HGrModel> list;
    for (int i = 0; i < 60; ++i)
        ModelAnimate(model.get(), &list, 1.0f / 30);
    ModelSetWind({});
    const HGrGeoset cloth = MdlGetInstance(model.get())->cloth[0].get();
    const GrBound& bound = static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, cloth))->Bound();
    EXPECT_GT(bound.radius, 0);
    EXPECT_LT(Vec3LengthSquared(bound.centre), 100);
}

TEST_F(MdlInstanceTest, LinksForgetFormerParents)
{
    const Owned<HModel> weapon = CreatePerson(), owner = CreatePerson();
    ModelLink(CreatePerson().get(), HAND, weapon.get());     // a parent that ends at once
    ASSERT_TRUE(ModelLink(owner.get(), HAND, weapon.get(), MODEL_LINK_OWN_OPACITY));
    ModelSetOpacity(owner.get(), 100);
    EXPECT_EQ(MdlGetInstance(weapon.get())->targetOpacity, 255);
}

TEST_F(MdlInstanceTest, WhatCannotBeShownIsAPrism)
{
    const auto light = [](SkeletonFile& skeleton, GeometryFile&) {
        skeleton.sections[MDL_SECTION_BONES] = BytesOf(MdlFileBone{{}, MDL_BONE_LIGHT});
    };
    const struct
    {
        const char* what;
        std::function<void(SkeletonFile&, GeometryFile&)> spoil;
    } cases[] = {
        {"no geometry",
         [](SkeletonFile&, GeometryFile& g)
         {
             g.header.geosetCount = 0;
             g.geosets.clear();
         }},
        {"bone that the skeleton lacks", [](SkeletonFile&, GeometryFile& g) { g.geosets[g.geosets.size() - 4] = 1; }},
        {"light that the geometry lacks", light},
        {"location that the skeleton lacks",
         [](SkeletonFile& s, GeometryFile& g)
         {
             s = {};
             g = FullGeometry();
         }},
        {"particles without a life",
         [](SkeletonFile&, GeometryFile& g)
         {
             g = FullGeometry();
             std::memset(&g.emitters[offsetof(MdlEmitter, lifetime)], 0, sizeof(MdlEmitter::lifetime));
         }},
        {"bones that name their parents",
         [](SkeletonFile& s, GeometryFile&) { s.header.flags = MDL_FILE_COMPOSITE_BASE; }},
    };
    for (const auto& c : cases)
    {
        SkeletonFile skeleton = PersonSkeleton();
        GeometryFile geometry;
        c.spoil(skeleton, geometry);
        const Owned<HModel> model = Create(Save("spoilt.mdl", skeleton, geometry));
        EXPECT_FALSE(ModelIsLoaded(model.get())) << c.what;
        EXPECT_TRUE(MdlGetInstance(model.get())->model) << c.what;
    }
    const Owned<HModel> none = Create(u"C:\\none.mdl");
    EXPECT_FALSE(ModelIsLoaded(none.get()));
    ModelSetOpacity(none.get(), 100);
    EXPECT_EQ(MdlGetInstance(none.get())->targetOpacity, 100) << "until it is there";
}

TEST_F(MdlInstanceTest, ChildrenBelongToOneParent)
{
    const Owned<HModel> person = CreatePerson();
    const Owned<HModel> other = CreatePerson();
    Owned<HModel> sword = CreatePerson();
    EXPECT_FALSE(ModelLink(person.get(), ModelLocationId{1}, sword.get()));
    EXPECT_TRUE(ModelLink(person.get(), HAND, sword.get()));
    EXPECT_FALSE(ModelLink(other.get(), HAND, sword.get()));
    EXPECT_FALSE(ModelLink(sword.get(), HAND, person.get())) << "in a circle";
    EXPECT_FALSE(ModelLink(person.get(), HAND, person.get()));

    ModelUnlink(other.get(), HAND, sword.get());
    EXPECT_EQ(MdlGetInstance(person.get())->childCount, 1u);
    ModelUnlink(person.get(), HAND, sword.get());
    EXPECT_EQ(MdlGetInstance(person.get())->childCount, 0u);
    EXPECT_TRUE(ModelLink(other.get(), HAND, sword.get()));

    // The parent holds it, and lets go of it at its own end.
    sword.reset();
    EXPECT_EQ(MdlGetInstance(other.get())->locations[0].children.size(), 1u);
}

TEST_F(MdlInstanceTest, ChildrenFadeWithTheirParentUnlessToldOtherwise)
{
    const Owned<HModel> person = CreatePerson();
    const Owned<HModel> sword = CreatePerson();
    const Owned<HModel> flame = CreatePerson();
    ModelLink(person.get(), HAND, sword.get());
    ModelLink(person.get(), HAND, flame.get(), MODEL_LINK_OWN_OPACITY);
    ModelSetOpacity(person.get(), 100);
    EXPECT_EQ(MdlGetInstance(sword.get())->targetOpacity, 100);
    EXPECT_EQ(MdlGetInstance(flame.get())->targetOpacity, 255);

    MdlApplyOpacity(*MdlGetInstance(person.get()), 100);
    EXPECT_EQ(MdlGetInstance(sword.get())->opacity, 100);
    EXPECT_EQ(MdlGetInstance(flame.get())->opacity, 255);
}

TEST_F(MdlInstanceTest, LocationsAreWhereTheModelIsUntilItIsPosed)
{
    const Owned<HModel> person = CreatePerson();
    std::vector<Vec3> positions, directions;
    ModelQueryLinkLocation(person.get(), HAND, positions, &directions);
    EXPECT_EQ(positions, (std::vector<Vec3>{{1, 2, 3}}));
    EXPECT_EQ(directions, (std::vector<Vec3>{{0, 1, 0}}));
    std::vector<ModelLocationId> ids;
    ModelEnumLinkLocations(person.get(), ids);
    EXPECT_EQ(ids, std::vector<ModelLocationId>{HAND});
    EXPECT_EQ(ModelGetLinkLocation(person.get()), HAND);
    EXPECT_FALSE(ModelGetFocusPoint(person.get()));
}

TEST_F(MdlInstanceTest, CollisionMeshesAreHitFromAbove)
{
    const Owned<HModel> model = Create(Save("full.mdl", PersonSkeleton(), FullGeometry()));
    ModelSetLocation(model.get(), {});
    GrTransLoadIdentity(GR_TRANS_MODEL);
    const auto height = ModelQueryCollisionHeight(model.get(), {0, 0, 0}, 1);
    ASSERT_TRUE(height);
    EXPECT_NEAR(*height, -5, 0.01f);
    EXPECT_FALSE(ModelQueryCollisionHeight(model.get(), {100, 0, 0}, 1));
    EXPECT_FALSE(ModelQueryCollisionHeight(model.get(), {0, 0, 0}, 2));

    float distance = 100;
    EXPECT_EQ(ModelIntersectRay(model.get(), {0, 0, -50}, {0, 0, 1}, 0, distance), 1u);
    EXPECT_NEAR(distance, 45, 0.01f);

    ModelCollisionPatch patch;
    EXPECT_TRUE(ModelBuildCollisionPatch(model.get(), {0, 0, 0}, 1, 3, patch));
    EXPECT_TRUE(patch.geoset);
    EXPECT_FALSE(ModelBuildCollisionPatch(model.get(), {0, 1, 0}, 1, 3, patch)) << "the same triangle";
    EXPECT_TRUE(ModelBuildCollisionPatch(model.get(), {100, 0, 0}, 1, 3, patch));
    EXPECT_FALSE(patch.geoset);
}

// A hundred people on one held up the game for seconds.
TEST_F(MdlInstanceTest, FloorsHaveSoManyTriangles)
{
    for (const uint32_t triangles : {1u << 16, (1u << 16) + 1})
    {
        GeometryFile geometry;
        geometry.AddFloor(triangles, {{{-9, -9, -5}, {9, -9, -5}, {0, 9, -5}}});
        const Owned<HModel> model = Create(Save("floor.mdl", PersonSkeleton(), geometry));
        ModelSetLocation(model.get(), {});
        GrTransLoadIdentity(GR_TRANS_MODEL);
        EXPECT_EQ(ModelQueryCollisionHeight(model.get(), {0, 0, 0}, 1).has_value(), triangles <= 1 << 16);
    }
}

TEST_F(MdlInstanceTest, ClustersShareTheirTextures)
{
    GeometryFile grass;
    grass.header.fileFlags = MDL_FILE_SWAYS;
    grass.materials = BytesOf(MdlFileMaterial{MDL_FILE_MATERIAL_TWO_SIDED, 0, 0, 0, 1}, uint16_t{0}, int8_t{0},
                              uint32_t{0}, uint8_t{4}, uint8_t{0});
    Save("a/grass.mdl", {}, grass);
    Save("a/flower.mdl", {}, grass);
    Save("b/grass.mdl", {}, grass);
    Save("person.mdl", PersonSkeleton(), {});
    const char16_t* const names[] = {u"C:\\a\\grass.mdl", u"C:\\a\\flower.mdl", u"C:\\b\\grass.mdl", u"C:\\person.mdl",
                                     u"C:\\none.mdl"};
    const ModelClusters clusters = ModelClusterLoad(names);
    EXPECT_EQ(clusters.textures.size(), 2u);
    EXPECT_EQ(clusters.models[0].texture, clusters.models[1].texture);
    EXPECT_NE(clusters.models[0].texture, clusters.models[2].texture);
    EXPECT_TRUE(clusters.models[0].geoset);
    EXPECT_TRUE(clusters.models[0].sways);
    EXPECT_FALSE(clusters.models[3].geoset) << "its material is another";
    EXPECT_FALSE(clusters.models[4].geoset);
}

TEST_F(MdlInstanceTest, CollisionFilesTellOfTheModel)
{
    ChunkedFile file;
    file.Add(MDL_SUMMARY, BytesOf(uint32_t{1}, uint32_t{0x40}, uint32_t{8}));
    file.Add(MDL_OUTLINE, BytesOf(uint32_t{2}, uint32_t{1}, ModelOutlinePoint{0, MODEL_OUTLINE_END, 1, 0, {1, 2, 3}}));
    file.Add(MDL_EXTENTS, BytesOf(uint32_t{1}, uint32_t{9}));
    file.Add(MDL_OBSTACLES, BytesOf(uint32_t{1}, uint32_t{2}, uint32_t{4}, uint32_t{1}, GrPlane{0, 0, 1, 5},
                                    uint32_t{0}, uint32_t{99}));
    m_root.Write("house.col", file.Save());
    const Owned<HFile> opened(ModelOpenCollisionData(u"C:\\house.col"));
    const ModelFileInfo info = ModelReadFileInfo(opened.get());
    EXPECT_EQ(info.fileFlags, 0x40u);
    EXPECT_EQ(info.skeletonFlags, 8u);
    ASSERT_EQ(info.outline.size(), 1u);
    EXPECT_EQ(info.outline[0].position, (Vec3{1, 2, 3}));
    EXPECT_TRUE(info.extents.empty()) << "they are cut off";

    const std::vector<ModelObstacle> obstacles = ModelReadObstacleShapes(opened.get());
    ASSERT_EQ(obstacles.size(), 1u) << "the second one is cut off";
    EXPECT_EQ(obstacles[0].flags, uint32_t{MODEL_OBSTACLE_SOLID});
    EXPECT_EQ(obstacles[0].planes[0].d, 5);
    EXPECT_TRUE(ModelReadObstacleShapes(nullptr).empty());
}

// Somebody may hold the geometry alone while the file changes.
TEST_F(MdlInstanceTest, GeometriesAreComparedWithEachSkeleton)
{
    GeometryFile geometry;
    geometry.emitters = FullGeometry().emitters;     // at the hand
    geometry.header.emitterSize = static_cast<uint32_t>(geometry.emitters.size());
    geometry.header.emitterCount = geometry.header.sourceCount = 1;
    const std::u16string name = Save("person.mdl", PersonSkeleton(), geometry);
    const MdlGeometryRef held = ModelFileLoad(name.c_str(), MDL_LOAD_GEOMETRY).geometry;
    EXPECT_TRUE(ModelIsLoaded(Create(name).get()));

    ModelDataFlush();
    Save("person.mdl", {}, geometry);     // which has no hand
    EXPECT_FALSE(ModelIsLoaded(Create(name).get()));
}
