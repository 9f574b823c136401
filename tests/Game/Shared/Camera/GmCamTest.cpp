#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Core/TestDevice.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Engine/Terrain/TrnInt.h"
#include "Map/SightBoxes.h"
#include "Map/Terrain/TerrainFixture.h"
#include "Support/TestRoot.h"
#include "Ui/Game/Shared/Camera/GmCamGround.h"
#include "Ui/Game/Shared/Camera/GmCamState.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
constexpr float SIDE = 4 * MAP_BLOCK;

// A map with nothing but hills.
class Hills
{
public:
    explicit Hills(float height)
    {
        MsProgress progress;
        MapSetCurrent(MapDataCreate({SIDE, SIDE}, progress));
        Terrain& terrain = *MapGetCurrent()->terrain;
        Shape(terrain,
              [&](uint32_t column, uint32_t row)
              {
                  const float x = static_cast<float>(column), y = static_cast<float>(row);
                  return -200 - height / 2 * (1 + std::sin(x / 3) * std::sin(y / 4));
              });
        terrain.viewDistance = SIDE;
        const Vec3 middle = {terrain.rect.x0 + SIDE / 2, terrain.rect.y0 + SIDE / 2, -2000};
        TrnUpdateFrame(terrain, middle, middle, true);
        TrnFlushTasks(terrain);
    }
    ~Hills() { MapSetCurrent(nullptr); }

    void Build(const Box& house)
    {
        m_root.Write("box.mdl", BoxModel({0}));
        MapGetCurrent()->sight = StImport(ExpandBoxes({&house, 1}));
    }

private:
    const TestRoot m_root;
    TestDevice m_device;
};

// Somebody who walks in a circle over the hills, and turns.
struct Walker
{
    float seconds = 0;

    Vec2 Facing() const { return {std::cos(seconds / 4), std::sin(seconds / 4)}; }
    Vec3 Eyes() const
    {
        constexpr float RADIUS = 1200, HEIGHT = 66;
        const Rect map = MapGetRect();
        const Vec2 place = {(map.x0 + map.x1) / 2 + RADIUS * std::sin(seconds / 4),
                            (map.y0 + map.y1) / 2 - RADIUS * std::cos(seconds / 4)};
        return {place.x, place.y, MapQueryTerrainAltitude(place) - HEIGHT};
    }
};

float ClearanceOf(const Vec3& eye)
{
    return MapQueryTerrainAltitude({eye.x, eye.y}) - eye.z;
}
}

TEST(GmCam, TheEyeStaysOverTheHillsAtAnyFrameRate)
{
    const Hills hills(600);
    for (const float rate : {30.0f, 60.0f, 144.0f})
    {
        GmCamState camera;
        Walker walker;
        float least = 1000;
        while (walker.seconds < 25)
        {
            // Now and then somebody zooms, or the picture stands still.
            const float step = std::fmod(walker.seconds, 9) < 1 / rate ? 2 : 1 / rate;
            walker.seconds += step;
            if (std::fmod(walker.seconds, 5) < 1 / rate)
                camera.Wheel(std::fmod(walker.seconds, 10) < 5 ? -3 : 3);
            camera.SetYaw(walker.Facing());
            camera.Solve(step, GM_CAM_RATE, walker.Eyes(), walker.Facing());
            least = std::min(least, ClearanceOf(camera.eye.now));
        }
        EXPECT_GT(least, 47) << rate;     // the near plane
    }
}

