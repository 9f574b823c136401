#include "Ui/Game/Shared/Doll/GmDollCamera.h"

#include "Ui/Game/Shared/Doll/GmDoll.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float SOFT = 0.25f, SOFTER = 0.5f;     // seconds
constexpr float ROUND = 2 * std::numbers::pi_v<float>;

SmoothValue Resting(float value, float smoothTime)
{
    return {smoothTime, value, value, 0};
}
void Set(SmoothValue& value, float to)
{
    value.current = value.target = to;
}
}

GmDollCamera::GmDollCamera()
    : m_angle(Resting(GM_DOLL_WHOLE_ANGLE, SOFT)), m_side(Resting(GM_DOLL_FRONT, SOFT)),
      m_nearness(Resting(0, SOFTER)), m_point{Resting(0, SOFT), Resting(0, SOFT), Resting(GmDollSight{}.point.z, SOFT)}
{
}

void GmDollCamera::Look(const GmDollSight& sight, bool isNear, bool isAtOnce)
{
    m_nearness.target = isNear;
    m_angle.target = sight.angle;
    m_rise = sight.rise;
    m_point[0].target = sight.point.x;
    m_point[1].target = sight.point.y;
    m_point[2].target = sight.point.z;
    if (sight.side)     // the shorter way round
    {
        m_side.current = std::remainder(m_side.current, ROUND);
        m_side.target = m_side.current + std::remainder(*sight.side - m_side.current, ROUND);
    }
    if (isAtOnce)
        Arrive();
}

void GmDollCamera::LookAtWhole(bool isAtOnce)
{
    constexpr float VERY_NEAR = 0.9f;
    if (m_nearness.target > VERY_NEAR)
        m_nearness.target = 0;
    if (isAtOnce)
        Arrive();
}

void GmDollCamera::Follow(const Vec3& point)
{
    Set(m_point[0], point.x);
    Set(m_point[1], point.y);
    Set(m_point[2], point.z);
}

void GmDollCamera::Turn(float radians)
{
    m_side.current += radians;
    m_side.target += radians;
}

void GmDollCamera::Zoom(float step)
{
    constexpr float FACTOR = 2;
    Set(m_nearness, std::clamp(m_nearness.current + FACTOR * step, 0.0f, 1.0f));
}

void GmDollCamera::Blend(const GmDollSight& near, const Vec3& wholePoint)
{
    const float part = m_nearness.current;
    Set(m_angle, std::lerp(GM_DOLL_WHOLE_ANGLE, near.angle, part));
    m_rise = near.rise;
    Follow(wholePoint + (near.point - wholePoint) * part);
}

void GmDollCamera::Update(float seconds)
{
    for (SmoothValue* value : {&m_angle, &m_side, &m_nearness, &m_point[0], &m_point[1], &m_point[2]})
        SmoothValueUpdate(*value, seconds);
}

// From a little above, and level with what it looks at once it is near.
GmDollView GmDollCamera::View() const
{
    constexpr float DISTANCE = 109.18f, ABOVE = 13.406f, NEAR_DISTANCE = 110;
    const Vec3 point = {m_point[0].current, m_point[1].current, m_point[2].current};
    const Vec3 ahead = {-std::cos(m_side.current), -std::sin(m_side.current), 0};
    const Vec3 far = point - ahead * DISTANCE - Vec3{0, 0, ABOVE};
    const Vec3 near = point - ahead * NEAR_DISTANCE + Vec3{0, 0, m_rise};
    return {far + (near - far) * m_nearness.current, point, m_angle.current};
}

void GmDollCamera::Arrive()
{
    for (SmoothValue* value : {&m_angle, &m_side, &m_nearness, &m_point[0], &m_point[1], &m_point[2]})
    {
        value->current = value->target;
        value->velocity = 0;
    }
}
