// When agents will touch somebody or something. That is reckoned ahead, as all go straight on, and nobody looks at distances from
// step to step (continuous collision detection).
//
// Between two events, contactTime and obstacleTime of an agent are the earliest such times that are known, or 0. Whoever goes
// another way from now on looks for its own, and tells those who might run into it.
#include "Engine/Agent/agint.h"

namespace
{
constexpr uint32_t MOST_DETOURS = 6;
constexpr float DETOUR_MARGIN = 10;
constexpr float LONGEST_SECONDS = 60;       // until one looks again
constexpr float AHEAD = 0.5f;               // the cosine of 60 degrees
constexpr float SHORTEST_WAY = 0.0005f;     // seconds

// The distance at which two agents touch.
float ContactDistance(const AgAgent& a, const AgAgent& b)
{
    if (a.type != b.type)
        return a.radius + b.radius;
    if (a.tag && a.tag == b.tag && a.target != b.id && b.target != a.id)
        return 2 * std::min(a.groupRadius, b.groupRadius);
    return a.radius + b.radius + AG_TYPE_SPACING;
}

// Seconds until something at an offset comes as near as that; infinite when it never does.
float TimeToContact(const Vec2& offset, const Vec2& velocity, float distance)
{
    const float a = Vec2LengthSquared(offset), b = Vec2LengthSquared(velocity), k = Vec2Dot(offset, velocity);
    const float r2 = distance * distance;
    if (a <= r2)
        return 0;
    const float discriminant = k * k - b * (a - r2);
    if (!(b > 0) || !(discriminant > 0))
        return AG_INFINITE;
    const float seconds = (-k - std::sqrt(discriminant)) / b;
    return seconds >= 0 ? seconds : AG_INFINITE;
}

TimeMs ToMilliseconds(float seconds)
{
    return std::max(static_cast<TimeMs>(std::ceil(std::min(seconds, LONGEST_SECONDS) * 1000)), 1u);
}

bool IsAhead(const Vec2& way, const Vec2& offset)
{
    return Vec2Dot(way, offset) > AHEAD * std::sqrt(Vec2LengthSquared(way) * Vec2LengthSquared(offset));
}

// Solid agents whose cells overlap with those of another one, by their ids, until the procedure answers true.
template <typename Proc>
bool AnyNear(const AgAgent& agent, size_t layer, const AgCells& cells, Proc proc)
{
    BitSet& found = agent.context.found;
    agent.set.map.Query(layer, cells, found);
    for (ptrdiff_t id = found.FindSet(); id != BitSet::NONE;)
    {
        AgAgent* other = agent.set.Find(AgentId(static_cast<uint32_t>(id)));
        if (ED_CHECK(other) && other != &agent && other->flags & AG_SOLID && proc(*other))
            return true;
        const size_t next = static_cast<size_t>(id) + 1;
        id = found.FindSet(next / 32, ~0u << next % 32);
    }
    return false;
}
}

// Ends the way, or goes round. The blocker is as near as the clearance.
bool AgAgent::AvoidOrStop(const Vec2& blocker, float clearance)
{
    if (detours++ >= MOST_DETOURS)
        return false;
    const std::optional<PathPos> detour = FindDetour(blocker, clearance);
    if (!detour)
        return false;
    StartLeg(*detour, Leg::DETOUR);
    return true;
}

bool AgAgent::CheckContacts(bool full, bool allDirections)
{
    bool changed = false;
    // Whatever changes the motion changes whom it meets, so the search begins again.
    for (;; full = changed = true)
    {
        const TimeMs now = Now();
        const PathPos place = Position();
        TimeMs soonest = !full && contactTime ? static_cast<TimeMs>(std::max(TimeDiff(contactTime, now), 1)) : ~0u;
        contactTime = 0;
        if (!IsMoving() || !(flags & AG_SOLID))
            return changed;

        AgAgent* touched = nullptr;
        AnyNear(*this, 0, covered[1],
                [&](AgAgent& other)
                {
                    const Vec2 offset = other.Position().Point() - place.Point();
                    const Vec2 approach = other.motion.velocity - motion.velocity;
                    if (offset == Vec2() || (!allDirections && Vec2Dot(offset, approach) > 0) ||
                        !IsAhead(motion.velocity, offset))
                        return false;
                    const float seconds = TimeToContact(offset, approach, ContactDistance(other, *this));
                    if (seconds == 0)
                        return touched = &other, true;
                    if (seconds != AG_INFINITE)
                        soonest = std::min(soonest, ToMilliseconds(seconds));
                    return false;
                });
        if (!touched)
        {
            contactTime = soonest == ~0u ? 0 : AgEventTime(now + soonest);
            return changed;
        }

        const float clearance = ContactDistance(*touched, *this);
        if (touched->id == target)
            AgNotifyPost(AgNoticeKind::MOVE_ARRIVED, *this, std::exchange(moveToken, 0), touched);
        else if (motion.position.Point() != goal.Point() && AvoidOrStop(touched->Position().Point(), clearance))
        {
            CheckObstacles();
            UpdateFootprint();
            continue;
        }
        else
            AgNotifyPost(AgNoticeKind::MOVE_ENDED, *this, std::exchange(moveToken, 0));
        StopAt(place);
    }
}

