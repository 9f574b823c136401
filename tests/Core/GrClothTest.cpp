#include "TestModel.h"

#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrCloth.h"

#include <cmath>
#include <random>

namespace
{
constexpr uint32_t SIDE = 8;
constexpr float SPACING = 1;
constexpr float STEP = 1.0f / 30;
constexpr Vec3 GRAVITY = {0, 0, 20};

// A square that hangs from its first row along z.
struct Curtain
{
    std::vector<float> vertices;
    std::vector<uint16_t> indices;
    std::vector<GrClothConstraint> constraints;
    GrClothDesc desc;

    explicit Curtain(uint32_t flags = 0)
    {
        for (uint32_t row = 0; row < SIDE; ++row)
            for (uint32_t column = 0; column < SIDE; ++column)
            {
                const auto x = static_cast<float>(column) * SPACING, z = static_cast<float>(row) * SPACING;
                vertices.insert(vertices.end(), {x, 0, z, x, z});
                const uint32_t i = row * SIDE + column;
                if (column + 1 < SIDE)
                    constraints.push_back({i, i + 1, SPACING});
                if (row + 1 < SIDE)
                    constraints.push_back({i, i + SIDE, SPACING});
                if (column + 1 < SIDE && row + 1 < SIDE)
                    for (const uint32_t corner : {i, i + 1, i + SIDE, i + SIDE, i + 1, i + SIDE + 1})
                        indices.push_back(static_cast<uint16_t>(corner));
            }
        desc.vertices = vertices;
        desc.indices = indices;
        desc.pinnedCount = SIDE;
        desc.flags = flags;
    }
};

struct Drawn
{
    Vec3 position, normal;
    Vec2 uv;
};

class Wearer
{
public:
    explicit Wearer(const GrClothDesc& desc) : cloth(GrClothCreate(desc))
    {
        m_material = MakeMaterial({});
        const HGrGeoset geoset = cloth.get();
        const HGrMaterial material = m_material.get();
        model.reset(GrModelCreate({&geoset, 1}, {&material, 1}));
        Place(GR_MATRIX_IDENTITY);
    }
    ~Wearer() { GrTransLoadIdentity(GR_TRANS_MODEL); }

    void Place(const GrMatrix& matrix)
    {
        m_matrix = matrix;
        GrTransLoadMatrix(GR_TRANS_MODEL, matrix);
        GrModelSetTransform(model.get(), 0);
    }
    void PlaceAt(const Vec3& place) { Place(GrMatrixTranslateWorld(GR_MATRIX_IDENTITY, place)); }

    void Step(float seconds = STEP, const Vec3& acceleration = GRAVITY, uint32_t iterations = 4)
    {
        GrClothUpdate(cloth.get(), model.get(), 0, {iterations, seconds, acceleration, 1000});
    }

    // As a device would draw it, in the world.
    std::vector<Drawn> Draw() { return Draw(&m_matrix); }
    std::vector<Drawn> Draw(const GrMatrix* matrices)
    {
        const HGrGeoset geoset = cloth.get();
        auto* object = static_cast<CIGrDynamicGeoset*>(GrIdFromHandle(GR_ID_DYNAMIC_GEOSET, geoset));
        std::vector<Drawn> vertices(object->GetVertexCount());
        indices.resize(object->GetIndexCount());
        DdiDynamicOutput output = {object->GetVertexCount(), vertices.data(), object->GetVertexFormat(),
                                   object->GetIndexCount(),  indices.data(),  matrices};
        object->OutputVertices(output, GR_MATRIX_IDENTITY);
        return vertices;
    }

    Owned<HGrCloth> cloth;
    Owned<HGrModel> model;
    std::vector<uint16_t> indices;

private:
    Owned<HGrMaterial> m_material;
    GrMatrix m_matrix;
};

float LargestStretch(const Curtain& curtain, const std::vector<Drawn>& drawn, float scale = 1)
{
    float largest = 0;
    for (const GrClothConstraint& c : curtain.constraints)
    {
        const Vec3 d = drawn[c.first].position - drawn[c.second].position;
        largest = std::max(largest, std::fabs(std::sqrt(Vec3LengthSquared(d)) / (c.length * scale) - 1));
    }
    return largest;
}
}

