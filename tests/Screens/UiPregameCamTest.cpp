#include "Ui/Screens/Character/UiPregameCam.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
constexpr UiChPlace STAND = {{10, 20, -30}, {0, 1, 0}};

struct Screen
{
    float aspect, covered;
};

Vec3 Above(float height)
{
    return STAND.position - Vec3{0, 0, height};
}
}

TEST(UiPregameCam, WhoeverIsChosenIsSeenFromHeadToFootAboveTheCards)
{
    for (const Screen& screen : {Screen{4 / 3.0f, 0.34f}, {16 / 9.0f, 0.24f}, {16 / 9.0f, 0.34f}, {5 / 4.0f, 0.4f}})
        for (const float height : {52.0f, 70.0f, 80.0f})
        {
            UiPregameCam camera;
            camera.Show(UiPregameCamera::CHOOSING);
            camera.Frame({height, 52, 80}, screen.aspect, screen.covered);
            const UiPregameCam::View view = camera.Wanted(STAND);
            EXPECT_GT(view.HeightOnScreen(Above(0), screen.aspect), 2 * screen.covered - 1) << screen.aspect;
            EXPECT_LT(view.HeightOnScreen(Above(height), screen.aspect), 0.85f) << screen.aspect;
        }
}

TEST(UiPregameCam, KeepsTheDistanceThatThePlayerChoseAndTheHeadInView)
{
    UiPregameCam camera;
    camera.Show(UiPregameCamera::CHOOSING);
    camera.Frame({70, 52, 80}, 1.5f, 0.34f);
    camera.Zoom(-1000);
    camera.Frame({70, 52, 80}, 1.5f, 0.34f);
    const UiPregameCam::View view = camera.Wanted(STAND);
    EXPECT_NEAR(std::sqrt(Vec3LengthSquared(view.eye - view.target)), 85, 0.01f);
    EXPECT_LT(view.HeightOnScreen(Above(70), 1.5f), 0.85f);
}
