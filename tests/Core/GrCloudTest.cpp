#include "TestGeometry.h"
#include "TestModel.h"

#include "Graphics/Core/GrCloud.h"

#include <memory>
#include <set>

namespace
{
constexpr uint32_t ON[] = {1};

Vec3 CentreOf(const DrawnEffect& drawn, size_t particle)
{
    return (drawn.vertices[4 * particle].position + drawn.vertices[4 * particle + 2].position) / 2;
}

struct TestCloud
{
    explicit TestCloud(const GrCloudDesc& desc) : cloud(GrCloudCreate(desc)) {}
    ~TestCloud() { GrTransLoadIdentity(GR_TRANS_MODEL); }

    void Place(const Vec3& place)
    {
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransTranslate(GR_TRANS_MODEL, place);
        GrCloudSetEmitterTransform(cloud.get(), 0);
    }
    bool Update(float seconds) { return GrCloudUpdate(cloud.get(), seconds, ON); }
    DrawnEffect Draw(uint32_t drawFlags = 0) const { return DrawEffect(cloud.get(), drawFlags); }
    size_t Count() const { return Draw().vertices.size() / 4; }

    Owned<HGrCloud> cloud;
};

GrEmitterDesc PointEmitter(float interval)
{
    GrEmitterDesc desc;
    desc.interval = interval;
    return desc;
}
}

TEST(GrCloud, EmitsEvenlyAlongItsWayUntilItStops)
{
    const TestDevice device;
    TestCloud test({.lifetime = {1, 1}});
    ASSERT_EQ(GrCloudAddEmitter(test.cloud.get(), PointEmitter(0.1f)), 0);
    test.Place({0, 0, 0});
    EXPECT_FALSE(test.Update(0));
    EXPECT_TRUE(test.Update(0.01f)) << "a new emitter emits at once";
    ASSERT_EQ(test.Count(), 1u);

    test.Place({10, 0, 0});
    test.Update(0.5f);
    const DrawnEffect drawn = test.Draw();
    ASSERT_TRUE(drawn.IsSound());
    ASSERT_EQ(drawn.vertices.size(), 4 * 6u);
    ASSERT_EQ(drawn.indices.size(), 6 * 6u);
    std::vector<float> places;
    for (size_t i = 0; i < 6; ++i)
        places.push_back(CentreOf(drawn, i).x);
    std::sort(places.begin(), places.end());
    for (size_t i = 1; i < places.size(); ++i)
        EXPECT_GT(places[i], places[i - 1] + 0.3f) << i;

    // A pause longer than any life leaves only those that would still live.
    test.Update(60);
    EXPECT_GE(test.Count(), 9u);
    EXPECT_LE(test.Count(), 11u);

    const float left = GrCloudStopEmitters(test.cloud.get());
    EXPECT_NEAR(left, 1, 0.11f);
    EXPECT_TRUE(test.Update(left / 2));
    EXPECT_FALSE(test.Update(left / 2 + 0.01f));
    EXPECT_EQ(test.Count(), 0u);
    EXPECT_TRUE(DynamicOf(test.cloud.get()).Bound().IsEmpty());
}

TEST(GrCloud, ParticlesMeetPlanesFromTheirFrontOnly)
{
    const TestDevice device;
    const struct
    {
        GrCloudResponse response;
        float start;
        float z;     // after a second; -1 when it is gone
    } cases[] = {
        {GrCloudResponse::BOUNCE, 5, 5},  {GrCloudResponse::SLIDE, 5, 0},     {GrCloudResponse::STOP, 5, 0},
        {GrCloudResponse::VANISH, 5, -1}, {GrCloudResponse::VANISH, -1, -11},
    };
    for (const auto& c : cases)
    {
        TestCloud test({.lifetime = {9, 9}});
        GrEmitterDesc emitter = PointEmitter(100);
        emitter.velocity = {0, 0, -10};
        GrCloudAddEmitter(test.cloud.get(), emitter);
        const GrCloudPlane plane[] = {{{0, 0, 1, 0}, c.response, 0}};
        GrCloudSetPlanes(test.cloud.get(), plane);
        test.Place({0, 0, c.start});
        test.Update(1e-4f);
        for (int i = 0; i < 100; ++i)
            test.Update(0.01f);
        const DrawnEffect drawn = test.Draw();
        if (c.z == -1)
            EXPECT_TRUE(drawn.vertices.empty());
        else if (!drawn.vertices.empty())
            EXPECT_NEAR(CentreOf(drawn, 0).z, c.z, 0.2f) << static_cast<int>(c.response) << " from " << c.start;
        else
            ADD_FAILURE() << "gone";
    }
}