TEST(GrCloth, HangsFromItsPinsAndKeepsItsLengths)
{
    const TestDevice device;
    const Curtain curtain;
    Wearer wearer(curtain.desc);
    ASSERT_TRUE(GrClothSetConstraints(wearer.cloth.get(), 0, curtain.constraints));

    // Blown aside, then left to gravity. Without damping it swings, but never tears.
    for (int i = 0; i < 300; ++i)
        wearer.Step(STEP, i < 30 ? GRAVITY + Vec3{0, 30, 0} : GRAVITY, 20);
    const auto drawn = wearer.Draw();
    EXPECT_LT(LargestStretch(curtain, drawn), 0.1f);
    for (uint32_t i = 0; i < SIDE; ++i)
        EXPECT_EQ(drawn[i].position, (Vec3{static_cast<float>(i), 0, 0}));
    EXPECT_GT(drawn.back().position.z, 3);

    // Twice as large, all lengths are.
    GrMatrix twice = GR_MATRIX_IDENTITY;
    twice.rows[0][0] = twice.rows[1][1] = twice.rows[2][2] = 2;
    twice.flags = GR_MATRIX_SCALED;
    wearer.Place(twice);
    for (int i = 0; i < 300; ++i)
        wearer.Step(STEP, GRAVITY, 20);
    EXPECT_LT(LargestStretch(curtain, wearer.Draw(), 2), 0.1f);
}

TEST(GrCloth, TakesOneStepAtMostAndIsDrawnBetweenThem)
{
    const TestDevice device;
    const Curtain curtain;
    Wearer wearer(curtain.desc);
    wearer.Step();
    wearer.Step();     // the last row begins to fall
    const float start = wearer.Draw().back().position.z;
    wearer.Step(STEP / 2);
    const float half = wearer.Draw().back().position.z;
    wearer.Step(STEP / 2 + 0.5f);
    const float whole = wearer.Draw().back().position.z;
    const float step = GRAVITY.z * STEP * STEP;
    EXPECT_GT(half, start);
    EXPECT_LE(half - start, 3 * step);
    EXPECT_GT(whole, half);
    EXPECT_LE(whole - half, 6 * step) << "time beyond one step is dropped";
}

TEST(GrCloth, FliesNoHigherAtFewFramesWhenItsWearerStops)
{
    constexpr float SPEED = 10;     // much for so small a cloth
    const Curtain curtain;
    float highest[2] = {};
    for (const bool isSlow : {false, true})
    {
        Wearer wearer(curtain.desc);
        GrClothSetConstraints(wearer.cloth.get(), 0, curtain.constraints);
        const float seconds = isSlow ? 0.1f : STEP;
        float y = 0;
        for (float time = 0; time < 4; time += seconds)
        {
            y += time < 2 ? SPEED * seconds : 0;
            wearer.PlaceAt({0, y, 0});
            wearer.Step(seconds);
            for (const Drawn& vertex : wearer.Draw())
                highest[isSlow] = std::min(highest[isSlow], vertex.position.z);
        }
    }
    EXPECT_GE(highest[true], highest[false] - SPACING);
}

TEST(GrCloth, StaysOutsideOfShapesAndComesAlongWhenItsWearerIsPutElsewhere)
{
    const TestDevice device;
    const Curtain curtain;
    Wearer wearer(curtain.desc);
    GrClothSetConstraints(wearer.cloth.get(), 0, curtain.constraints);
    const Vec3 centre = {3.5f, 0.2f, 4};
    ASSERT_TRUE(GrClothAddShape(wearer.cloth.get(), {GrClothShapeKind::SPHERE, 0, centre, {}, 1.5f}));
    ASSERT_TRUE(GrClothAddShape(wearer.cloth.get(), {GrClothShapeKind::PLANE, 0, {0, -2, 0}, {0, 1, 0}, 0}));
    for (int i = 0; i < 100; ++i)
        wearer.Step(STEP, GRAVITY + Vec3{0, i < 50 ? -40.0f : 10.0f, 0});
    for (const Drawn& vertex : wearer.Draw())
    {
        EXPECT_GT(Vec3LengthSquared(vertex.position - centre), 1.4f * 1.4f);
        EXPECT_GT(vertex.position.y, -2.01f);
    }

    const auto before = wearer.Draw();
    wearer.PlaceAt({500, 0, 0});
    wearer.Step(STEP, {});
    const auto after = wearer.Draw();
    for (size_t i = 0; i < after.size(); ++i)
        EXPECT_LT(Vec3LengthSquared(after[i].position - before[i].position - Vec3{500, 0, 0}), 0.5f) << i;
}

