#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/ModelArriving.h"
#include "Model/ModelWork.h"
#include "SavedModels.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr ModelLocationId HAND{0x5F19EA9B};
constexpr ModelSequenceId WALK{7}, RAISE{8};

constexpr Vec3 SHOULDER = {10, 0, -60};
constexpr Vec3 ELBOW = {10, 0, -45};
constexpr Vec3 HAND_AT_REST = {10, 0, -30};

double Radians(double degrees)
{
    return degrees * std::numbers::pi / 180;
}

struct Key
{
    MdlTime time;
    double degrees;     // about the x axis
};
Bytes SwingKeys(const std::vector<Key>& keys)
{
    Bytes bytes = BytesOf(std::array<uint16_t, 3>{0, static_cast<uint16_t>(keys.size()), 0});
    ByteWriter out(bytes);
    for (const Key& key : keys)
        out.Write(key.time);
    for (const Key& key : keys)
        out.Write(MdlQuat{static_cast<float>(std::sin(Radians(key.degrees) / 2)), 0, 0,
                          static_cast<float>(std::cos(Radians(key.degrees) / 2))});
    return bytes;
}

// An arm that swings while it walks, and is held up in another sequence.
SkeletonFile Arm()
{
    SkeletonFile file;
    file.header.lastDepth = 3;
    file.header.ownLocation = IdNumber(HAND);
    file.AddBone({SHOULDER, 0}, SwingKeys({{0, 20}, {MDL_SECOND, -40}, {2 * MDL_SECOND, 90}, {3 * MDL_SECOND, 90}}));
    file.AddBone({ELBOW, 0}, SwingKeys({{0, 0}, {MDL_SECOND, 50}, {2 * MDL_SECOND, 0}, {3 * MDL_SECOND, 0}}));
    file.Add(MDL_SECTION_SEQUENCES,
             BytesOf(MdlFileSequence{0, IdNumber(RAISE), 2 * MDL_SECOND, 3 * MDL_SECOND, 0, 0, 0, 0}));
    file.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{IdNumber(HAND), HAND_AT_REST - ELBOW, 2, 0}));
    return file;
}

// The point after a turn about the x axis. As the files have it, forward goes down.
Vec3 Swing(const Vec3& point, const Vec3& pivot, double degrees)
{
    const double c = std::cos(Radians(degrees)), s = std::sin(Radians(degrees));
    const double y = point.y - pivot.y, z = point.z - pivot.z;
    return {point.x, static_cast<float>(pivot.y + c * y + s * z), static_cast<float>(pivot.z - s * y + c * z)};
}

// Between two rotations the straight way is taken, not the arc, so only the middle is the mean of the angles.
double Between(double a, double b, double part)
{
    const auto mix = [part](double of, double to) { return of + part * (to - of); };
    return 2 *
           std::atan2(mix(std::sin(Radians(a) / 2), std::sin(Radians(b) / 2)),
                      mix(std::cos(Radians(a) / 2), std::cos(Radians(b) / 2))) *
           180 / std::numbers::pi;
}

Vec3 HandAt(double shoulder, double elbow)
{
    return Swing(Swing(HAND_AT_REST, ELBOW, elbow), SHOULDER, shoulder);
}

void ExpectNear(const Vec3& a, const Vec3& b, const char* what = "")
{
    EXPECT_LT(std::sqrt(Vec3LengthSquared(a - b)), 0.02f)
        << what << ": " << a.x << ", " << a.y << ", " << a.z << " and " << b.x << ", " << b.y << ", " << b.z;
}

class MdlAnimTest : public SavedModels
{
protected:
    Owned<HModel> CreateArm() { return Create(Save("arm.mdl", Arm())); }