// It glides from one place before the walls to the next.
TEST(GmCam, TheEyeStaysOutOfHousesAtAnyFrameRate)
{
    constexpr float SCALE = 8, NEAR = 200;
    const Vec3 half = HALF_BOX * SCALE;
    Hills hills(0);
    const Rect map = MapGetRect();
    const Vec3 hero = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2, -266};
    const Vec3 house = hero + Vec3{0, NEAR + half.y, 66};
    hills.Build({.position = house, .scale = SCALE});
    for (const float rate : {5.0f, 10.0f, 60.0f})
    {
        GmCamState camera;
        float deepest = 0;
        for (float seconds = 0; seconds < 7; seconds += 1 / rate)
        {
            const Vec2 facing = {std::cos(seconds), std::sin(seconds)};
            camera.SetYaw(facing);
            camera.Solve(1 / rate, GM_CAM_RATE, hero, facing);
            const Vec3 eye = camera.eye.now - house;
            deepest = std::max(
                deepest, std::min({half.x - std::abs(eye.x), half.y - std::abs(eye.y), half.z - std::abs(eye.z)}));
        }
        EXPECT_LT(deepest, 1) << rate;
    }
}

// They run along it, stand, and turn.
TEST(GmCam, WhoHasAWallAtTheirBackIsSeen)
{
    constexpr float SCALE = 8, BEHIND = 20, SPEED = 290, UNSEEN = 65;
    const Vec3 half = HALF_BOX * SCALE;
    Hills hills(0);
    const Rect map = MapGetRect();
    const Vec3 house = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2, -200};
    hills.Build({.position = house, .scale = SCALE});
    for (const float rate : {5.0f, 60.0f})
    {
        GmCamState camera;
        float least = 1000;
        for (float seconds = 0; seconds < 9; seconds += 1 / rate)
        {
            const float x = std::min(SPEED * seconds - 2 * half.x, 0.0f), turn = std::max(seconds - 5, 0.0f);
            const Vec2 facing = {std::sin(turn), std::cos(turn)};
            camera.SetYaw(facing);
            camera.Solve(1 / rate, GM_CAM_RATE, house + Vec3{x, half.y + BEHIND, -66}, facing);
            least = std::min(least, std::sqrt(Vec3LengthSquared(camera.Direction())));
        }
        EXPECT_GE(least, UNSEEN) << rate;
    }
}

// One sees both sides of a fence, so that the eye doesn't look at it from behind.
TEST(GmCam, AFenceAtTheirBackIsCutAway)
{
    constexpr float NEAR_PLANE = 48000.0f / 1024, UNSEEN = 65;
    Hills hills(0);
    const Rect map = MapGetRect();
    const Vec3 fence = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2, -270};
    hills.Build({.position = fence});
    for (const float behind : {20.0f, 30.0f, 50.0f})
    {
        GmCamState camera;
        const Vec2 facing = {0, 1};
        camera.SetYaw(facing);
        for (int frame = 0; frame < 120; ++frame)
            camera.Solve(1 / 60.0f, GM_CAM_RATE, fence + Vec3{0, HALF_BOX.y + behind, 0}, facing);
        EXPECT_LT(fence.y + HALF_BOX.y - camera.eye.now.y, NEAR_PLANE) << behind;
        EXPECT_GE(std::sqrt(Vec3LengthSquared(camera.Direction())), UNSEEN) << behind;
    }
}

TEST(GmCam, TheEyeTakesTheSameWayAtAnyFrameRate)
{
    const Hills hills(300);
    std::vector<Vec3> ways[2];
    for (const int isFast : {0, 1})
    {
        GmCamState camera;
        Walker walker;
        for (int frame = 0; frame < (isFast ? 3000 : 600); ++frame)
        {
            const float step = isFast ? 1 / 150.0f : 1 / 30.0f;
            walker.seconds = static_cast<float>(frame) * step;
            camera.SetYaw(walker.Facing());
            camera.Solve(step, GM_CAM_RATE, walker.Eyes(), walker.Facing());
            if (!isFast || frame % 5 == 0)
                ways[isFast].push_back(camera.eye.now);
        }
    }
    float farthest = 0;
    for (size_t i = 30; i < ways[0].size(); ++i)
        farthest = std::max(farthest, std::sqrt(Vec3LengthSquared(ways[0][i] - ways[1][i])));
    EXPECT_LT(farthest, 15);
}

