#include "AgentView/AvGhost.h"
#include "AgentView/AvRun.h"
#include "Engine/Map/MapRecord.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrTrans.h"
#include "Map/Terrain/TerrainFixture.h"
#include "Model/MdlTrack.h"
#include "Model/ModelFile.h"
#include "Model/ModelPick.h"

#include <random>

namespace
{
int s_ended;

// A white prism that stands where its agent is.
class TestView : public IAgentView
{
public:
    explicit TestView(AgentId agent, AvKind kind = AV_KIND_GADGET, const char16_t* file = nullptr)
        : IAgentView(agent, kind)
    {
        const Owned<HModel> made(file ? ModelCreate(file, position, MODEL_READY_AT_ONCE)
                                      : ModelCreate(FileId{1}, position, MODEL_READY_AT_ONCE));
        SetModel(made.get());
    }
    ~TestView() override { ++s_ended; }

    void CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models) override
    {
        Fade();
        ModelAnimate(model.get(), isCulled ? nullptr : &models, seconds);
        flags |= AV_DRAWN;
    }
    AvTag GetTagInfo(AvTagDetail*) const override { return {.name = CodedText(u"\x108\x107x\x1")}; }
    bool HitTest(const Vec3& origin, const Vec3& direction, float& distance) const override
    {
        return !isThin && IAgentView::HitTest(origin, direction, distance);
    }

    bool isThin = false;     // its cylinder is much smaller than its model
};

class AvTest : public AvRun
{
protected:
    IAgentView& Add(AgentId agent, const PathPos& place, AvKind kind = AV_KIND_GADGET)
    {
        Receive(Standing(agent, place));
        return AvManagerAddView(std::make_unique<TestView>(agent, kind));
    }
};
}

TEST_F(AvTest, FollowsItsAgent)
{
    const IAgentView& view = Add(AGENT, {1000, 1000});
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1000, 1500}});
    // Nothing of the time is lost, however short the frames are.
    const TimeMs before = AgGetContext()->shown.timers.Now();
    for (int i = 0; i < 300; ++i)
        AvUpdate(1.0f / 300);
    EXPECT_NEAR(AgGetContext()->shown.timers.Now() - before, 1000, 1);
    EXPECT_NEAR(view.position.y, 1100, 1);
    EXPECT_NEAR(view.facing.y, 1, 1e-5);
    EXPECT_NEAR(AvAgentGetVelocity(AGENT).y, 100, 1);
    EXPECT_GT(AvAgentGetHeight(AGENT), 0);
    AvUpdate(0);
}

TEST_F(AvTest, StandsOnTheGroundAroundItHoweverWideItIs)
{
    const Rect map = MapGetRect();
    AgSetMapBounds(map);
    Shape(*MapGetCurrent()->terrain, [](uint32_t column, uint32_t) { return column < 10 ? -500.0f : 0.0f; });
    IAgentView& view = Add(AGENT, {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2});
    view.SetScale(1e5f, false);
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{map.x1 - 100, (map.y0 + map.y1) / 2}});
    Play(0.1f);
    EXPECT_NEAR(view.position.z, 0, 2);
}

TEST_F(AvTest, TagsFollowTheFilters)
{
    IAgentView& view = Add(AGENT, {1000, 1000});
    AvManagerSetTagFilter(AV_KIND_GADGET);
    EXPECT_EQ(Posted(), "TagShown ");
    view.SetHighlight(true);
    EXPECT_EQ(Posted(), "TagChanged ");
    AvAgentsHidePush();
    AvAgentsHidePush();
    AvAgentsHidePop();
    EXPECT_EQ(Posted(), "TagHidden ");
    AvAgentsHidePop();
    EXPECT_EQ(Posted(), "TagShown ");
    AvTagsTell();
    EXPECT_EQ(Posted(), "TagShown ") << "for a window that is new";

    // Near ones only, as long as they are near.
    view.SetHighlight(false);
    AvManagerSetTagFilter(AV_KIND_ITEM);
    AvManagerSetNearTagFilter(AV_KIND_GADGET);
    Posted();
    AvManagerSetViewPoint({1000, 1000, 0});
    AvUpdate(0.01f);
    EXPECT_EQ(Posted(), "TagShown ");
    AvManagerSetViewPoint({9000, 1000, 0});
    AvUpdate(0.01f);
    EXPECT_EQ(Posted(), "TagHidden ");

    // The server uses the id again before the view has gone.
    const int before = s_ended;
    Add(AGENT, {1200, 1000});
    EXPECT_EQ(s_ended, before + 1);
    EXPECT_EQ(AvAgentGetPosition(AGENT).x, 1200);
}