    static Vec3 HandOf(const Owned<HModel>& model, std::vector<Vec3>* directions = nullptr)
    {
        std::vector<Vec3> positions;
        ModelQueryLinkLocation(model.get(), HAND, positions, directions);
        return positions.at(0);
    }
    size_t Animate(const Owned<HModel>& model, float seconds, uint32_t flags = 0)
    {
        m_list.clear();
        ModelAnimate(model.get(), &m_list, seconds, flags);
        return m_list.size();
    }
    static GrMatrix TransformOf(const Owned<HModel>& model)
    {
        GrModelLoadTransform(MdlGetInstance(model.get())->model.get(), 0);
        return GrTransGetMatrix(GR_TRANS_MODEL);
    }

    std::vector<HGrModel> m_list;
};
}

TEST_F(MdlAnimTest, TheHandIsWhereTheStrideTakesIt)
{
    const Owned<HModel> arm = CreateArm();
    ModelSetLocation(arm.get(), {});
    Animate(arm, 0.5f);
    ExpectNear(HandOf(arm), HandAt(-10, 25));

    // To the east, twice as large: what was forward goes there, and what was right goes south.
    ModelSetPosition(arm.get(), {100, 200, 300}, {1, 0, 0});
    ModelSetScale(arm.get(), 2);
    Animate(arm, 0.25f);
    const Vec3 hand = HandAt(Between(20, -40, 0.75), Between(0, 50, 0.75)) * 2;
    ExpectNear(HandOf(arm), Vec3{100, 200, 300} + Vec3{hand.y, -hand.x, hand.z});
}

TEST_F(MdlAnimTest, ATiltedModelTakesRowsOrDirections)
{
    // The columns are side, forward and up, in a rotation about an axis that lies nowhere special.
    const double third = 1.0 / 3;
    const auto f = [](double value) { return static_cast<float>(value); };
    const Vec3 side = {f(2 * third), f(2 * third), f(-third)};
    const Vec3 forward = {f(-third), f(2 * third), f(2 * third)};
    const Vec3 up = {f(2 * third), f(-third), f(2 * third)};
    const Vec3 position = {5, 6, 7};
    const GrMatrix m = ModelBuildPlacementMatrix(position, {side.y, forward.y, up.y}, {side.z, forward.z, up.z}, 3);
    ExpectNear(GrMatrixTransformPoint(m, {}), position, "position");
    ExpectNear(GrMatrixTransformVector(m, {0, 1, 0}), forward * 3, "forward");
    ExpectNear(GrMatrixTransformVector(m, {0, 0, -1}), up * 3, "up");
    ExpectNear(GrMatrixTransformVector(m, {-1, 0, 0}), side * 3, "side");

    const Owned<HModel> arm = CreateArm();
    ModelSetDirections(arm.get(), position, forward, up);
    ModelSetScale(arm.get(), 3);
    const GrMatrix placed = MdlGetPlacement(*MdlGetInstance(arm.get()));
    for (const Vec3& v : {Vec3{1, 0, 0}, Vec3{0, 1, 0}, Vec3{0, 0, 1}})
        ExpectNear(GrMatrixTransformPoint(placed, v), GrMatrixTransformPoint(m, v), "by its directions");
}

TEST_F(MdlAnimTest, OneSequenceFadesIntoTheNext)
{
    const Owned<HModel> arm = CreateArm();
    ModelSetLocation(arm.get(), {});
    ModelPlaySequence(arm.get(), RAISE, MODEL_PLAY_AT_ONCE);
    Animate(arm, 0.5f);
    ExpectNear(HandOf(arm), HandAt(90, 0));

    ModelPlaySequence(arm.get(), WALK, MODEL_PLAY_FROZEN);
    Animate(arm, 0.1f);
    ExpectNear(HandOf(arm), HandAt(55, 0), "half way from one to the other");
    Animate(arm, 0.1f);
    ExpectNear(HandOf(arm), HandAt(20, 0), "the new one alone");

    // Played again, it neither fades nor begins anew.
    ModelPlaySequence(arm.get(), WALK, MODEL_PLAY_GO_ON);
    Animate(arm, 0.5f);
    ExpectNear(HandOf(arm), HandAt(-10, 25));

    ModelPlaySequenceBlend(arm.get(), 1, {.duration = 1, .fadeIn = 0.25f, .fadeOut = 0.25f, .weight = 0.5f});
    Animate(arm, 0.25f);
    ExpectNear(HandOf(arm), HandAt(Between(Between(20, -40, 0.75), 90, 0.5), Between(Between(0, 50, 0.75), 0, 0.5)),
               "an overlay");
    Animate(arm, 0.75f);
    ExpectNear(HandOf(arm), HandAt(-10, 25), "when it has ended");
}