TEST(GrCloud, ParticlesThatComeToRestStayOnTheGround)
{
    const TestDevice device;
    for (const GrCloudResponse response : {GrCloudResponse::BOUNCE, GrCloudResponse::SLIDE, GrCloudResponse::STOP})
    {
        TestCloud test({.acceleration = {3, 0, -10}, .drag = 2, .lifetime = {20, 20}});
        GrEmitterDesc emitter = PointEmitter(0.05f);
        emitter.randomSpeed = {0, 3};
        GrCloudAddEmitter(test.cloud.get(), emitter);
        const GrCloudPlane ground[] = {{{0, 0, 1, -1000}, response, 0}};
        GrCloudSetPlanes(test.cloud.get(), ground);
        test.Place({0, 0, 1004});
        for (int i = 0; i < 900; ++i)
            test.Update(1 / 60.0f);
        const DrawnEffect drawn = test.Draw();
        ASSERT_GT(drawn.vertices.size(), 1000u);
        for (size_t i = 0; i < drawn.vertices.size() / 4; ++i)
            EXPECT_GT(CentreOf(drawn, i).z, 999.9f) << static_cast<int>(response);
    }
}

TEST(GrCloud, ColorsSizesAndPicturesFollowTheAge)
{
    const TestDevice device;
    TestCloud test({.lifetime = {2, 2}});
    GrCloudAddEmitter(test.cloud.get(), PointEmitter(100));
    const GrSizeKey sizes[] = {{0, 1}, {2, 3}};
    GrCloudSetSizes(test.cloud.get(), sizes);
    const GrColorKey colors[] = {{0, 0xFF000000}, {2, 0xFFFF8040}};
    GrCloudSetColors(test.cloud.get(), colors);
    GrCloudSetFrames(test.cloud.get(), {2, 2, 0, 4, 1});
    test.Update(1e-4f);
    test.Update(1);
    const DrawnEffect drawn = test.Draw();
    ASSERT_EQ(drawn.vertices.size(), 4u);
    const GrEffectVertex& corner = drawn.vertices[0];
    EXPECT_NEAR(drawn.vertices[1].position.x - corner.position.x, 2, 0.05f);
    EXPECT_NEAR(static_cast<double>(corner.color >> 16 & 0xFF), 127, 2);
    EXPECT_EQ(corner.color >> 24, 0xFFu);
    EXPECT_EQ(corner.uv, (Vec2{0.5f, 0})) << "the second picture";
    EXPECT_EQ(test.Draw(0x2000).vertices[0].color, corner.color >> 1 & 0x7F7F7F7F);
}

TEST(GrCloud, SquaresFaceTheCameraHoweverTheyAreTurned)
{
    const TestDevice device;
    const Vec3 forward = {0.6f, 0.8f, 0};
    const GrMatrix view = GrMatrixLookTowards({0, -20, 0}, forward, {0, 0, -1});
    for (const uint32_t flags : {GR_CLOUD_SQUARES, GR_CLOUD_ROTATED})
    {
        TestCloud test({.lifetime = {9, 9}, .flags = flags});
        GrCloudAddEmitter(test.cloud.get(), PointEmitter(0.01f));
        test.Update(0.5f);
        const DrawnEffect drawn = DrawEffect(test.cloud.get(), 0, view);
        ASSERT_GT(drawn.vertices.size(), 100u);
        std::set<int> directions;
        for (size_t i = 0; i < drawn.vertices.size(); i += 4)
        {
            const Vec3 side = drawn.vertices[i + 1].position - drawn.vertices[i].position;
            const Vec3 down = drawn.vertices[i + 3].position - drawn.vertices[i].position;
            EXPECT_NEAR(Vec3Dot(side, forward), 0, 1e-4f);
            EXPECT_GT(Vec3Dot(Vec3Cross(down, side), forward), 0.4f) << "seen from the front";
            directions.insert(static_cast<int>(std::lround(10 * side.z)));
        }
        EXPECT_EQ(directions.size() > 5, flags == GR_CLOUD_ROTATED);
    }
}

TEST(GrCloud, DrawsTheFarthestFirstWhenAsked)
{
    const TestDevice device;
    TestCloud test({.lifetime = {9, 9}});
    GrEmitterDesc emitter = PointEmitter(0.01f);
    emitter.radius = {0, 50};
    GrCloudAddEmitter(test.cloud.get(), emitter);
    test.Update(2);
    const DrawnEffect drawn = test.Draw(GR_MATERIAL_SORTED);
    ASSERT_GT(drawn.vertices.size(), 400u);
    for (size_t i = 1; i < drawn.vertices.size() / 4; ++i)
        ASSERT_LE(CentreOf(drawn, i).z, CentreOf(drawn, i - 1).z) << i;
}