TEST(GmCam, LooksOverRidges)
{
    constexpr Vec3 TARGET = {0, 0, -100};
    constexpr float DISTANCE = 400, SLOPE = -0.2f;
    const struct
    {
        const char* what;
        std::vector<Vec3> ground;
        float slope;
    } cases[] = {
        {"flat", {{0, 0, 0}, {400, 0, 0}}, SLOPE},
        {"a ridge", {{0, 0, 0}, {200, 0, -180}, {400, 0, 0}}, -0.5f},     // 80 above the target, and the margin
        {"one that is too near", {{0, 0, 0}, {20, 0, -180}, {40, 0, 0}, {400, 0, 0}}, SLOPE},
        {"one beyond the eye", {{0, 0, 0}, {450, 0, 0}, {500, 0, -900}}, SLOPE},
        {"a point twice", {{0, 0, 0}, {400, 0, 0}, {400, 0, 0}}, SLOPE},
        {"the highest cliff", {{0, 0, 0}, {200, 0, 9e5f}, {300, 0, -9e5f}}, -1.249f},     // which is met at 250
    };
    for (const auto& c : cases)
        EXPECT_NEAR(GmCamClearSlope(c.ground, TARGET, SLOPE, DISTANCE), c.slope, 1e-3) << c.what;

    // A slope that leaves the ball around the target on its way up: the eye stands where the ground leaves it.
    const std::vector<Vec3> wall = {{0, 0, -100}, {300, 0, -100}, {500, 0, -500}};
    const float slope = GmCamClearSlope(wall, TARGET, 0, DISTANCE);
    const float away = DISTANCE / std::sqrt(1 + slope * slope);
    const float ground = -100 - std::max(away - 300, 0.0f) * 2;
    EXPECT_LT(TARGET.z + slope * away, ground - 35);
}

TEST(GmCam, ABallRestsOnFacesSidesAndCorners)
{
    constexpr float FAR = 1e6f;
    constexpr Vec3 A = {0, 0, 0}, B = {100, 0, 0}, C = {0, 100, 0};
    const struct
    {
        Vec2 centre;
        float z;
    } cases[] = {
        {{20, 20}, -50},                            // on the face
        {{50, -30}, -40},                           // on a side
        {{-30, -40}, 0},                            // just touches a corner
        {{-40, -40}, FAR},                          // past it
        {{80, 80}, -std::sqrt(2500 - 1800.0f)},     // the long side
    };
    for (const auto& c : cases)
        for (const bool isTurned : {false, true})
            EXPECT_NEAR(std::min(GmCamRestOnTriangle(c.centre, 50, A, isTurned ? C : B, isTurned ? B : C), FAR), c.z,
                        0.01f)
                << c.centre.x << ' ' << c.centre.y;
}