TEST_F(MdlAnimTest, DeformersMoveTheirBonesOnly)
{
    SkeletonFile file = Arm();
    file.Add(MDL_SECTION_DEFORMERS, BytesOf(MdlFileDeformer{IdNumber(RAISE), 1, 0}, uint32_t{2}));     // the shoulder
    const Owned<HModel> arm = Create(Save("arm.mdl", file));
    ModelSetLocation(arm.get(), {});
    ModelPlayDeformer(arm.get(), RAISE, 1, MODEL_PLAY_FROZEN);
    Animate(arm, 0.5f);
    ExpectNear(HandOf(arm), HandAt(90, 25));
    ModelStopDeformer(arm.get(), RAISE);
    Animate(arm, 0.25f);
    ExpectNear(HandOf(arm), HandAt(Between(20, -40, 0.75), Between(0, 50, 0.75)));
}

// Each would be turned so many times in every frame.
TEST_F(MdlAnimTest, DeformersThatMoveThousandsDontPlay)
{
    SkeletonFile file = Arm();
    Bytes record = BytesOf(MdlFileDeformer{IdNumber(RAISE), 5000, 0});
    ByteWriter(record).WriteList(std::vector<uint32_t>(5000, 2));
    file.Add(MDL_SECTION_DEFORMERS, record);
    const Owned<HModel> arm = Create(Save("arm.mdl", file));
    ModelPlayDeformer(arm.get(), RAISE, 1, MODEL_PLAY_FROZEN);
    EXPECT_EQ(MdlGetInstance(arm.get())->deformers.size(), 0u);
}

TEST_F(MdlAnimTest, LoopsAndEndsFireEachEventOnce)
{
    constexpr uint32_t ANY = 5;
    const struct
    {
        const char* what;
        uint32_t flags;
        MdlTime loopOffset, time, units, newTime;
        size_t events;
    } cases[] = {
        {"within", 0, 0, 11000, 1000, 12000, 1},
        {"to the loop's start", 0, 10000, 29000, 3000, 12000, 2},
        {"exactly to the end", 0, 10000, 29000, 1000, 30000, 1},
        {"on from the end", 0, 10000, 30000, 2000, 12000, 1},
        {"stands still at the end, but goes on", 0, 10000, 30000, 0, 30000, 0},
        {"plays once", MODEL_PLAY_ONCE, 0, 29000, 3000, 30000, 1},
        {"has ended", MODEL_PLAY_ONCE, 0, 30000, 3000, 30000, 0},
        {"nothing left to repeat", 0, 30000, 29000, 3000, 30000, 1},
        {"frozen", MODEL_PLAY_FROZEN, 0, 11000, 3000, 11000, 0},
    };
    Save("spark.mdl", Arm());
    for (const auto& c : cases)
    {
        SkeletonFile file = Arm();
        file.header.sequenceCount = 1;
        file.sections[MDL_SECTION_SEQUENCES] = BytesOf(MdlFileSequence{0, ANY, 0, 30000, 0, 0, 0, c.loopOffset});
        file.header.attachmentCount = 2;
        file.sections[MDL_SECTION_ATTACHMENTS] =
            BytesOf(MdlTime{11000}, MdlTime{29500}, MdlFileAttachment{MDL_ATTACHMENT_MODEL, 0},
                    MdlFileAttachment{MDL_ATTACHMENT_MODEL, 0});
        const Owned<HModel> arm = Create(Save("arm.mdl", file, {}, {u"spark.mdl"}));
        MdlInstance& instance = *MdlGetInstance(arm.get());
        instance.primary = {c.flags, c.time, instance.primary.sequence};
        const MdlStep step = MdlStepSequences(instance, c.units);
        EXPECT_EQ(instance.primary.time, c.newTime) << c.what;
        EXPECT_EQ(instance.childCount, c.events) << c.what;
        EXPECT_EQ(step.hasChanged, c.time != c.newTime || c.units == 0 || c.flags == MODEL_PLAY_FROZEN) << c.what;
        ModelDataFlush();
    }
}

