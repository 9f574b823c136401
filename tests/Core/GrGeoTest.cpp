#include "TestModel.h"

#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDyn.h"

#include <cmath>
#include <limits>
#include <numbers>
#include <random>

namespace
{
constexpr float FAR_AWAY = 1000;

// A square of two triangles at a distance, which looks at the origin.
Owned<HGrGeoset> MakeWall(float z)
{
    const Vec3 corners[] = {{-1, -1, z}, {-1, 1, z}, {1, -1, z}, {1, 1, z}};
    const uint16_t indices[] = {0, 1, 2, 2, 1, 3};
    return Owned<HGrGeoset>(GrGeosetCreate(4, GR_FVF_POSITION, corners, 6, indices));
}

// Corners anywhere in a box of side 20 around (0, 0, 30).
struct Soup
{
    std::vector<Vec3> corners;
    Owned<HGrGeoset> geoset;

    explicit Soup(uint32_t triangles)
    {
        std::mt19937 random(5);
        std::uniform_real_distribution<float> place(-10, 10);
        std::vector<uint16_t> indices;
        for (uint32_t i = 0; i < 3 * triangles; ++i)
        {
            corners.push_back({place(random), place(random), 30 + place(random)});
            indices.push_back(static_cast<uint16_t>(i));
        }
        geoset.reset(GrGeosetCreate(3 * triangles, GR_FVF_POSITION, corners.data(), 3 * triangles, indices.data()));
    }
};

// Where a disc that moves along z, and may grow with it, touches a triangle: found by trying many of its points.
float SweepByPoints(const Vec3* corners, const Vec2& axis, float radius, float slope)
{
    constexpr int STEPS = 120;
    float nearest = std::numeric_limits<float>::infinity();
    for (int i = 0; i <= STEPS; ++i)
        for (int j = 0; j <= STEPS - i; ++j)
        {
            const float a = static_cast<float>(i) / STEPS, b = static_cast<float>(j) / STEPS;
            const Vec3 p = corners[0] * (1 - a - b) + corners[1] * a + corners[2] * b;
            if (std::hypot(p.x - axis.x, p.y - axis.y) <= radius + slope * p.z)
                nearest = std::min(nearest, p.z);
        }
    return nearest;
}
}

TEST(GrGeoCast, HitsWhatLooksAtIt)
{
    const TestDevice device;
    GrTransLoadIdentity(GR_TRANS_MODEL);
    const auto wall = MakeWall(10);
    const struct
    {
        Vec3 origin, direction;
        float width, cone, cylinder;     // distances, 0 for a miss
    } cases[] = {
        {{0, 0, 0}, {0, 0, 1}, 0, 10, 10},                                             // a ray
        {{0.3f, 0.2f, 4}, {0, 0, 1}, 0.5f, 6, 6}, {{3, 0, 0}, {0, 0, 1}, 0, 0, 0},     // past it
        {{3, 0, 0}, {0, 0, 1}, 2.5f, 10, 10},                                          // wide enough to touch its edge
        {{3, 0, 0}, {0, 0, 1}, 1.5f, 10, 0},                                           // the cone has grown by then
        {{0, 0, 20}, {0, 0, -1}, 0.5f, 0, 0},                                          // from behind
        {{0, 0, 11}, {0, 0, 1}, 0.5f, 0, 0},                                           // behind the origin
    };
    for (const auto& c : cases)
    {
        float distance = FAR_AWAY;
        EXPECT_EQ(GrGeosetCastCone(wall.get(), c.origin, c.direction, c.width, distance), c.cone > 0);
        EXPECT_NEAR(distance, c.cone > 0 ? c.cone : FAR_AWAY, 1e-3f) << c.origin.x << " " << c.width;
        distance = FAR_AWAY;
        EXPECT_EQ(GrGeosetCastCylinder(wall.get(), c.origin, c.direction, c.width, distance), c.cylinder > 0);
        EXPECT_NEAR(distance, c.cylinder > 0 ? c.cylinder : FAR_AWAY, 1e-3f) << c.origin.x << " " << c.width;
    }

    float near = 9;
    EXPECT_FALSE(GrGeosetCastCone(wall.get(), {}, {0, 0, 1}, 0, near)) << "a hit beyond the limit";
    EXPECT_EQ(near, 9);

    GrTransTranslate(GR_TRANS_MODEL, {0, 0, 5});
    near = FAR_AWAY;
    EXPECT_TRUE(GrGeosetCastCone(wall.get(), {}, {0, 0, 1}, 0, near));
    EXPECT_NEAR(near, 15, 1e-3f);
    GrTransLoadIdentity(GR_TRANS_MODEL);
}

