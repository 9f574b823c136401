#include "Engine/Agent/agint.h"

namespace
{
// Checks that needn't be exact share the last millisecond of a block, so that crowds are looked at together.
constexpr TimeMs CHECK_BLOCK = 63;
}

PathPos AgClampToMap(const AgContext& context, PathPos place)
{
    place.x = std::clamp(place.x, context.map.x0, context.map.x1);
    place.y = std::clamp(place.y, context.map.y0, context.map.y1);
    return place;
}

bool AgAgent::IsShown() const
{
    return &set == &context.shown;
}

TimeMs AgAgent::Now() const
{
    return set.timers.Now();
}

PathPos AgAgent::Position() const
{
    return AgClampToMap(context, motion.PositionAt(Now()));
}

void AgAgent::Appear()
{
    UpdateFootprint();
    if (IsMoving())
        obstacleTime = contactTime = AgEventTime(Now());
    UpdateContacts(true);

    // It may have arrived while the message was on its way.
    if (IsMoving() && TimeDiff(motion.arrival, Now()) <= 0)
        Fire();
    else
        ScheduleNext();
}

void AgAgent::Remove()
{
    if (IsRemoved())
        return;
    StopAt(Position());
    AgNotifyPost(AgNoticeKind::REMOVED, *this, 0);
    flags |= AG_REMOVED;
    motion.StopTurn();
    UpdateFootprint();
    TakeOff();
}

void AgAgent::Rebase()
{
    motion.Rebase(Now());
    motion.position = AgClampToMap(context, motion.position);
}

void AgAgent::MoveTo(const PathPos& to, AgentId whom)
{
    goal = to;
    target = whom;
    StartLeg(to, Leg::MOVE);
    Settle();
}

void AgAgent::Settle()
{
    UpdateFootprint();
    CheckObstacles();
    CheckContacts(true);
    UpdateContacts(true);
    ScheduleNext();
}

void AgAgent::StartLeg(const PathPos& to, Leg leg)
{
    Rebase();
    if (!(flags & AG_FREE_TURNS))
        motion.StopTurn();
    if (leg == Leg::DETOUR)
        flags |= AG_DETOUR;
    else
    {
        flags &= ~AG_DETOUR;
        detours = 0;
    }

    const Vec2 way = to.Point() - motion.position.Point();
    motion.StartLeg(to, Speed());
    const bool isThere = IsMoving() && motion.velocity == Vec2();
    if (leg == Leg::MOVE && IsMoving() && !isThere)
        motion.SetFacing(way / std::sqrt(Vec2LengthSquared(way)), facingMode);
    if (!isThere)
        AgTrackAgentMoved(*this);
}

void AgAgent::StopAt(const PathPos& place)
{
    Rebase();
    motion.Stop();
    motion.position = place;
    goal = AG_NOWHERE;
    target = {};
    flags &= ~AG_DETOUR;
    crossingTime = obstacleTime = contactTime = 0;
    AgTrackAgentMoved(*this);
}

void AgAgent::Stop()
{
    AgNotifyPost(AgNoticeKind::MOVE_ENDED, *this, std::exchange(moveToken, 0));
    StopAt(Position());
    UpdateContacts(true);
    ScheduleNext();
}

void AgAgent::PlaceAt(const PathPos& place)
{
    if (AgIsSet(goal))
        StopAt(place);
    else
    {
        motion.position = place;
        AgTrackAgentMoved(*this);
    }
    UpdateFootprint();
    CheckContacts(true, true);
    UpdateContacts(true, true);
    ScheduleNext();
}

void AgAgent::SetPace(float factor, uint32_t mode)
{
    speedFactor = factor;
    facingMode = mode;
}

void AgAgent::SetBaseSpeed(float speed)
{
    Rebase();
    baseSpeed = speed;
    if (AgIsSet(goal))
        MoveTo(goal, target);
}

void AgAgent::SetFlags(uint32_t serverFlags)
{
    flags = (flags & ~AG_SERVER_FLAGS) | (serverFlags & AG_SERVER_FLAGS);
    Settle();
}