TEST_F(MdlAnimTest, NoModelBringsItself)
{
    const auto save = [this](const char* name, MdlTime time, const char16_t* attached)
    {
        SkeletonFile file = Arm();
        file.header.attachmentCount = 1;
        file.sections[MDL_SECTION_ATTACHMENTS] = BytesOf(time, MdlFileAttachment{MDL_ATTACHMENT_MODEL, 0});
        return Save(name, file, {}, {attached});
    };
    const std::u16string fire = save("fire.mdl", MDL_TIME_MAX, u"smoke.mdl");
    save("smoke.mdl", MDL_TIME_MAX, u"fire.mdl");
    const Owned<HModel> model = Create(fire);
    const MdlInstance& instance = *MdlGetInstance(model.get());
    ASSERT_EQ(instance.childCount, 1u);
    EXPECT_EQ(instance.locations[0].children[0]->childCount, 0u);
}

namespace
{
SkeletonFile Bringing(uint16_t count)
{
    SkeletonFile file = Arm();
    file.header.attachmentCount = count;
    ByteWriter out(file.sections[MDL_SECTION_ATTACHMENTS]);
    out.WriteList(std::vector<MdlTime>(count, 11000));
    out.WriteList(std::vector<MdlFileAttachment>(count, {MDL_ATTACHMENT_MODEL, 0}));
    return file;
}

// Answers how many it has then.
uint32_t Bring(const Owned<HModel>& model)
{
    MdlInstance& instance = *MdlGetInstance(model.get());
    instance.primary.time = 10500;
    MdlStepSequences(instance, 1000);
    return instance.childCount;
}
}

TEST_F(MdlAnimTest, ModelsThatBringManyDontDoSoWithoutEnd)
{
    constexpr uint16_t MANY = 3000;
    Save("spark.mdl", Bringing(MANY), {}, {u"none.mdl"});
    const uint32_t count = Bring(Create(Save("fire.mdl", Bringing(MANY), {}, {u"spark.mdl"})));
    EXPECT_GT(count, 100u);
    EXPECT_LT(count, MANY) << "each of which may bring as many";
}

// Those that can't hang on anything leave room for others, but each was looked for.
TEST_F(MdlAnimTest, MovementsBringOnlySoManyInOneFrame)
{
    SkeletonFile loose;
    loose.header.ownLocation = IdNumber(MODEL_LOCATION_NONE);
    Save("loose.mdl", loose);
    Save("spark.mdl", Arm());
    const Owned<HModel> many = Create(Save("many.mdl", Bringing(5000), {}, {u"loose.mdl"}));
    const Owned<HModel> fire = Create(Save("fire.mdl", Bringing(1), {}, {u"spark.mdl"}));
    ModelAdvanceTime(0.01f);
    EXPECT_EQ(Bring(many), 0u);
    EXPECT_EQ(Bring(fire), 0u);
    ModelAdvanceTime(0.01f);
    EXPECT_EQ(Bring(fire), 1u);
}