TEST_F(AvTest, PicksWhatIsUnderTheMouse)
{
    const Rect map = MapGetRect();
    const Vec2 middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
    AgSetMapBounds(map);
    auto& near = static_cast<TestView&>(Add(AGENT, {middle.x, middle.y + 1000}));
    Add(OTHER, {middle.x, middle.y + 2000}, AV_KIND_ITEM);
    const Vec3 eye = {middle.x, middle.y, AvAgentGetPosition(AGENT).z - 30};
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 0.8f, 8000);
    GrTransLookAt(GR_TRANS_VIEW, eye, eye + Vec3{0, 100, 0}, {0, 0, -1});
    AvSetCamera(eye, eye + Vec3{0, 100, 0});
    std::vector<HGrModel> models;
    const AvCollected collected = AvCollectModels(models, 0.01f);
    EXPECT_EQ(collected.count, 2u);

    constexpr uint32_t ANY = AV_KIND_GADGET | AV_KIND_ITEM;
    EXPECT_EQ(AvPickAgent(ANY, {0, 0}), AGENT);
    EXPECT_EQ(AvPickAgent(AV_KIND_ITEM, {0, 0}), OTHER);
    EXPECT_EQ(AvPickAgent(AV_KIND_CHARACTER, {0, 0}), AgentId{});
    EXPECT_EQ(AvPickAgent(ANY, {0.9f, 0.9f}), AgentId{});
    EXPECT_EQ(AvQueryRect(map, ANY).size(), 2u);
    EXPECT_EQ(AvEnumAgents(AV_KIND_ITEM), std::vector{OTHER});

    near.isThin = true;
    EXPECT_EQ(AvPickAgent(ANY, {0, 0}), AGENT) << "it is seen there, before the other one";
    near.isThin = false;

    // Of two at one place it is the later one.
    constexpr AgentId LATER{40};
    Add(LATER, {middle.x, middle.y + 1000});
    AvCollectModels(models, 0.01f);
    EXPECT_EQ(AvPickAgent(ANY, {0, 0}), LATER);
}

TEST_F(AvTest, DrawsTheNearestOfThousands)
{
    constexpr uint32_t MOST = 1024, FIRST = 100;
    const Rect map = MapGetRect();
    const Vec2 middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
    AgSetMapBounds(map);
    const IAgentView& own = Add(AGENT, {middle.x, middle.y + 1200});
    const IAgentView& far = Add(OTHER, {middle.x, middle.y + 1100});
    for (uint32_t i = 0; i < MOST - 1; ++i)
        Add(AgentId{FIRST + i}, {middle.x, middle.y + 1000});
    AvSetCamera({middle.x, middle.y, 0}, {middle.x, middle.y + 100, 0});
    AvManagerSetViewAgent(AGENT);
    std::vector<HGrModel> models;
    EXPECT_EQ(AvCollectModels(models, 0.01f).count, MOST);
    EXPECT_TRUE(AvManagerIsVisible(own)) << "wherever it stands";
    EXPECT_FALSE(AvManagerIsVisible(far));
}

