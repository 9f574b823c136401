// What of the props is met by segments and rays.
#include "Base/rtl/Math.h"
#include "Engine/Props/PropsInt.h"
#include "Graphics/Core/GrModel.h"

#include <cmath>

namespace
{
constexpr float SHORTEST = 0.1f;
}

bool PropsTestCylinder(const PropSet& set, uint32_t prop, const Vec3& from, const Vec3& direction, float& length)
{
    if (!ED_CHECK(prop < set.props.size()) || length < SHORTEST)
        return false;
    const Prop& tested = set.props[prop];
    const ModelCylinder& cylinder = tested.info->cylinder;
    const Vec3 way = direction * length;
    const MathCircle around = {{tested.position.x, tested.position.y}, cylinder.radius * tested.scale};
    float enters, leaves;
    if (!MathIntersectSegmentCircle2d(around, {from.x, from.y}, {way.x, way.y}, enters, leaves))
        return false;

    // What lies higher has the smaller z.
    const float top = tested.position.z - tested.scale * cylinder.top;
    const float bottom = tested.position.z - tested.scale * cylinder.bottom;
    const float first = from.z + enters * way.z, last = from.z + leaves * way.z;
    if ((first <= top && last <= top) || (first >= bottom && last >= bottom))
        return false;
    length = std::abs(enters) * std::sqrt(Vec2LengthSquared({way.x, way.y}));
    return true;
}

bool PropsTestModelRay(const PropSet& set, uint32_t prop, const Vec3& from, const Vec3& direction, float& distance)
{
    if (!ED_CHECK(prop < set.props.size()) || !set.props[prop].model)
        return false;
    bool isHit = false;
    for (const HGrModel model : set.DrawnOf(set.props[prop]))
        isHit |= GrModelIntersectRay(model, from, direction, 0, distance, 0);
    return isHit;
}

std::optional<PropHit> PropsIntersectSegment(const PropSet& set, const Vec3& from, const Vec3& direction,
                                             float& distance)
{
    // Each hit lowers the distance, so the last one is the nearest.
    std::optional<PropHit> hit;
    for (const Prop* prop : set.seen[MAP_VIEW_EYE])
        if (prop->model)
            if (const uint32_t part = ModelIntersectRay(prop->model.get(), from, direction, 0, distance))
                hit = PropHit{static_cast<uint32_t>(prop - set.props.data()), part};
    return hit;
}

std::optional<float> PropsQueryAltitude(const PropSet& set, uint32_t prop, uint32_t part, const Vec3& point,
                                        float radius)
{
    if (!ED_CHECK(prop < set.props.size()) || !set.props[prop].model)
        return std::nullopt;
    return ModelQueryCollisionHeight(set.props[prop].model.get(), point, part, radius);
}