TEST(GrCloth, StaysBehindAWearerThatTurnsRound)
{
    const TestDevice device;
    const Curtain curtain;
    Wearer wearer(curtain.desc);
    GrClothSetConstraints(wearer.cloth.get(), 0, curtain.constraints);
    ASSERT_TRUE(GrClothAddShape(wearer.cloth.get(), {GrClothShapeKind::PLANE, 0, {0, -1, 0}, {0, -1, 0}, 0}));
    for (int i = 0; i < 100; ++i)
        wearer.Step();
    for (const float step : {3.14f, 0.6f})     // at once, and as fast as people do
        for (float turned = 0; turned < 3.2f; turned += step)
        {
            GrTransLoadIdentity(GR_TRANS_MODEL);
            GrTransRotate(GR_TRANS_MODEL, {0, 0, 1}, turned);
            wearer.Place(GrTransGetMatrix(GR_TRANS_MODEL));
            wearer.Step();
            EXPECT_GT(wearer.Draw().back().position.z, 0.8f * SIDE) << "thrown up after " << turned << " by " << step;
        }
}

TEST(GrCloth, ShowsTwoSidesAndTwoLevels)
{
    const TestDevice device;
    const Curtain curtain(GR_CLOTH_TWO_SIDED | GR_CLOTH_UNIT_NORMALS);
    Wearer wearer(curtain.desc);
    wearer.Step();
    auto drawn = wearer.Draw();
    ASSERT_EQ(drawn.size(), 2 * SIDE * SIDE);
    ASSERT_EQ(wearer.indices.size(), 2 * curtain.indices.size());
    const size_t back = SIDE * SIDE, half = curtain.indices.size();
    EXPECT_EQ(drawn[9].position, drawn[back + 9].position);
    EXPECT_EQ(drawn[9].normal, -drawn[back + 9].normal);
    EXPECT_NEAR(Vec3LengthSquared(drawn[9].normal), 1, 0.1);
    EXPECT_EQ(wearer.indices[half], wearer.indices[2] + back);
    EXPECT_EQ(wearer.indices[half + 2], wearer.indices[0] + back);

    // The coarse level has the first two rows. A vertex that it lacks comes back where it was told to lie.
    const uint32_t coarse = 2 * SIDE;
    const std::vector<uint16_t> indices(curtain.indices.begin(), curtain.indices.begin() + 6 * (SIDE - 1));
    const std::vector<GrClothPlace> places(SIDE * SIDE - coarse, {{0.5f, 0.25f, 0.25f}, {SIDE, SIDE + 4, SIDE + 4}});
    ASSERT_TRUE(GrClothSetCoarseLevel(wearer.cloth.get(), coarse, indices, places));
    EXPECT_EQ(GrClothSetLevel(wearer.cloth.get(), 7), 1u);
    wearer.Step();
    EXPECT_EQ(wearer.Draw().size(), 2 * coarse);
    GrClothSetLevel(wearer.cloth.get(), 0);
    drawn = wearer.Draw();
    EXPECT_NEAR(drawn.back().position.x, 2, 1e-3f);
    EXPECT_LT(Vec3LengthSquared(drawn.back().position - (drawn[SIDE].position + drawn[SIDE + 4].position) / 2), 1e-4f);

    GrClothEnable(false);
    EXPECT_TRUE(wearer.Draw().empty());
    GrClothEnable(true);
}