// A model may have hundreds, and stand everywhere.
TEST(GrCloud, ManyCloudsHaveNoMoreParticlesThanCanBeDrawn)
{
    const TestDevice device;
    constexpr size_t CLOUDS = 64, MOST_TOGETHER = 200'000;
    const auto fill = []
    {
        std::vector<std::unique_ptr<TestCloud>> clouds;
        size_t particles = 0;
        for (size_t i = 0; i < CLOUDS; ++i)
        {
            TestCloud& cloud = *clouds.emplace_back(std::make_unique<TestCloud>(GrCloudDesc{.lifetime = {100, 100}}));
            GrCloudAddEmitter(cloud.cloud.get(), PointEmitter(1e-5f));
            cloud.Place({0, 0, 0});
            cloud.Update(1);
            particles += cloud.Count();
        }
        return particles;
    };
    const size_t particles = fill();
    EXPECT_GT(particles, 50'000u);
    EXPECT_LT(particles, MOST_TOGETHER);
    EXPECT_EQ(fill(), particles) << "what is gone leaves its room to others";
}

// They take as long to make: a model of theirs alone held up each picture for seconds.
TEST(GrCloud, ParticlesThatVanishAtOnceTakeRoomFromOthers)
{
    const TestDevice device;
    TestCloud last({.lifetime = {1, 1}});
    GrCloudAddEmitter(last.cloud.get(), PointEmitter(1e-5f));
    {
        std::vector<std::unique_ptr<TestCloud>> clouds;
        for (size_t i = 0; i < 5; ++i)
        {
            TestCloud& cloud = *clouds.emplace_back(std::make_unique<TestCloud>(GrCloudDesc{.lifetime = {1, 1}}));
            GrEmitterDesc emitter = PointEmitter(1e-9f);
            emitter.velocity = {0, 0, -1e12f};
            GrCloudAddEmitter(cloud.cloud.get(), emitter);
            const GrCloudPlane below[] = {{{0, 0, 1, 1}, GrCloudResponse::VANISH, 0}};
            GrCloudSetPlanes(cloud.cloud.get(), below);
            EXPECT_FALSE(cloud.Update(0.1f));
        }
        EXPECT_FALSE(last.Update(0.1f));
    }
    EXPECT_TRUE(last.Update(0.1f));
}

TEST(GrCloud, TakesWhatFilesMayHold)
{
    const TestDevice device;
    EXPECT_FALSE(GrCloudCreate({.lifetime = {0, 1}}));
    EXPECT_FALSE(GrCloudCreate({.lifetime = {2, 1}}));

    // Far more particles than can be drawn.
    TestCloud many({.lifetime = {1, 100}});
    GrCloudAddEmitter(many.cloud.get(), PointEmitter(1e-30f));
    for (int i = 0; i < 5; ++i)
        many.Update(0.1f);
    EXPECT_LE(many.Draw().vertices.size(), GR_EFFECT_MOST_VERTICES);
    EXPECT_TRUE(many.Draw().IsSound());

    // An emitter without a model, and one that names parts that its model lacks.
    TestCloud test({.lifetime = {1, 1}});
    GrEmitterDesc emitter = PointEmitter(0.01f);
    emitter.kind = GrEmitterKind::SURFACE;
    GrCloudAddEmitter(test.cloud.get(), emitter);
    test.Update(0.1f);
    const size_t before = test.Count();
    EXPECT_GT(before, 5u);
    const auto triangle = MakeTriangle();
    const auto material = MakeMaterial({});
    const auto model = MakeModel(triangle, material);
    const uint32_t parts[] = {7};
    GrCloudSetEmitterModel(test.cloud.get(), 0, model.get(), parts);
    test.Update(0.1f);
    EXPECT_GT(test.Count(), before);

    // On a real part they start at its corners.
    PlaceModel(model, {0, 0, 500});
    const uint32_t part[] = {0};
    GrCloudSetEmitterModel(test.cloud.get(), 0, model.get(), part);
    test.Update(2);
    const DrawnEffect drawn = test.Draw();
    for (size_t i = 0; i < test.Count(); ++i)
        EXPECT_EQ(CentreOf(drawn, i).z, 500);
}