// A picture that stands for a far model is larger than that, but not all machines draw any.
TEST_F(AvTest, PicksTheSameWithAndWithoutPictures)
{
    SkeletonFile skeleton;
    skeleton.header.flags = MDL_FILE_IMPOSTOR;
    skeleton.header.impostorDistance = 1500;
    skeleton.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{MODEL_CYLINDER_BODY, 300, 100, 0}));
    skeleton.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{MODEL_CYLINDER_SELECTION, 5, 10, 0}));
    GeometryFile geometry;
    geometry.header.geosetCount = 2;
    Append(geometry.geosets, GeometryFile::Triangle());
    ChunkedFile file(skeleton, geometry);
    m_root.Write("wolf.mdl", file.Save());
    m_device.layer.Callbacks()->deviceSetSetting(GrDeviceGetDefaultId(), static_cast<uint32_t>(GrBank::WINDOWED),
                                                 GR_SET_CAPS, DDI_CAP_TARGETS | DDI_CAP_ALPHA_TARGETS, false);
    ModelImpostorsCreate();

    const Rect map = MapGetRect();
    const Vec2 middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
    AgSetMapBounds(map);
    Receive(Standing(AGENT, {middle.x, middle.y + 2000}));
    const IAgentView& wolf = AvManagerAddView(std::make_unique<TestView>(AGENT, AV_KIND_GADGET, u"C:\\wolf.mdl"));
    ASSERT_TRUE(ModelIsLoaded(wolf.model.get()));
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransPerspective(GR_TRANS_PROJECTION, 0.8f, 8000);
    // From afar, and from near while the picture still fades.
    for (const float distance : {2000.0f, 1000.0f})
        for (const bool hasPictures : {true, false})
        {
            if (!hasPictures)
                ModelSuspendImpostors(true);
            const Vec3 eye = wolf.position + Vec3{0, -distance, -50};
            GrTransLoadIdentity(GR_TRANS_VIEW);
            GrTransLookAt(GR_TRANS_VIEW, eye, eye + Vec3{0, 100, 0}, {0, 0, -1});
            AvSetCamera(eye, eye + Vec3{0, 100, 0});
            ModelAdvanceTime(0.1f);
            ModelViewChanged(eye, {0, 1, 0});
            std::vector<HGrModel> models;
            AvCollectModels(models, 0.1f);
            EXPECT_EQ(models.size() > 1, hasPictures && distance < 1500);
            Vec3 beside[] = {wolf.Centre() + Vec3{200, 0, -45}};
            GrTransTransformPoints(GR_TRANS_VIEW, false, beside);
            GrTransTransformPoints(GR_TRANS_PROJECTION, false, beside);
            const Vec2 point = {beside[0].x / beside[0].z, beside[0].y / beside[0].z};
            EXPECT_EQ(AvPickAgent(AV_KIND_GADGET, point), distance > 1500 ? AGENT : AgentId{}) << hasPictures;
            if (!hasPictures)
                ModelSuspendImpostors(false);
        }
    ModelImpostorsRelease();
}

// Each of its bones is scaled so much that its hand is nowhere.
TEST_F(AvTest, GhostsTurnInAnyHand)
{
    constexpr ModelLocationId HAND{5};
    constexpr uint16_t BONES = 6;
    SkeletonFile skeleton;
    skeleton.header.lastDepth = BONES + 1;
    skeleton.header.ownLocation = IdNumber(HAND);
    for (uint16_t i = 0; i < BONES; ++i)
        skeleton.AddBone({{1, 0, -2}, 0},
                         BytesOf(std::array<uint16_t, 3>{0, 0, 1}, MdlTime{0}, Vec3{1e9f, 1e9f, 1e9f}));
    skeleton.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{IdNumber(HAND), {3, 2, -4}, BONES, 0}));
    GeometryFile geometry;
    geometry.header.geosetCount = 1;
    ChunkedFile file(skeleton, geometry);
    m_root.Write("long.mdl", file.Save());

    const Rect map = MapGetRect();
    const Vec2 middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
    AgSetMapBounds(map);
    Receive(Standing(AGENT, {middle.x, middle.y}));
    const IAgentView& view = AvManagerAddView(std::make_unique<TestView>(AGENT, AV_KIND_GADGET, u"C:\\long.mdl"));
    const Owned<HModel> model(ModelCreate(u"C:\\long.mdl", {}, MODEL_READY_AT_ONCE));
    const AvGhostId ghost = AvGhostCreateAtAgent(model.get(), AGENT, {}, INFINITY, 0);
    AvGhostAttach(ghost, AGENT);
    AvGhostFaceTarget(ghost, AGENT);
    AvSetCamera({middle.x, middle.y - 100, -50}, {middle.x, middle.y, -50});
    for (int i = 0; i < 3; ++i)
        Play(0.1f);
    EXPECT_TRUE(view.HasFlag(AV_DRAWN));
    EXPECT_EQ(AvUtilGetLinkLocation(view.model.get(), HAND), view.position);
}

