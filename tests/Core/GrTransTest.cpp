#include "TestDevice.h"

#include "Graphics/Core/GrCull.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/grint.h"

#include <cmath>
#include <random>

namespace
{
// The reference: whole 4 x 4 matrices in double precision.
struct Matrix
{
    double m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    friend Matrix operator*(const Matrix& a, const Matrix& b)
    {
        Matrix product;
        for (int r = 0; r < 4; ++r)
            for (int c = 0; c < 4; ++c)
            {
                product.m[r][c] = 0;
                for (int k = 0; k < 4; ++k)
                    product.m[r][c] += a.m[r][k] * b.m[k][c];
            }
        return product;
    }
    static Matrix Of(const GrMatrix& matrix)
    {
        Matrix result;
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 4; ++c)
                result.m[r][c] = matrix.rows[r][c];
        return result;
    }
};

testing::AssertionResult Near(const Matrix& a, const Matrix& b, double tolerance = 1e-3)
{
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 4; ++c)
            if (!(std::abs(a.m[r][c] - b.m[r][c]) <= tolerance * (1 + std::abs(b.m[r][c]))))
                return testing::AssertionFailure()
                       << "row " << r << " column " << c << ": " << a.m[r][c] << " for " << b.m[r][c];
    return testing::AssertionSuccess();
}

class TransTest : public testing::Test
{
protected:
    ~TransTest() override
    {
        for (uint32_t stack = 0; stack < GR_TRANS_STACKS; ++stack)
            GrTransLoadIdentity(static_cast<GrTransStack>(stack));
    }

    void LookAtOrigin(float fieldOfView = 1.0f, float distance = 1000)
    {
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, fieldOfView, distance);
        GrTransLookAt(GR_TRANS_VIEW, {0, -100, 50}, {0, 0, 0}, {0, 0, 1});
    }

    TestDevice test;
};
}