TEST_F(MdlAnimTest, ChildrenGoWithTheHandTheModelOrThePlace)
{
    const struct
    {
        const char* what;
        uint32_t skeletonFlags, linkFlags;
        bool isAtHand, isTurned;
    } cases[] = {
        {"in the hand", 0, 0, true, true},
        {"placed there", 0, MODEL_LINK_PLACED, true, true},
        {"at the root", MODEL_AT_ROOT, 0, false, true},
        {"in the world", MODEL_IN_WORLD, 0, false, false},
    };
    for (const auto& c : cases)
    {
        const Owned<HModel> arm = CreateArm();
        ModelSetPosition(arm.get(), {100, 0, 0}, {1, 0, 0});
        SkeletonFile file;
        file.header.skeletonFlags = c.skeletonFlags;
        const Owned<HModel> child = Create(Save("child.mdl", file));
        ASSERT_TRUE(ModelLink(arm.get(), HAND, child.get(), c.linkFlags));
        ModelPlaySequence(arm.get(), WALK, MODEL_PLAY_AT_ONCE | MODEL_PLAY_FROZEN);
        EXPECT_EQ(Animate(arm, 0.1f), 2u) << c.what;

        std::vector<Vec3> directions;
        const Vec3 hand = HandOf(arm, &directions);
        const GrMatrix m = TransformOf(child);
        ExpectNear(GrMatrixGetTranslation(m), c.isAtHand ? hand : Vec3{100, 0, 0}, c.what);
        ExpectNear(GrMatrixTransformVector(m, {0, 1, 0}),
                   c.isAtHand   ? directions[0]
                   : c.isTurned ? Vec3{1, 0, 0}
                                : Vec3{0, 1, 0},
                   c.what);
        ModelDataFlush();
    }
}

TEST_F(MdlAnimTest, WhatIsLinkedForOneMovementLeavesAtItsEnd)
{
    const Owned<HModel> arm = CreateArm();
    Owned<HModel> spark = CreateArm();
    ModelPlaySequence(arm.get(), WALK, 0);
    ASSERT_TRUE(ModelLink(arm.get(), HAND, spark.get(), MODEL_LINK_ONCE));
    spark.reset();
    EXPECT_EQ(Animate(arm, 0.9f), 2u);
    EXPECT_EQ(Animate(arm, 0.2f), 2u) << "its last picture";
    EXPECT_EQ(Animate(arm, 0.1f), 1u);
    EXPECT_EQ(MdlGetInstance(arm.get())->childCount, 0u);
}

TEST_F(MdlAnimTest, GroupsSwitchTheirLocationsOff)
{
    constexpr uint32_t NO_GROUP = 31;
    SkeletonFile file = Arm();
    file.Add(MDL_SECTION_VISIBILITY_GROUPS,
             BytesOf(MdlFileVisibilityGroup{NO_GROUP, 1, 0, 2}, MdlTime{0}, MdlTime{MDL_SECOND / 2}));
    GeometryFile geometry;
    geometry.header.visibilityActionCount = 1;
    geometry.visibility = BytesOf(uint32_t{1}, MdlVisibilityAction{MdlVisibilityKind::LOCATION, 0});
    const Owned<HModel> arm = Create(Save("arm.mdl", file, geometry));
    const Owned<HModel> sword = CreateArm();
    ASSERT_TRUE(ModelLink(arm.get(), HAND, sword.get()));
    EXPECT_EQ(Animate(arm, 0.4f), 2u);
    Animate(arm, 0.2f);
    EXPECT_EQ(Animate(arm, 0.1f), 1u);
}