TEST(GrGeoCast, SweepsAsFarAsTryingPointsDoes)
{
    const TestDevice device;
    GrTransLoadIdentity(GR_TRANS_MODEL);
    const Soup soup(60);
    std::mt19937 random(9);
    std::uniform_real_distribution<float> place(-8, 8);
    size_t hits = 0;
    for (int round = 0; round < 40; ++round)
    {
        const Vec2 axis = {place(random), place(random)};
        const bool isCone = round % 2;
        const float width = 0.5f + static_cast<float>(round % 4), slope = width / 30;
        float expected = std::numeric_limits<float>::infinity();
        for (size_t i = 0; i < soup.corners.size(); i += 3)
        {
            const Vec3* p = &soup.corners[i];
            if (Vec3Cross(p[2] - p[1], p[0] - p[1]).z <= 0)
                expected = std::min(expected, SweepByPoints(p, axis, isCone ? 0 : width, isCone ? slope : 0));
        }
        float distance = FAR_AWAY;
        const Vec3 origin = {axis.x, axis.y, 0};
        const bool isHit = isCone ? GrGeosetCastCone(soup.geoset.get(), origin, {0, 0, 1}, slope, distance)
                                  : GrGeosetCastCylinder(soup.geoset.get(), origin, {0, 0, 1}, width, distance);
        EXPECT_EQ(isHit, expected < FAR_AWAY) << round;
        if (isHit)
        {
            // The points tried are up to a fifth of a unit apart, so they come a little later.
            EXPECT_LE(distance, expected + 0.01f);
            EXPECT_GE(distance, expected - 1.0f);
            ++hits;
        }
    }
    EXPECT_GT(hits, 30u);
}

TEST(GrGeoCast, CollectsTheTrianglesAsTheyAreStored)
{
    const TestDevice device;
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrTransTranslate(GR_TRANS_MODEL, {100, 0, 0});
    const auto wall = MakeWall(10);
    Array<Vec3> corners;
    GrGeosetCollectTriangles(wall.get(), {100.5f, 0.5f, 0}, {0, 0, 1}, 0, corners);
    const Array<Vec3> upper = {{1, -1, 10}, {-1, 1, 10}, {1, 1, 10}};
    EXPECT_EQ(corners, upper);
    GrGeosetCollectTriangles(wall.get(), {100, 0, 0}, {0, 0, 1}, 0.5f, corners);
    EXPECT_EQ(corners.Count(), 9u);
    GrGeosetCollectTriangles(wall.get(), {100, 0, 50}, {0, 0, 1}, 0.5f, corners);
    EXPECT_EQ(corners.Count(), 9u);
    GrTransLoadIdentity(GR_TRANS_MODEL);
}

// Coarser forms of a shape use the first of its vertices.
TEST(GrGeo, IndicesChangeWithoutTheVertices)
{
    TestDevice device;
    const struct
    {
        Vec3 position;
        uint32_t range;
    } vertices[] = {{{}, 0}, {{}, 0}, {{}, 1}, {{}, 2}, {{}, 2}};
    const uint16_t all[] = {0, 2, 4}, some[] = {1, 0, 1};
    const uint32_t bones[] = {0, 1, 2};
    const Owned<HGrGeoset> geoset(
        GrGeosetCreateEx(5, GR_FVF_POSITION | GR_FVF_MATRIX_INDEX, vertices, 3, all, 3, nullptr, bones)),
        shared(GrGeosetCreateShared(geoset.get(), 3, some));
    const auto objectOf = [](const Owned<HGrGeoset>& handle) -> const CIGrGeoset&
    { return *static_cast<CIGrGeoset*>(GrIdFromHandle(GR_ID_GEOSET, handle.get())); };
    EXPECT_EQ(GrGeosetGetVertexId(objectOf(shared)), GrGeosetGetVertexId(objectOf(geoset)));

    GrIdMarkResident(GrDeviceGetDefaultId(), GR_ID_GEOSET, objectOf(geoset).Id());
    // A range that begins right behind the last vertex counts too.
    const struct
    {
        uint32_t vertexCount, ranges;
    } cases[] = {{5, 3}, {3, 3}, {2, 2}};
    for (const auto& c : cases)
    {
        GrGeosetSetIndices(geoset.get(), 3, some, c.vertexCount);
        EXPECT_EQ(GrGeosetGetRangeCount(objectOf(geoset)), c.ranges) << c.vertexCount;
        EXPECT_EQ(DdiGeosetGetIndices(objectOf(geoset).Id()).vertexCount, c.vertexCount);
    }
    GrDeviceFlush(device.device);
    EXPECT_EQ(device.layer.Take(DdiOp::RELEASE_RESOURCE).size(), 1u) << "the device fetches them again";

    CheckRecorder checks;
    GrGeosetSetIndices(geoset.get(), 3, all, 4);
    GrGeosetSetIndices(geoset.get(), 3, all, 6);
    EXPECT_EQ(checks.Take(), 2u);
    EXPECT_EQ(DdiGeosetGetIndices(objectOf(geoset).Id()).indices[0], 1);
    EXPECT_FALSE(GrGeosetCreateShared(geoset.get(), 1, std::array<uint16_t, 1>{5}.data()));
}

