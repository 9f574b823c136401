// The sun, and the lights that only some models get.
#include "Engine/Env/EnvInt.h"
#include "Graphics/Core/GrLight.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t GRID_FACTOR = 32;
constexpr uint32_t WHITE = 0xFFFFFFFF;
constexpr float FILL_SHARE = 0.35f;     // of the sun
constexpr float FILL_ANGLE = std::numbers::pi_v<float> / 3;

void SetSunColor(HGrLight light, const EnvValues& values)
{
    GrLightSetColor(light, values.Color(ENV_SUN), values[ENV_SUN_INTENSITY]);
}

void SetAmbient(HGrLight light, const EnvValues& values)
{
    GrLightSetSecondColor(light, values.Color(ENV_AMBIENT), values[ENV_AMBIENT_INTENSITY]);
}

Vec3 SunDirection(const EnvValues& values)
{
    return {std::cos(values[ENV_SUN_ANGLE]), 0, std::sin(values[ENV_SUN_ANGLE])};
}
}

void EnvLightsSetup(EnvLights& lights, const Rect& map, const EnvValues& values)
{
    lights = {};
    lights.direction = SunDirection(values);
    lights.agentZone.reset(GrLightZoneCreate(0));
    lights.skyZone.reset(GrLightZoneCreate(GR_ZONE_EXCLUSIVE));

    const uint32_t color = values.Color(ENV_SUN);
    const float intensity = values[ENV_SUN_INTENSITY];
    lights.sun.reset(GrLightCreate(GrLightKind::DIRECTIONAL, color, intensity));
    lights.skySun.reset(GrLightCreateInZone(lights.skyZone.get(), GrLightKind::DIRECTIONAL, color, intensity));
    lights.fill.reset(
        GrLightCreateInZone(lights.agentZone.get(), GrLightKind::DIRECTIONAL, WHITE, intensity * FILL_SHARE));
    for (const HGrLight sun : {lights.sun.get(), lights.skySun.get()})
    {
        SetAmbient(sun, values);
        GrLightSetDirection(sun, lights.direction, false);
    }
    GrLightZoneSetPartition(nullptr, map, GRID_FACTOR);
}

void EnvLightsUpdate(EnvLights& lights, const Vec3& view, const EnvValues& before, const EnvValues& values)
{
    const bool hasOtherSun = !before.HasSame(values, ENV_SUN, ENV_SUN_INTENSITY + 1);
    const bool hasOtherAmbient = !before.HasSame(values, ENV_AMBIENT, ENV_AMBIENT_INTENSITY + 1);
    const bool hasMoved = before[ENV_SUN_ANGLE] != values[ENV_SUN_ANGLE];
    lights.direction = SunDirection(values);
    for (const HGrLight sun : {lights.sun.get(), lights.skySun.get()})
    {
        if (hasOtherSun)
            SetSunColor(sun, values);
        if (hasOtherAmbient)
            SetAmbient(sun, values);
        if (hasMoved)
            GrLightSetDirection(sun, lights.direction, false);
    }
    if (hasOtherSun)
        GrLightSetColor(lights.fill.get(), WHITE, values[ENV_SUN_INTENSITY] * FILL_SHARE);
    GrLightSetDirection(lights.fill.get(), EnvFillLightDirection(view), false);
}

// It comes from beyond what the camera looks at, and from above: so people stand out from the ground behind them.
Vec3 EnvFillLightDirection(const Vec3& view)
{
    const Vec3 axis = Vec3NormalizeTo({view.y, -view.x, 0});
    const Vec3 back = -view;
    const float c = std::cos(FILL_ANGLE), s = std::sin(FILL_ANGLE);
    return back * c - Vec3Cross(axis, back) * s + axis * (Vec3Dot(axis, back) * (1 - c));
}