// Any run of operations does to each stack what plain matrices do, and the projection can always be undone.
TEST_F(TransTest, StacksFollowPlainMatrices)
{
    std::mt19937 random(11);
    std::uniform_real_distribution<float> real(0.5f, 2);
    for (int round = 0; round < 200; ++round)
        for (const GrTransStack stack : {GR_TRANS_PROJECTION, GR_TRANS_MODEL})
        {
            std::vector<Matrix> saved;
            Matrix current;
            GrTransLoadIdentity(stack);
            for (int step = 0; step < 25; ++step)
            {
                const Vec3 v = {real(random), real(random), real(random)};
                switch (random() % 7)
                {
                case 0:
                    GrTransTranslate(stack, v);
                    current = current * Matrix{{{1, 0, 0, v.x}, {0, 1, 0, v.y}, {0, 0, 1, v.z}, {0, 0, 0, 1}}};
                    break;
                case 1:
                {
                    GrTransRotate(stack, {0, 0, 1}, v.x);
                    const double c = std::cos(v.x), s = std::sin(v.x);
                    current = current * Matrix{{{c, s, 0, 0}, {-s, c, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
                    break;
                }
                case 2:
                    GrTransScaleTranslate(stack, v, {1, 2, 3});
                    current = current * Matrix{{{v.x, 0, 0, 1}, {0, v.y, 0, 2}, {0, 0, v.z, 3}, {0, 0, 0, 1}}};
                    break;
                case 3:
                    GrTransScale(stack, v.x);
                    current = current * Matrix{{{v.x, 0, 0, 0}, {0, v.x, 0, 0}, {0, 0, v.x, 0}, {0, 0, 0, 1}}};
                    break;
                case 4:
                    GrTransPush(stack);
                    saved.push_back(current);
                    break;
                case 5:
                    if (!saved.empty())
                    {
                        GrTransPop(stack);
                        current = saved.back();
                        saved.pop_back();
                    }
                    break;
                case 6:
                    if (!saved.empty())
                    {
                        GrTransPopPush(stack, 1);
                        current = saved.back();
                    }
                    break;
                }
                ASSERT_TRUE(Near(Matrix::Of(GrTransGetMatrix(stack)), current)) << "step " << step;

                Vec3 p = v;
                GrTransTransformPoints(GR_TRANS_PROJECTION, false, {&p, 1});
                GrTransTransformPoints(GR_TRANS_PROJECTION, true, {&p, 1});
                ASSERT_LT(std::sqrt(Vec3LengthSquared(p - v)), 0.1f) << "step " << step;
            }
            if (!saved.empty())
                GrTransPop(stack, static_cast<uint32_t>(saved.size()));
        }
}

// The inverse is not computed but built beside each operation.
TEST_F(TransTest, EveryProjectionCanBeUndone)
{
    constexpr GrTransStack STACK = GR_TRANS_PROJECTION;
    constexpr Rect WINDOW = {-3, -2, 5, 4}, PART = {-1, 0, 1, 0.5f};
    const GrMatrixRows axes = {{0, 1, 0, 3}, {0, 0, 1, 4}, {1, 0, 0, 5}};
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"frustum", [&] { GrTransFrustum(STACK, WINDOW, 50); }},
        {"ortho", [&] { GrTransOrtho(STACK, WINDOW, 50); }},
        {"part of a perspective",
         [&] {
             GrTransMultiplyScreenRect(STACK, WINDOW, PART, {1, 2}, {2, 3}, true);
         }},
        {"part of an ortho",
         [&] {
             GrTransMultiplyScreenRect(STACK, WINDOW, PART, {1, 2}, {2, 3}, false);
         }},
        {"axes", [&] { GrTransMultiplyAxes(STACK, axes); }},
        {"look at",
         [&] {
             GrTransLookAt(STACK, {1, 2, 3}, {4, 6, 8}, {0, 0, 1});
         }},
        {"camera", [&] { GrTransMultiplyInverse(STACK); }},
        {"pop", [&] { GrTransPopRelative(STACK); }},
        {"strip", [&] { GrTransStrip(STACK, GR_STRIP_TRANSLATION); }},
    };
    LookAtOrigin();
    for (const auto& [name, operation] : cases)
    {
        GrTransLoadIdentity(STACK);
        GrTransTranslate(STACK, {1, 2, 3});
        GrTransPush(STACK);
        GrTransRotate(STACK, {0, 1, 0}, 0.5f);
        operation();
        const Vec3 place = {7, 8, 9};
        Vec3 p = place;
        GrTransTransformPoints(STACK, false, {&p, 1});
        EXPECT_NE(p, place) << name;
        GrTransTransformPoints(STACK, true, {&p, 1});
        EXPECT_LT(Vec3LengthSquared(p - place), 1e-6f) << name;
        if (name != std::string("pop"))
            GrTransPop(STACK);
    }
}

TEST_F(TransTest, FullStacksStayAsTheyAre)
{
    CheckRecorder checks;
    GrTransLoadIdentity(GR_TRANS_MODEL);
    for (uint32_t i = 0; i < GR_TRANS_PUSHES; ++i)
        GrTransPush(GR_TRANS_MODEL);
    EXPECT_EQ(checks.Take(), 0);
    GrTransPush(GR_TRANS_MODEL);
    GrTransPop(GR_TRANS_MODEL, GR_TRANS_PUSHES + 1);
    EXPECT_EQ(checks.Take(), 2);
    GrTransPop(GR_TRANS_MODEL, GR_TRANS_PUSHES);

    for (uint32_t i = 0; i < 2 * GR_TRANS_SLOTS; ++i)
        GrTransScale(GR_TRANS_MODEL, 1.001f);
    EXPECT_GE(checks.Take(), GR_TRANS_SLOTS);
    EXPECT_NEAR(GrTransGetMatrix(GR_TRANS_MODEL).rows[0][0], std::pow(1.001f, GR_TRANS_SLOTS - 2), 1e-4f);
    const auto bad = static_cast<GrTransStack>(9);
    GrTransLoadIdentity(bad);
    GrTransLookAt(bad, {}, {0, 0, 1}, {0, 1, 0});
    GrTransRotate(bad, {0, 0, 1}, 1);
    GrTransOrtho(bad, {0, 0, 1, 1}, 1);
    GrTransMultiplyInverse(bad);
    GrTransScale(GR_TRANS_VIEW, 2);
    GrTransRotate(GR_TRANS_MODEL, {0, 0, 1.02f}, 1);
    GrTransScaleXyz(GR_TRANS_PROJECTION, {1, 0, 1});
    EXPECT_EQ(checks.Take(), 8);
}

// Model files scale their bones by whatever they hold.
TEST_F(TransTest, ModelsMayBeScaledByAnything)
{
    constexpr GrTransStack STACK = GR_TRANS_MODEL;
    const Vec3 place = {7, 8, 9}, scales[] = {{1, 1, 1.1f}, {-1, -1, -1}, {-2, 1, 0.01f}};
    const auto backAndForth = [&](const Vec3& scale)
    {
        GrTransLoadIdentity(STACK);
        GrTransTranslate(STACK, {1, 2, 3});
        GrTransRotate(STACK, {0, 1, 0}, 0.5f);
        GrTransScaleXyz(STACK, scale);
        GrTransRotate(STACK, {1, 0, 0}, 0.7f);
        Vec3 p = place;
        GrTransTransformPoints(STACK, false, {&p, 1});
        GrTransTransformPoints(STACK, true, {&p, 1});
        return p;
    };
    for (const Vec3& scale : scales)
        EXPECT_LT(Vec3LengthSquared(backAndForth(scale) - place), 1e-5f) << scale.x;
    EXPECT_EQ(backAndForth({0, 0, 0}), Vec3());
    // What is no number is left out.
    EXPECT_LT(Vec3LengthSquared(backAndForth({1, std::nanf(""), 1}) - place), 1e-5f);
}

TEST_F(TransTest, PopRelativeSeesTheOldMatrixFromTheNewOne)
{
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrTransTranslate(GR_TRANS_MODEL, {5, 6, 7});
    GrTransPush(GR_TRANS_MODEL);
    GrTransRotate(GR_TRANS_MODEL, {1, 0, 0}, 0.7f);
    GrTransTranslate(GR_TRANS_MODEL, {1, 2, 3});
    GrTransPopRelative(GR_TRANS_MODEL);
    Vec3 p = {};
    GrTransTransformPoints(GR_TRANS_MODEL, false, {&p, 1});
    EXPECT_NEAR(p.x, -1, 1e-5f);     // the inverse of what was done since the push
    EXPECT_NEAR(p.y, -2, 1e-5f);
    EXPECT_NEAR(p.z, -3, 1e-5f);
}

TEST_F(TransTest, FlagsTellWhatAMatrixHolds)
{
    const auto flagsOf = [](auto&& operation)
    {
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        operation();
        return GrTransGetMatrix(GR_TRANS_PROJECTION).flags;
    };
    EXPECT_EQ(flagsOf([] { GrTransFrustum(GR_TRANS_PROJECTION, {-1, -1, 1, 1}, 100); }), 6);
    EXPECT_EQ(flagsOf([] { GrTransFrustum(GR_TRANS_PROJECTION, {0, -1, 2, 1}, 100); }), 14);
    EXPECT_EQ(flagsOf([] { GrTransScaleXyz(GR_TRANS_PROJECTION, {2, 2, 2}); }), 2);
    EXPECT_EQ(flagsOf([] { GrTransScaleXyz(GR_TRANS_PROJECTION, {2, 2, 2.1f}); }), 6);
    EXPECT_EQ(flagsOf([] { GrTransOrtho(GR_TRANS_PROJECTION, {0, 0, 4, 3}, 10); }), 22);

    GrMatrix mirrored = {{{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0};
    GrMatrixInvert(mirrored);
    EXPECT_TRUE(Near(Matrix::Of(mirrored), Matrix{{{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}}}));
}

TEST_F(TransTest, DevicesGetDepthsFromTheNearPlaneToTheFar)
{
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransFrustum(GR_TRANS_PROJECTION, {0, -1, 2, 1}, 100);
    const GrMatrix4x4 device = GrMatrixToDeviceProjection(GrTransGetMatrix(GR_TRANS_PROJECTION));
    for (const auto& [z, depth] : {std::pair{100.0f / 1024, 0.0f}, {100.0f, 1.0f}})
    {
        const float out = z * device.rows[2][2] + device.rows[3][2], w = z * device.rows[2][3] + device.rows[3][3];
        EXPECT_NEAR(w, z, 1e-4f);
        EXPECT_NEAR(out / w, depth, 1e-4f);
    }
}

TEST_F(TransTest, ViewsAreCapturedWhenTheCameraChanged)
{
    LookAtOrigin();
    GrView* view = GrTransGetCurrentView();
    EXPECT_EQ(GrTransGetCurrentView(), view);
    GrViewAddRef(view);
    const uint32_t id = GrViewGetCullData(view).view;
    GrTransTranslate(GR_TRANS_VIEW, {1, 0, 0});
    EXPECT_NE(GrViewGetCullData(GrTransGetCurrentView()).view, id);

    DdiViewMatrices matrices;
    DdiViewGetMatrices(id, matrices);
    EXPECT_NEAR(matrices.eye[1], -100, 1e-2f);
    EXPECT_NEAR(matrices.eye[2], 50, 1e-2f);
    GrViewRelease(view);
    EXPECT_FALSE(GrIdExists(GR_ID_VIEW, id));

    // The middle of the screen shows what the camera looks at.
    LookAtOrigin();
    const Vec3 ray = GrTransScreenRay(0, 0);
    EXPECT_NEAR(ray.y, 0.894f, 0.01f);
    EXPECT_NEAR(ray.z, -0.447f, 0.01f);
    const Vec3 near = GrTransUnproject(false, 0, 0);
    EXPECT_NEAR(std::sqrt(Vec3LengthSquared(near - Vec3{0, -100, 50})), 1000.0f / 1024, 1e-2f);
}

// A bound is only ever left out when none of it can be seen.
TEST_F(TransTest, CullingLosesNothingThatIsSeen)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(-700, 700), size(0, 60), unit(-1, 1);
    for (const bool ortho : {false, true})
    {
        LookAtOrigin();
        if (ortho)
        {
            GrTransLoadIdentity(GR_TRANS_PROJECTION);
            GrTransOrtho(GR_TRANS_PROJECTION, {-300, -200, 300, 200}, 1000);
        }
        const GrCullData view = GrViewGetCullData(GrTransGetCurrentView());
        int visible = 0, culled = 0, wrong = 0;
        for (int i = 0; i < 3000; ++i)
        {
            const Vec3 centre = {place(random), place(random), place(random)};
            const Vec3 half = {size(random), size(random), size(random)};
            const bool isVisible = GrBoundCull(GrBoundFromBox(centre - half, centre + half), view) != GR_CULLED;
            bool seen = false;
            for (int sample = 0; sample < 60 && !seen; ++sample)
            {
                Vec3 p = centre + half * Vec3{unit(random), unit(random), unit(random)};
                GrTransTransformPoints(GR_TRANS_VIEW, false, {&p, 1});
                GrTransTransformPoints(GR_TRANS_PROJECTION, false, {&p, 1});
                const float w = ortho ? 1 : p.z;
                seen = p.z > 0.001f && p.z < 0.999f && std::abs(p.x) < 0.995f * w && std::abs(p.y) < 0.995f * w;
            }
            ++(isVisible ? visible : culled);
            wrong += seen && !isVisible;
        }
        EXPECT_EQ(wrong, 0) << (ortho ? "ortho" : "perspective");
        EXPECT_GT(visible, 100);
        EXPECT_GT(culled, 1000);
    }
}

TEST_F(TransTest, OccludersHideWhatLiesBehindThem)
{
    LookAtOrigin(2);
    const Vec3 wall[4] = {{-50, 0, -50}, {50, 0, -50}, {50, 0, 50}, {-50, 0, 50}};
    for (const bool turned : {false, true})
    {
        GrOccluder quad;
        for (size_t i = 0; i < 4; ++i)
            quad.corners[i] = wall[turned ? 3 - i : i];
        GrTransSetOccluders({&quad, 1});
        const GrCullData view = GrViewGetCullData(GrTransGetCurrentView());
        const auto isVisible = [&](const Vec3& at) {
            return GrBoundCull(GrBoundFromBox(at - Vec3{2, 2, 2}, at + Vec3{2, 2, 2}), view) != GR_CULLED;
        };
        EXPECT_FALSE(isVisible({0, 50, -25})) << turned;
        EXPECT_TRUE(isVisible({0, -30, 0})) << turned;      // in front
        EXPECT_TRUE(isVisible({-78, 20, 0})) << turned;     // beside
    }
}

TEST_F(TransTest, GridRowsHoldEveryCellThatIsSeen)
{
    std::mt19937 random(9);
    std::uniform_real_distribution<float> unit(-1, 1);
    for (int round = 0; round < 100; ++round)
    {
        GrTransLoadIdentity(GR_TRANS_PROJECTION);
        GrTransLoadIdentity(GR_TRANS_VIEW);
        GrTransPerspective(GR_TRANS_PROJECTION, 1, 500);
        const Vec3 eye = {100 * unit(random), 100 * unit(random), 200};
        const Vec3 target = round == 0 ? eye - Vec3{0, 1e-3f, 1} : Vec3{400 * unit(random), 400 * unit(random), 0};
        GrTransLookAt(GR_TRANS_VIEW, eye, target, {0, 0, 1});

        constexpr Vec2 CELL = {20, 30};
        const GrCellRect cells = GrCullGrid(CELL);
        std::vector<GrCellSpan> rows(static_cast<size_t>(cells.y1 - cells.y0 + 2));
        EXPECT_EQ(GrCullGrid(CELL, cells.y0 - 1, rows), cells);
        EXPECT_EQ(rows.front(), GrCellSpan());
        EXPECT_EQ(rows.back(), GrCellSpan());

        for (int sample = 0; sample < 200; ++sample)
        {
            const float s = std::abs(unit(random));
            const Vec3 far = GrTransUnproject(true, 0.98f * unit(random), 0.98f * unit(random));
            const Vec3 p = eye + (far - eye) * s;
            const auto column = static_cast<int32_t>(std::floor(p.x / CELL.x));
            const auto row = static_cast<int32_t>(std::floor(p.y / CELL.y));
            const GrCellSpan& span = rows[static_cast<size_t>(row - cells.y0 + 1)];
            ASSERT_TRUE(column >= span.first && column < span.end)
                << "round " << round << ": " << column << " in " << span.first << " to " << span.end;
        }
    }
}