TEST(GrGeo, UsesWhatHasAKeeperWhereItIs)
{
    const TestDevice device;
    auto corners = std::make_shared<std::array<Vec3, 3>>();
    const std::weak_ptr<std::array<Vec3, 3>> kept = corners;
    const uint16_t indices[] = {0, 1, 2};
    Owned<HGrGeoset> geoset(
        GrGeosetCreateEx(3, GR_FVF_POSITION, corners->data(), 3, indices, 1, nullptr, {}, 0, corners));
    const auto& object = *static_cast<CIGrGeoset*>(GrIdFromHandle(GR_ID_GEOSET, geoset.get()));
    EXPECT_EQ(DdiGeosetGetVertices(GrGeosetGetVertexId(object)).vertices,
              reinterpret_cast<const uint8_t*>(corners->data()));
    corners.reset();
    EXPECT_FALSE(kept.expired());
    geoset.reset();
    EXPECT_TRUE(kept.expired());
}

TEST(GrDyn, GivesDevicesWhatItsOwnerWrote)
{
    const TestDevice device;
    const Owned<HGrDynaset> dynaset(GrDynasetCreate(GR_FVF_POSITION | GR_FVF_MATRIX_INDEX, 0));
    const HGrGeoset geoset = dynaset.get();
    auto* object = static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset));
    const struct Vertex
    {
        Vec3 position;
        uint32_t bone;
    } vertices[] = {{{1, 2, 3}, 0}, {{4, 5, 6}, 1}};
    std::memcpy(GrDynasetLockVertices(dynaset.get(), 2), vertices, sizeof vertices);
    GrDynasetUnlockVertices(dynaset.get(), {1, 2, 3}, {4, 5, 6});
    EXPECT_EQ(object->GetIndexCount(), 0u);
    EXPECT_FALSE(object->Bound().IsEmpty());

    const uint16_t indices[] = {0, 1, 0};
    GrDynasetSetIndices(dynaset.get(), indices);

    // In its own format, then in one without a matrix index: there the matrices must have been applied.
    Vertex same[2] = {};
    uint16_t written[3] = {};
    GrMatrix matrices[2] = {GR_MATRIX_IDENTITY, GR_MATRIX_IDENTITY};
    matrices[1].rows[0][3] = 10;
    DdiDynamicOutput output = {2, same, object->GetVertexFormat(), 3, written, matrices, 0, true};
    DdiDynasetOutputVertices(object->Id(), GR_ID_NONE, output);
    EXPECT_EQ(std::memcmp(same, vertices, sizeof same), 0);
    EXPECT_FALSE(output.matricesApplied);
    EXPECT_TRUE(std::equal(indices, indices + 3, written));

    Vec3 moved[2];
    output.vertices = moved;
    output.format = GR_FVF_POSITION;
    DdiDynasetOutputVertices(object->Id(), GR_ID_NONE, output);
    EXPECT_TRUE(output.matricesApplied);
    EXPECT_EQ(moved[0], (Vec3{1, 2, 3}));
    EXPECT_EQ(moved[1], (Vec3{14, 5, 6}));

    // Buffers of another size are left alone.
    CheckRecorder checks;
    moved[0] = {};
    output.vertexCount = 1;
    DdiDynasetOutputVertices(object->Id(), GR_ID_NONE, output);
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_EQ(moved[0], Vec3());

    GrDynasetSetIndices(dynaset.get(), {});
    EXPECT_EQ(object->GetIndexCount(), 0u);
    GrDynasetLockVertices(dynaset.get(), 1);
    GrDynasetUnlockVertices(dynaset.get(), {}, {2e6f, 0, 0});
    EXPECT_EQ(object->GetVertexCount(), 1u);
    EXPECT_TRUE(object->Bound().IsEmpty());
    GrDynasetUnlockVertices(dynaset.get(), {}, {});
    EXPECT_EQ(checks.Take(), 1u) << "unlocked twice";
}