TEST_F(MdlAnimTest, DetailGoesByTheDistanceToTheEye)
{
    const Owned<HModel> arm = CreateArm();     // as tall as a person
    ModelSetLocation(arm.get(), {});
    ModelViewPush();
    const auto levelFrom = [&](float distance)
    {
        ModelViewChanged({distance, 0, 0}, {-1, 0, 0});
        Animate(arm, 0);
        return MdlGetInstance(arm.get())->detail & MDL_DETAIL_LEVEL;
    };
    EXPECT_EQ(levelFrom(499), uint32_t{MDL_DETAIL_FINE});
    EXPECT_EQ(levelFrom(501), uint32_t{MDL_DETAIL_MIDDLE});
    EXPECT_EQ(levelFrom(1251), uint32_t{MDL_DETAIL_COARSE});
    ModelForceFullDetail(true);
    EXPECT_EQ(levelFrom(1251), uint32_t{MDL_DETAIL_FINE});
    ModelForceFullDetail(false);
    ModelViewPop();
}

TEST_F(MdlAnimTest, BillboardsTurnToTheEye)
{
    const Vec3 direction = Vec3{1, 2, 2} / 3;
    const struct
    {
        uint32_t flag;
        Vec3 faces;
    } cases[] = {
        {MDL_BONE_BILLBOARD, -direction},
        {MDL_BONE_BILLBOARD_UPRIGHT, Vec3{-1, -2, 0} / std::sqrt(5.0f)},
    };
    ModelViewPush();
    ModelViewChanged({}, direction);
    ModelViewChanged({}, {0, 0, 1});     // straight down: as before
    for (const auto& c : cases)
    {
        SkeletonFile file;
        file.sections[MDL_SECTION_BONES] = BytesOf(MdlFileBone{{}, c.flag});
        file.header.lastDepth |= MDL_TURNS_TO_CAMERA;
        file.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{IdNumber(HAND), {}, 0, 0}));
        const Owned<HModel> model = Create(Save("flame.mdl", file));
        ModelSetPosition(model.get(), {}, {1, 0, 0});
        Animate(model, 0);
        std::vector<Vec3> directions;
        HandOf(model, &directions);
        ExpectNear(directions[0], c.faces);
        ModelDataFlush();
    }
    ModelViewPop();
}

namespace
{
GeometryFile Torch(uint32_t emitters = 1)
{
    MdlEmitter emitter = {};
    emitter.bone = -1;
    emitter.size = 1;
    emitter.lifetime[0] = emitter.lifetime[1] = 1;
    emitter.sourceCount = 1;
    MdlFileSource source = {};
    source.kind = MDL_SOURCE_BALL;
    source.interval = 0.01f;
    source.leastWeight = source.mostWeight = 1;
    GeometryFile geometry;
    ByteWriter out(geometry.emitters);
    out.WriteList(std::vector<MdlEmitter>(emitters, emitter));
    out.WriteList(std::vector<MdlFileSource>(emitters, source));
    geometry.header.emitterSize = static_cast<uint32_t>(geometry.emitters.size());
    geometry.header.emitterCount = geometry.header.sourceCount = emitters;
    return geometry;
}
}

TEST_F(MdlAnimTest, ParticlesOutliveWhatTheyComeFrom)
{
    const Owned<HModel> torch = Create(Save("torch.mdl", Arm(), Torch()));
    Animate(torch, 0.004f);
    EXPECT_EQ(ModelRetire(torch.get(), false), 0) << "too short a time for any";
    Animate(torch, 0.5f);
    const float left = ModelRetire(torch.get(), true);
    EXPECT_GT(left, 0.5f);
    Animate(torch, left + 0.01f);
    EXPECT_EQ(ModelRetire(torch.get(), true), 0) << "no new ones come";
}