void AgAgent::SetTag(uint32_t newTag)
{
    tag = newTag;
    AgNotifyPost(AgNoticeKind::TAG_CHANGED, *this, tag);
}

void AgAgent::SetFacing(const Vec2& direction, uint32_t mode)
{
    const bool isTurning = motion.turnEnd;
    if (isTurning)
        Rebase();     // what it has turned so far is over
    motion.SetFacing(direction, mode);
    if (isTurning)
        ScheduleNext();
}

void AgAgent::StartTurn(float angle, float rate)
{
    if (IsMoving() && !(flags & AG_FREE_TURNS))
        return;
    Rebase();
    motion.StartTurn(angle, rate);
    ScheduleNext();
}

void AgAgent::EndTurn()
{
    AgNotifyPost(AgNoticeKind::TURN_STOPPED, *this, std::exchange(turnToken, 0));
    Rebase();
    motion.StopTurn();
    ScheduleNext();
}

void AgAgent::Arrive()
{
    if (flags & AG_DETOUR)
        return StartLeg(goal, Leg::RESUME);
    StopAt(goal);
    AgNotifyPost(AgNoticeKind::MOVE_ARRIVED, *this, std::exchange(moveToken, 0));
}

void AgAgent::FinishTurn()
{
    const float end = std::isfinite(motion.turnTarget) ? motion.turnTarget : motion.AngleAt(motion.turnEnd);
    Rebase();
    motion.StopTurn();
    motion.angle = end;
    motion.facing = {std::cos(end), std::sin(end)};
    AgNotifyPost(AgNoticeKind::TURN_DONE, *this, std::exchange(turnToken, 0));
}

// A velocity that a server has told may lead past where it says that the way ends.
bool AgAgent::HasLeftMap() const
{
    const Vec2 place = motion.PositionAt(Now()).Point();
    const Vec2 beyond = place - Position().Point();
    return std::abs(beyond.x) > 1 || std::abs(beyond.y) > 1;
}

void AgAgent::Fire()
{
    if (IsMoving() && HasLeftMap())
        return Stop();     // else it would look for ever whether it leaves its cells

    const auto isDue = [now = Now()](TimeMs time) { return time && TimeDiff(time, now) <= 0; };
    const bool arrived = isDue(motion.arrival);
    if (arrived)
        Arrive();
    if (isDue(motion.turnEnd))
        FinishTurn();

    const bool crossed = (arrived || isDue(crossingTime)) && UpdateFootprint();
    const bool turnedAside = (arrived || crossed || isDue(obstacleTime)) && CheckObstacles();
    const bool isContactDue = arrived || isDue(contactTime);
    const bool met = (isContactDue || crossed || turnedAside) && CheckContacts(isContactDue || turnedAside);
    if (arrived || crossed || turnedAside || met)
        UpdateContacts(arrived || turnedAside || met);
    ScheduleNext();

    // Its track may lead on: who waited for the next frame would be seen to stand.
    if (arrived && IsShown() && !IsMoving() && !AgTrackIsPending(context, id))
    {
        AgTrackCorrect(*this);
        AgTrackFace(*this);
    }
}

void AgAgent::ScheduleNext()
{
    const TimeMs now = Now();
    TimeMs wait = ~0u;
    const auto consider = [&](TimeMs time, TimeMs block)
    {
        if (time)
            wait = std::min(wait, static_cast<TimeMs>(std::max(TimeDiff(time | block, now), 0)));
    };
    consider(motion.arrival, 0);
    consider(motion.turnEnd, 0);
    for (const TimeMs time : {crossingTime, obstacleTime, contactTime})
        consider(time, CHECK_BLOCK);
    if (wait == ~0u)
        TakeOff();
    else
        set.timers.SetDue(*this, now + wait, IdNumber(id));
}

void AgAgent::ShiftTimes(TimeMs shift)
{
    motion.MoveTimes(shift);
    for (TimeMs* time : {&crossingTime, &obstacleTime, &contactTime})
        if (*time)
            *time = AgEventTime(*time + shift);
}