TEST(GmCam, SolvesWhatIsWanted)
{
    const Vec3 target = {0, 0, -200};
    {     // The first frame jumps behind the target.
        GmCamState camera;
        camera.Solve(0.02f, GM_CAM_RATE, target, {0, 1});
        EXPECT_NEAR(camera.eye.now.x, 0, 0.01f);
        EXPECT_LT(camera.eye.now.y, -380);
        EXPECT_GT(camera.mirror.now.y, 380);
    }
    {     // Too far: it comes nearer. Two seconds at once don't turn it back.
        GmCamState camera;
        camera.SetLimits(25, 750);
        camera.SetView(0, 1000);
        camera.Solve(1, 8, target, {0, 1});
        for (int i = 0; i < 20; ++i)
            camera.Solve(2, GM_CAM_RATE, target, {0, 1});
        EXPECT_NEAR(std::sqrt(Vec3LengthSquared(camera.Direction())), 750, 1);
    }
    {     // From below, it is never more than 60 lower than the target.
        GmCamState camera;
        camera.Pitch(-0.724f, GmCamSnap::YES);
        camera.Solve(0, GM_CAM_RATE, target, {0, 1});
        EXPECT_NEAR(std::sqrt(Vec3LengthSquared(camera.Direction())), 60 / std::sin(0.5f), 0.1f);
    }
    {     // Nothing lies below the highest water.
        GmCamState camera;
        camera.Pitch(-0.5f, GmCamSnap::YES);
        camera.Solve(0, GM_CAM_RATE, {0, 0, -5}, {0, 1});
        EXPECT_LE(camera.eye.now.z, -20);
        EXPECT_LE(camera.target.now.z, -20);
    }
    {     // The curve of pitches, also for who is nearer than it begins.
        GmCamState camera;
        camera.SetPitchCurve(0.25f, 0.75f, 150, 700);
        EXPECT_EQ(camera.PitchFor(25), 0.25f);
        EXPECT_EQ(camera.PitchFor(150), 0.25f);
        EXPECT_EQ(camera.PitchFor(700), 0.75f);
        EXPECT_GT(camera.PitchFor(400), 0.5f);
    }
    {     // Whoever rises looks as before the camera went round them.
        GmCamState camera;
        camera.RestoreOwnView();
        camera.Pitch(0.1f);
        const float own = camera.PitchWanted();
        camera.SetPitchCurve(0.25f, 0.75f, 150, 700);
        camera.SetView(0, 700);
        camera.Solve(1, GM_CAM_RATE, target, {0, 1});
        camera.SetFreePitch();
        camera.Pitch(0.2f);
        EXPECT_GT(camera.PitchWanted(), 0.75f);
        camera.RestoreOwnView();
        camera.Solve(1, GM_CAM_RATE, target, {0, 1});
        EXPECT_EQ(camera.PitchWanted(), own);
    }
}

TEST(GmCam, PointsJumpWhenTheirGoalDoes)
{
    GmCamPoint point;
    EXPECT_TRUE(point.JumpIfFar({100, 0, 0}));
    EXPECT_EQ(point.now.x, 100);
    EXPECT_FALSE(point.JumpIfFar({590, 0, 0}));
    point.Approach(0.05f, 10, {590, 0, 0});
    EXPECT_EQ(point.now.x, 345);
    point.Approach(0.1f, 10, {590, 0, 0}, 100);
    EXPECT_EQ(point.now.x, 355);
    EXPECT_TRUE(point.JumpIfFar({1200, 0, 0}));

    // It swings round the pivot, and a goal in the pivot itself is a jump.
    point.Jump({100, 0, 0});
    point.Orbit(0.05f, {0, 100, 0}, {0, 0, 0});
    EXPECT_NEAR(std::hypot(point.now.x, point.now.y), 100, 0.01f);
    EXPECT_NEAR(point.now.x, point.now.y, 0.01f);
    point.Orbit(0.05f, {0, 0, 0}, {0, 0, 0});
    EXPECT_EQ(point.now, Vec3());
}

TEST(GmCam, ShakesEndAndRefuseWhatIsNoNumber)
{
    const TestRoot root;
    GmCamReset();
    EXPECT_EQ(GmCamLoadView({0, 1e30f}, 0).target.y, 0) << "beside every map";
    const auto travels = []
    {
        GmCamSetRequest(GmCamRequest::FREE_FLIGHT, true);
        const Vec3 before = GmCamUpdate(0.01f).eye;
        const float way = std::sqrt(Vec3LengthSquared(GmCamUpdate(0.01f).eye - before));
        return way;
    };
    travels();
    GmCamShake(20, 1);
    EXPECT_GT(travels(), 0);
    GmCamUpdate(2);
    EXPECT_EQ(travels(), 0);
    for (const float wrong : {INFINITY, NAN, -1.0f})
    {
        GmCamShake(wrong, 1);
        GmCamShake(20, wrong);
        GmCamShakeSmooth(20, 0.5f, wrong);
        EXPECT_EQ(travels(), 0) << wrong;
    }
    GmCamShake(20, 100);
    GmCamShake(0, 0);
    EXPECT_EQ(travels(), 0) << "a script can end one";
    GmCamShakeSmooth(20, 1e-30f, 100);
    GmCamUpdate(60);
    EXPECT_GT(travels(), 0);
    GmCamReset();
}