namespace
{
// Each part has constants of its own, which are told in each frame.
GeometryFile Shimmer()
{
    constexpr uint16_t PARTS = 250;
    constexpr uint8_t CONSTANTS = 100;
    GeometryFile file;
    file.header.geosetCount = PARTS;
    file.geosets.clear();
    for (uint32_t i = 0; i < PARTS; ++i)
        Append(file.geosets, GeometryFile::Triangle(1));
    file.header.binaryMaterialCount = 1;
    file.header.constantCount = CONSTANTS;
    file.binaryMaterials = BytesOf(MdlFileBinaryMaterial{0, 0, 0, 0, CONSTANTS, 0});
    ByteWriter(file.binaryMaterials).WriteList(std::vector<uint32_t>(2 * CONSTANTS));
    for (uint32_t i = 0; i < CONSTANTS; ++i)
        Append(file.binaryMaterials, BytesOf(std::array<char, 2>{"a"}));
    return file;
}

GeometryFile Chandelier()
{
    GeometryFile file;
    file.header.lightCount = MDL_LIGHTS_MAX;
    ByteWriter(file.lights).WriteList(std::vector<MdlLight>(MDL_LIGHTS_MAX));
    return file;
}

// Cloth that takes as long as it may.
GeometryFile Net()
{
    constexpr uint16_t VERTICES = 2800, SHAPES = 3;
    MdlFileCloth cloth = {};
    cloth.rangeCount = cloth.rangeBoneCount = cloth.pinnedCount = cloth.texCoordSets = 1;
    cloth.iterations = 31;
    cloth.vertexCount = VERTICES;
    cloth.indexCount = 3;
    cloth.shapeCount = SHAPES;
    Bytes body = BytesOf(cloth, uint32_t{1}, uint32_t{0}, uint32_t{0}, std::array<float, VERTICES * 5>{},
                         std::array<uint16_t, 3>{0, 1, 2});
    ByteWriter(body).WriteList(std::vector<MdlClothShape>(SHAPES));
    GeometryFile file;
    file.header.flags = MDL_FILE_CLOTH;
    file.cloth = BytesOf(static_cast<uint32_t>(body.size()), uint32_t{1});
    Append(file.cloth, body);
    return file;
}
}

// A map may have thousands of them.
TEST_F(MdlAnimTest, ModelsWithManyEffectsDontFillTheMemory)
{
    constexpr size_t MANY = 300;
    for (const std::u16string& file :
         {Save("torch.mdl", Arm(), Torch(MDL_EMITTERS_MAX)), Save("shimmer.mdl", Arm(), Shimmer(), {}, {u"glass"}),
          Save("chandelier.mdl", Arm(), Chandelier()), Save("net.mdl", Arm(), Net())})
    {
        std::vector<Owned<HModel>> models;
        for (size_t i = 0; i < MANY; ++i)
            models.push_back(Create(file));
        EXPECT_TRUE(ModelIsLoaded(models[MANY / 10].get()));
        EXPECT_FALSE(ModelIsLoaded(models.back().get()));
        models.erase(models.begin(), models.begin() + MANY / 10);
        EXPECT_TRUE(ModelIsLoaded(Create(file).get())) << "what is gone leaves its room to others";
    }
}

TEST_F(MdlAnimTest, NorDoModelsOnWhichManyOthersCouldHang)
{
    constexpr uint32_t PLACES_OF_BONE = 31, MANY = 1200;
    SkeletonFile rack;
    for (uint32_t i = 0; i < MDL_RECORDS_MAX; ++i)
    {
        if (i && i % PLACES_OF_BONE == 0)
            rack.AddBone({{}, 1}, BytesOf(std::array<uint16_t, 3>{}));
        rack.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{IdNumber(HAND), {}, i / PLACES_OF_BONE, 0}));
    }
    const std::u16string file = Save("rack.mdl", rack);
    const Owned<HModel> arm = CreateArm();
    std::vector<Owned<HModel>> racks;
    for (uint32_t i = 0; i < MANY; ++i)
        racks.push_back(Create(file));
    EXPECT_FALSE(ModelLink(racks.back().get(), HAND, arm.get()));
    EXPECT_TRUE(ModelLink(racks.front().get(), HAND, arm.get()));
}