// Who is aside of the mouse isn't asked further. That must leave out nobody whom it meets, however he moves and whatever
// hangs on him.
TEST_F(AvTest, LeavesOutOnlyWhomTheRayMisses)
{
    constexpr ModelLocationId HAND{5};
    SkeletonFile skeleton;
    skeleton.header.lastDepth = 2;
    constexpr std::array<MdlTime, 3> TIMES = {0, MDL_SECOND / 4, MDL_SECOND / 2};
    constexpr std::array<Vec3, 3> WAYS = {{{0, 0, 0}, {1, 0, -1}, {-2, 0, 0}}};
    constexpr std::array<Vec3, 3> SCALES = {{{1, 1, 1}, {1.5f, 1, 1}, {1, 1, 1.2f}}};
    constexpr std::array<MdlQuat, 3> TURNS = {{{0, 0, 0, 1}, {0.6f, 0, 0, 0.8f}, {0, 0.8f, 0.6f, 0}}};
    skeleton.AddBone({{1, 0, -2}, 0},
                     BytesOf(std::array<uint16_t, 3>{3, 3, 3}, TIMES, WAYS, TIMES, TURNS, TIMES, SCALES));
    skeleton.Add(MDL_SECTION_LOCATIONS, BytesOf(MdlLocation{IdNumber(HAND), {3, 2, -4}, 1, 0}));
    for (const uint32_t cylinder : {MODEL_CYLINDER_BODY, MODEL_CYLINDER_SELECTION})
        skeleton.Add(MDL_SECTION_CYLINDERS, BytesOf(MdlFileCylinder{cylinder, 2, 5, 0}));
    GeometryFile geometry;
    geometry.header.geosetCount = 2;
    Append(geometry.geosets, GeometryFile::Triangle());
    geometry.geosets[geometry.geosets.size() - sizeof(uint32_t)] = 1;     // it follows the second bone
    ChunkedFile file(skeleton, geometry);
    m_root.Write("armed.mdl", file.Save());

    const Rect map = MapGetRect();
    const Vec2 middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
    AgSetMapBounds(map);
    std::mt19937 random(1);
    const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
    constexpr uint32_t PEOPLE = 20;
    for (uint32_t i = 0; i < PEOPLE; ++i)
    {
        const AgentId agent{100 + i};
        Receive(Standing(agent, {middle.x + between(-600, 600), middle.y + between(300, 2000)}));
        auto made = std::make_unique<TestView>(agent, AV_KIND_GADGET, u"C:\\armed.mdl");
        const Owned<HModel> held(ModelCreate(u"C:\\armed.mdl", {}, MODEL_READY_AT_ONCE));
        ASSERT_TRUE(i % 2 || ModelLink(made->model.get(), HAND, held.get()));
        AvManagerAddView(std::move(made)).SetScale(between(3, 12), true);
    }

    int hits = 0, leftOut = 0;
    for (int frame = 0; frame < 20; ++frame)
    {
        const Vec3 eye = {middle.x + between(-300, 300), middle.y, between(-400, 0)};
        AvSetCamera(eye, eye + Vec3{0, 100, 0});
        Play(0.02f);
        for (int i = 0; i < 100; ++i)
        {
            const IAgentView& aim = *AvManagerFindView(AgentId{100 + static_cast<uint32_t>(random() % PEOPLE)});
            const Vec3 beside = {between(-40, 40), between(-40, 40), between(-120, 20)};
            const Vec3 direction = Vec3NormalizeTo(aim.position + beside - eye);
            const float range = between(100, 4000);
            for (uint32_t agent = 100; agent < 100 + PEOPLE; ++agent)
            {
                IAgentView& view = *AvManagerFindView(AgentId{agent});
                const bool isAsked = view.MayHitModels(eye, direction, range);
                float distance = range;
                const bool isHit = ModelIntersectSurface(view.model.get(), eye, direction, 0.01f, distance);
                EXPECT_TRUE(isAsked || !isHit) << agent << " in frame " << frame;
                hits += isHit;
                leftOut += !isAsked;
            }
        }
    }
    EXPECT_GT(hits, 200);
    EXPECT_GT(leftOut, 30000) << "of 40000";
}