void AgAgent::UpdateContacts(bool full, bool allDirections)
{
    if (IsRemoved() || !(flags & AG_SOLID) || (flags & AG_PASSABLE && !full))
        return;
    const TimeMs now = Now();
    const PathPos place = Position();
    AnyNear(*this, 1, covered[0],
            [&](AgAgent& other)
            {
                if (!other.IsMoving())
                    return false;
                const Vec2 offset = place.Point() - other.Position().Point();
                const Vec2 approach = motion.velocity - other.motion.velocity;
                if (offset == Vec2() || (!allDirections && Vec2Dot(offset, approach) > 0))
                    return false;
                const float seconds = TimeToContact(offset, approach, ContactDistance(*this, other));
                if (seconds == AG_INFINITE)
                    return false;
                const TimeMs time = AgEventTime(now + ToMilliseconds(seconds));
                if (!other.contactTime || TimeDiff(time, other.contactTime) < 0)
                {
                    other.contactTime = time;
                    other.ScheduleNext();
                }
                return false;
            });
}

bool AgAgent::CheckObstacles()
{
    constexpr float NEVER = 536870.9375f;     // seconds
    bool changed = false;
    for (;;)
    {
        obstacleTime = 0;
        if (motion.velocity == Vec2() || !(flags & AG_SOLID))
            return changed;
        const PathPos place = Position();
        const AgTouch touch = g_agGround.findObstacle(place, motion.velocity, radius, AgCellsToWorld(covered[0]));
        if (!(touch.seconds <= NEVER))
            return changed;
        const auto wait = static_cast<TimeMs>(std::lround(std::max(touch.seconds, 0.0f) * 1000));
        if (wait)
        {
            obstacleTime = AgEventTime(Now() + wait);
            return changed;
        }

        const float clearance = touch.radius + radius;
        changed = true;
        if (!(flags & AG_PERSISTENT) && Vec2LengthSquared(goal.Point() - touch.center) < clearance * clearance)
        {
            AgNotifyPost(AgNoticeKind::MOVE_ENDED, *this, std::exchange(moveToken, 0));
            StopAt(place);
        }
        else if (AvoidOrStop(touch.center, clearance))
            UpdateFootprint();
        else
            return changed;     // it goes on as it did
    }
}

// A point beside the blocker, from where the goal can be reached.
std::optional<PathPos> AgAgent::FindDetour(const Vec2& blocker, float clearance)
{
    const PathPos place = Position();
    const Vec2 way = goal.Point() - place.Point();
    if (!AgIsSet(goal) || way == Vec2() || Vec2LengthSquared(goal.Point() - blocker) < clearance * clearance)
        return std::nullopt;

    const Vec2 right = Vec2{way.y, -way.x} / std::sqrt(Vec2LengthSquared(way));
    const float side = Vec2Dot(blocker - place.Point(), right);
    Vec2 aside = {-motion.velocity.y, motion.velocity.x};
    if (side < 0)
        aside = -aside;
    aside /= std::sqrt(Vec2LengthSquared(aside));
    const float offset = clearance + DETOUR_MARGIN - std::abs(side);
    const PathPos detour = {place.x + offset * aside.x, place.y + offset * aside.y, place.plane};
    if (!AgIsSamePlace(detour, AgClampToMap(context, detour)) || !g_agGround.isWalkable(detour) || !IsWayClear(detour))
        return std::nullopt;

    // A wall or another floor on the way would keep it from there.
    std::array<PathPos, 4> points;
    const size_t count = g_agGround.goStraight(place, detour.Point() - place.Point(), true, points);
    for (const PathPos& point : std::span(points).first(count))
        if (point.plane != place.plane)
            return std::nullopt;
    if (!count || Vec2LengthSquared(points[count - 1].Point() - place.Point()) < (offset - 1) * (offset - 1))
        return std::nullopt;
    return detour;
}

bool AgAgent::IsWayClear(const PathPos& to) const
{
    if (!(flags & AG_SOLID))
        return true;
    const PathPos place = Position();
    const Vec2 way = to.Point() - place.Point();
    if (way == Vec2())
        return true;
    const bool isBlocked = AnyNear(*this, 0, covered[0],
                                   [&](const AgAgent& other)
                                   {
                                       const Vec2 offset = other.Position().Point() - place.Point();
                                       const float distance = ContactDistance(*this, other);
                                       return IsAhead(way, offset) && Vec2LengthSquared(offset) <= distance * distance;
                                   });
    if (isBlocked)
        return false;
    const Vec2 velocity = way / std::sqrt(Vec2LengthSquared(way)) * std::max(Speed(), 1.0f);
    return g_agGround.findObstacle(place, velocity, radius, AgCellsToWorld(covered[0])).seconds >= SHORTEST_WAY;
}
