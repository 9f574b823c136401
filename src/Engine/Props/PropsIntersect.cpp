// Not built yet.
#include "Engine/Props/Props.h"

bool PropsTestCylinder(const PropSet&, uint32_t, const Vec3&, const Vec3&, float&)
{
    return false;
}

bool PropsTestModelRay(const PropSet&, uint32_t, const Vec3&, const Vec3&, float&)
{
    return false;
}

std::optional<PropHit> PropsIntersectSegment(const PropSet&, const Vec3&, const Vec3&, float&)
{
    return std::nullopt;
}

std::optional<float> PropsQueryAltitude(const PropSet&, uint32_t, uint32_t, const Vec3&, float)
{
    return std::nullopt;
}