TEST_F(AvTest, StraightDownNothingIsNearTheRay)
{
    const IAgentView& view = Add(AGENT, {1000, 1000});
    const Vec3 above = view.position - Vec3{0, 0, 500};
    EXPECT_FALSE(view.IsNearRay(above, {0, 0, 1}, 1000, 0.1f));
    float distance = 1000;
    EXPECT_TRUE(view.HitTest(above, {0, 0, 1}, distance));
    EXPECT_NEAR(distance, 500 - view.Height(), 0.01);
}

TEST_F(AvTest, KnowsCharactersThatNobodySees)
{
    EXPECT_FALSE(AvCharIsKnown(AGENT));
    EXPECT_EQ(AvCharGetLevel(AGENT), LEVEL_UNKNOWN);
    EXPECT_EQ(AvCharGetHealth(AGENT).fraction, 1);
    EXPECT_EQ(AvCharGetAllegiance(AGENT), Allegiance::NONE);
    EXPECT_EQ(AvAgentGetKind(AgentId{70000}), AV_KIND_NONE);

    AvCharSetLevelNow(AGENT, 12);
    AvCharSetMeterMax(AGENT, METER_HEALTH, 100);
    AvCharSetMeter(AGENT, METER_HEALTH, 0.9f, 0);
    EXPECT_TRUE(AvCharIsKnown(AGENT));
    EXPECT_EQ(AvCharGetLevel(AGENT), 12u);
    EXPECT_FLOAT_EQ(AvCharGetHealth(AGENT).fraction, 0.9f);
    AvCharHealthChange(AGENT, OTHER, -0.4f, 0, 0);
    EXPECT_FLOAT_EQ(AvCharGetHealth(AGENT).fraction, 0.6f);
    AvCharHealthChange(AGENT, OTHER, -0.4f, 0, 2);
    EXPECT_FLOAT_EQ(AvCharGetHealth(AGENT).fraction, 0.6f);
    AvCharSetStateFlags(AGENT, CHAR_DEAD);
    const CharMeterDisplay dead = AvCharGetHealth(AGENT);
    EXPECT_EQ(dead.fraction, 0);
    EXPECT_EQ(dead.value, 1);
    EXPECT_EQ(dead.maximum, 100u);
}

TEST(CharMeter, KeepsWhatWasGained)
{
    const struct
    {
        uint32_t former, maximum;
        float fraction, expected;
    } cases[] = {{100, 200, 0.5f, 0.75f}, {200, 100, 0.75f, 0.5f}, {0, 100, 0.5f, 0.5f}, {100, 50, 0.25f, -0.5f}};
    for (const auto& c : cases)
    {
        CharMeter meter{.value = c.fraction, .maximum = c.former};
        meter.SetMaximum(c.maximum);
        EXPECT_FLOAT_EQ(meter.value, c.expected) << c.former << " to " << c.maximum;
    }
    CharMeter meter{.adjusted = 0.2f};
    EXPECT_FLOAT_EQ(meter.Adjust(-1), -0.2f);
    EXPECT_FLOAT_EQ(meter.Adjust(2), 1);
}