TEST(GrCloth, RefusesDescriptionsThatDontFitTogether)
{
    const TestDevice device;
    const Curtain curtain;
    const uint32_t noRange[SIDE] = {1}, noBones[] = {0};
    const uint16_t noVertex[] = {0, 1, SIDE * SIDE};
    const auto with = [&](auto&& change)
    {
        GrClothDesc desc = curtain.desc;
        change(desc);
        return GrClothCreate(desc);
    };
    EXPECT_FALSE(with([&](GrClothDesc& d) { d.vertexBones = noRange; }));
    EXPECT_FALSE(with([&](GrClothDesc& d) { d.indices = noVertex; }));
    EXPECT_FALSE(with([&](GrClothDesc& d) { d.pinnedCount = SIDE * SIDE + 1; }));
    EXPECT_FALSE(with([&](GrClothDesc& d) { d.texCoordSets = 5; }));
    EXPECT_FALSE(with([&](GrClothDesc& d) { d.vertices = d.vertices.first(7); }));
    EXPECT_FALSE(with([&](GrClothDesc& d) { d.rangeCounts = noBones; }));

    const Owned<HGrCloth> cloth(GrClothCreate(curtain.desc));
    const GrClothConstraint beyond[] = {{0, SIDE * SIDE, 1}};
    EXPECT_FALSE(GrClothSetConstraints(cloth.get(), 0, beyond));
    EXPECT_FALSE(GrClothSetSkinWeights(cloth.get(), std::vector<float>(3)));
    EXPECT_FALSE(GrClothSetCoarseLevel(cloth.get(), SIDE, {}, {}));
    const std::vector<GrClothPlace> outside(SIDE * SIDE - SIDE, {{1, 0, 0}, {SIDE, 0, 0}});
    EXPECT_FALSE(GrClothSetCoarseLevel(cloth.get(), SIDE, {}, outside));
}

TEST(GrCloth, HangsTogetherOnAnyBone)
{
    const TestDevice device;
    Curtain curtain;
    const std::vector<uint32_t> second(SIDE, 1);
    const uint32_t counts[] = {1, 1}, bones[] = {0, 1};
    curtain.desc.vertexBones = second;
    curtain.desc.rangeCounts = counts;
    curtain.desc.rangeBones = bones;
    Wearer wearer(curtain.desc);
    GrClothSetConstraints(wearer.cloth.get(), 0, curtain.constraints);
    GrMatrix matrices[] = {GR_MATRIX_IDENTITY, GrMatrixTranslateWorld(GR_MATRIX_IDENTITY, {5, 6, 7})};
    for (uint32_t bone : {0, 1})
    {
        GrTransLoadMatrix(GR_TRANS_MODEL, matrices[bone]);
        GrModelSetTransform(wearer.model.get(), bone);
    }
    for (int i = 0; i < 10; ++i)
        wearer.Step();
    const std::vector<Drawn> drawn = wearer.Draw(matrices);
    EXPECT_LT(LargestStretch(curtain, drawn), 0.3f);

    // It is culled by where it hangs, not by where the first bone is.
    const GrModelsCylinder around = GrBoundModelsCylinder(std::array{wearer.model.get()}, {});
    for (const Drawn& vertex : drawn)
        EXPECT_LE(vertex.position.z, around.z1);
}

TEST(GrCloth, StaysFiniteWhateverItsWearerDoes)
{
    const TestDevice device;
    Curtain curtain;
    curtain.constraints.push_back({0, 9, 0});     // two vertices that belong to one place
    curtain.desc.pinnedCount = 0;
    Wearer wearer(curtain.desc);
    GrClothSetConstraints(wearer.cloth.get(), 0, curtain.constraints);
    GrClothAddShape(wearer.cloth.get(), {GrClothShapeKind::HALF_CAPSULE, 0, {3, 1, 3}, {0, 0, 1}, 2});
    std::mt19937 random(3);
    std::uniform_real_distribution<float> any(-1, 1);
    for (int i = 0; i < 3000; ++i)
    {
        GrMatrix place = GR_MATRIX_IDENTITY;
        const float scale = i % 7 ? 1 : std::fabs(any(random)) * 2;
        place.rows[0][0] = place.rows[1][1] = place.rows[2][2] = scale;
        place.flags = GR_MATRIX_SCALED;
        place.rows[0][3] = any(random) * (i % 5 ? 5 : 100);
        wearer.Place(place);
        wearer.Step(any(random) + 1, Vec3{any(random), any(random), any(random)} * 100);
        for (const Drawn& vertex : wearer.Draw())
            ASSERT_TRUE(std::isfinite(Vec3LengthSquared(vertex.position))) << i;
    }
}