// Else a street of lamps would leave no room in a picture for its houses.
TEST_F(MdlAnimTest, LightsTakeLittleRoomInAPicture)
{
    const Owned<HModel> lit = Create(Save("lit.mdl", Arm(), Chandelier())), dark = Create(Save("dark.mdl", Arm()));
    EXPECT_LT(ModelGetWork(lit.get()), ModelGetWork(dark.get()) + 1000);
}

TEST_F(MdlAnimTest, WhatHadToWaitForItsMaterialsFadesIn)
{
    const Owned<HModel> arm = CreateArm();
    MdlInstance& instance = *MdlGetInstance(arm.get());
    instance.detail = (instance.detail & ~MDL_DETAIL_READY) | MDL_DETAIL_FADES_IN;
    EXPECT_EQ(Animate(arm, 0), 0u);
    ModelAdvanceTime(0.2f);
    EXPECT_EQ(Animate(arm, 0), 2u) << "with its depth";
    EXPECT_EQ(instance.opacity, 127);
    ModelAdvanceTime(0.2f);
    Animate(arm, 0);
    EXPECT_EQ(instance.opacity, 255);
}

// No sword floats alone while the textures of who carries it are on their way.
TEST_F(MdlAnimTest, WhatIsHeldComesWithItsHolder)
{
    const Owned<HModel> arm = CreateArm(), sword = CreateArm();
    for (const Owned<HModel>* model : {&arm, &sword})
        MdlGetInstance(model->get())->detail &= ~uint32_t{MDL_DETAIL_READY};
    ASSERT_TRUE(ModelLink(arm.get(), HAND, sword.get()));
    Owned<HGrMaterial>& material = MdlGetInstance(arm.get())->opaqueMaterials->slots[0].material;
    Owned<HGrMaterial> arriving = std::move(material);
    {
        const CheckRecorder noMaterial;
        EXPECT_EQ(Animate(arm, 0), 0u);
    }
    material = std::move(arriving);
    Animate(arm, 0);
    ModelAdvanceTime(0.2f);
    EXPECT_EQ(Animate(arm, 0), 4u) << "both with their depth";
}

TEST_F(MdlAnimTest, WhatArrivesWhileNobodySeesItIsThereAtOnce)
{
    for (const bool isUnseen : {false, true})
    {
        ModelSetUnseen(isUnseen);
        const Owned<HModel> arm = CreateArm();
        MdlInstance& instance = *MdlGetInstance(arm.get());
        instance.detail &= ~uint32_t{MDL_DETAIL_READY};
        Owned<HGrMaterial>& material = instance.opaqueMaterials->slots[0].material;
        Owned<HGrMaterial> arriving = std::move(material);
        {
            const CheckRecorder noMaterial;     // which stands for one whose textures are on their way
            EXPECT_EQ(Animate(arm, 0), 0u);
        }
        material = std::move(arriving);
        Animate(arm, 0);
        EXPECT_EQ(instance.opacity, isUnseen ? 255 : 0);
    }
    ModelSetUnseen(false);
}

TEST(MdlClock, LoopsGoOnAfterADay)
{
    for (int i = 0; i < 5; ++i)
        ModelAdvanceTime(18000);
    const MdlTime before = MdlGetLoopTime(7 * MDL_SECOND);
    ModelAdvanceTime(0.5f);
    EXPECT_GE(before, 0);
    EXPECT_EQ(MdlGetLoopTime(7 * MDL_SECOND), (before + MDL_SECOND / 2) % (7 * MDL_SECOND));
}

TEST(MdlView, AtMostNineAreKept)
{
    CheckRecorder checks;
    for (int i = 0; i < 8; ++i)
        ModelViewPush();
    EXPECT_EQ(checks.Take(), 0u);
    ModelViewPush();
    EXPECT_EQ(checks.Take(), 1u);
    for (int i = 0; i < 8; ++i)
        ModelViewPop();
    EXPECT_EQ(checks.Take(), 0u);
    ModelViewPop();
    EXPECT_EQ(checks.Take(), 1u);
}
