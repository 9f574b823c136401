#include "Engine/Agent/agint.h"

#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float TURN = 2 * PI;
constexpr float MS_TO_SECONDS = 0.001f;

// Brings an angle that is off by one turn at most back to [-pi, pi]; an infinite one stays.
float WrapOnce(float angle)
{
    if (!std::isfinite(angle))
        return angle;
    return angle > PI ? angle - TURN : angle < -PI ? angle + TURN : angle;
}

float AngleOf(const Vec2& direction)
{
    return std::atan2(direction.y, direction.x);
}

Vec2 DirectionOf(float angle)
{
    return {std::cos(angle), std::sin(angle)};
}

// How long something takes. What takes for days never ends.
TimeMs Duration(float milliseconds)
{
    return milliseconds < static_cast<float>(AG_LONG_AWAY) ? static_cast<TimeMs>(milliseconds) : AG_LONG_AWAY;
}
}

PathPos AgMotion::PositionAt(TimeMs time) const
{
    if (!arrival)
        return position;
    if (TimeDiff(time, arrival) >= 0)
        return leg;
    const float seconds = MS_TO_SECONDS * static_cast<float>(TimeDiff(time, baseTime));
    return {position.x + velocity.x * seconds, position.y + velocity.y * seconds, position.plane};
}

float AgMotion::AngleAt(TimeMs time) const
{
    const float start = std::isfinite(angle) ? angle : AngleOf(facing);
    if (!turnEnd)
        return start;
    const float turned = turnRate * MS_TO_SECONDS * static_cast<float>(TimeDiff(time, baseTime));
    const float sign = WrapOnce(turnTarget - start) >= 0 ? 1.0f : -1.0f;
    return WrapOnce(std::fmod(start + sign * turned, TURN));
}

Vec2 AgMotion::DirectionAt(TimeMs time) const
{
    return turnEnd ? DirectionOf(AngleAt(TimeDiff(time, turnEnd) < 0 ? time : turnEnd)) : facing;
}

void AgMotion::Rebase(TimeMs time)
{
    position = PositionAt(time);
    if (turnEnd)
    {
        angle = AngleAt(time);
        facing = DirectionOf(angle);
    }
    baseTime = time;
}

void AgMotion::StartLeg(const PathPos& to, float speed)
{
    Stop();
    const Vec2 way = to.Point() - position.Point();
    const float squared = Vec2LengthSquared(way);
    if (squared <= 1)
    {
        position = leg = to;
        arrival = AgEventTime(baseTime + 1);
        return;
    }
    if (!(speed > 0))
        return;
    const float distance = std::sqrt(squared);
    leg = to;
    velocity = way / distance * speed;
    arrival = AgEventTime(baseTime + Duration(distance * 1000 / speed));
}

void AgMotion::StartTurn(float target, float rate)
{
    if (!std::isfinite(angle))
        angle = AngleOf(facing);
    turnTarget = std::isfinite(target) ? WrapOnce(std::fmod(target, TURN)) : target;
    turnRate = rate;
    const float left = std::abs(WrapOnce(turnTarget - angle));
    turnEnd = AgEventTime(baseTime + Duration(left * 1000 / rate));
}

void AgMotion::Stop()
{
    velocity = {};
    arrival = 0;
    leg = AG_NOWHERE;
}

void AgMotion::SetFacing(const Vec2& d, uint32_t mode)
{
    // For each mode, how much of the direction and of the one to its left the facing has.
    static constexpr Vec2 MODES[] = {{}, {1, 0}, {2, -1}, {2, 1}, {-1, 0}, {-1, -1}, {-1, 1}, {0, -1}, {0, 1}};
    if (mode < 1 || mode >= std::size(MODES))
        return;
    const Vec2 part = MODES[mode];
    Vec2 result = d * part.x + Vec2{-d.y, d.x} * part.y;
    if (part.x != 0 && part.y != 0)
        result /= std::sqrt(Vec2LengthSquared(result));
    facing = result;
    angle = AG_INFINITE;
    if (turnEnd)
        turnRate > 0 ? StartTurn(turnTarget, turnRate) : StopTurn();
}

void AgMotion::MoveTimes(TimeMs shift)
{
    baseTime += shift;
    for (TimeMs* time : {&arrival, &turnEnd})
        if (*time)
            *time = AgEventTime(*time + shift);
}