// Every edge of a closed shape belongs to two triangles that run through it in opposite directions; where corners are
// doubled for their normals, places count.
TEST(GrBuild, ShapesAreClosedAndLookOutwards)
{
    const TestDevice device;
    const struct
    {
        const char* name;
        HGrGeoset geoset;
        uint32_t vertexCount, indexCount;
    } shapes[] = {
        {"box", GrBuildBoxGeoset({-1, -2, -3}, {3, 2, 1}), 26, 48},
        {"cylinder", GrBuildDiscGeoset({{1, 0}, -1, 1, 2, 7}), 34, 84},
    };
    for (const auto& shape : shapes)
    {
        const Owned<HGrGeoset> geoset(shape.geoset);
        const auto& object = *static_cast<CIGrGeoset*>(GrIdFromHandle(GR_ID_GEOSET, geoset.get()));
        EXPECT_EQ(object.vertices.count, shape.vertexCount) << shape.name;
        ASSERT_EQ(object.indices.Count(), shape.indexCount) << shape.name;

        double volume = 0;
        for (size_t i = 0; i < object.indices.Count(); i += 3)
        {
            Vec3 corner[3], normal[3];
            for (size_t k = 0; k < 3; ++k)
            {
                const uint8_t* vertex =
                    object.vertices.bytes.Data() + size_t(object.indices.Span()[i + k]) * object.vertices.stride;
                std::memcpy(&corner[k], vertex, sizeof(Vec3));
                std::memcpy(&normal[k], vertex + sizeof(Vec3), sizeof(Vec3));
            }
            const Vec3 face = Vec3Cross(corner[1] - corner[0], corner[2] - corner[0]);
            volume += Vec3Dot(corner[0], face) / 6;
            for (const Vec3& n : normal)
                EXPECT_GT(Vec3Dot(face, n), 0) << shape.name << ", triangle " << i / 3;
        }
        // Only a closed shape whose faces all look outwards encloses its volume.
        const double expected = shape.vertexCount == 26 ? 64 : 7 * 0.5 * 4 * std::sin(2 * std::numbers::pi / 7) * 2;
        EXPECT_NEAR(volume, expected, 1e-4) << shape.name;
    }

    CheckRecorder checks;
    EXPECT_FALSE(GrBuildBoxGeoset({0, 0, 1}, {1, 1, 0}));
    EXPECT_FALSE(GrBuildDiscGeoset({{}, 0, 1, 1, 2}));
    EXPECT_EQ(checks.Take(), 2u);
}

TEST(GrBuild, PlainColorsFillTheirTextures)
{
    const TestDevice device;
    const struct
    {
        uint32_t argb;
        uint32_t shown;
    } cases[] = {
        {0xFFFF0000, 0xFFFF0000}, {0x80FF0000, 0x80FF0000}, {0x00FF0000, 0x00FFFFFF}, {0xFFFFFFFF, 0xFFFFFFFF}};
    for (const auto& c : cases)
    {
        const Owned<HGrTexture> texture(GrBuildColorTexture(c.argb));
        for (uint32_t level = 0; level < 3; ++level)
        {
            const uint32_t side = 4 >> level;
            uint32_t pixels[16] = {};
            DdiTextureBlt(GrTextureGetId(texture.get()), pixels, {IMG_ARGB_8888, side * 4, level});
            EXPECT_TRUE(std::all_of(pixels, pixels + side * side, [&](uint32_t p) { return p == c.shown; }))
                << std::hex << c.argb << " became " << pixels[0] << " in level " << level;
        }
    }
}

TEST(GrBuild, ACylinderEnclosesModels)
{
    const TestDevice device;
    const auto triangle = MakeTriangle();
    const auto material = MakeMaterial({});
    const auto near = MakeModel(triangle, material), far = MakeModel(triangle, material);
    PlaceModel(near, {0, 0, 0});
    PlaceModel(far, {30, 40, 7});
    const HGrModel models[] = {near.get(), far.get()};
    const GrModelsCylinder cylinder = GrBoundModelsCylinder(models, {0, 0});
    EXPECT_GE(cylinder.radius, 51);
    EXPECT_LE(cylinder.radius, 52.5f);
    EXPECT_LE(cylinder.z0, -1);
    EXPECT_GE(cylinder.z1, 8);
    EXPECT_EQ(GrBoundModelsCylinder({}, {}).radius, 0);
}
