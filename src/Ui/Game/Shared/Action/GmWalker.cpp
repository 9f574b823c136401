#include "Ui/Game/Shared/Action/GmWalker.h"

#include "Base/rtl/Math.h"
#include "Base/rtl/Time.h"
#include "Ui/Frame/FrMouse.h"

#include <numbers>

namespace
{
constexpr TimeMs TAP_TIME = 200;                        // between two presses
constexpr TimeMs HOLD_TIME = 750, HOLD_AGAIN = 250;     // until the mouse leads on
constexpr TimeMs TURN_AROUND_TIME = 500;
constexpr float AHEAD = 768;     // of the character lies the goal of who walks by keys
constexpr float NEAR = 256;
constexpr float RADIANS_PER_SECOND = 2 * std::numbers::pi_v<float> / 3;

// Squared differences of two directions with length 1.
constexpr float ONE_DEGREE = 0.0003f, THIRTY_DEGREES = 0.268f;

// After a while, small changes of the direction are worth a message, too.
bool ShouldRetarget(TimeMs since, float difference)
{
    return since >= 250 && difference >= (since < 500 ? THIRTY_DEGREES : ONE_DEGREE);
}

// Whoever walks turns slowly at first.
float TurnShare(float seconds)
{
    return seconds < 0.5f ? 0.425f : seconds < 0.75f ? 0.565f : seconds < 1 ? 0.752f : 1;
}
}

void GmWalker::Reset()
{
    if (m_wasMoving)
        m_body->SetWalking(false);
    if (m_isHoldWalking)
        m_body->SetAutoWalking(false);
    m_keys = {};
    m_held.clear();
    m_fresh.clear();
    m_forwardTap = m_backwardTap = {};
    m_isMouseWalking = m_isHoldWalking = m_turnsAround = m_wasMoving = false;
    m_otherButtons = 0;
    m_pointer = {};
    m_pressTime.reset();
    m_turnAroundTime.reset();
}

void GmWalker::SetDoubleTap(bool on)
{
    m_hasDoubleTap = on;
    m_forwardTap = m_backwardTap = {};
}

// --- Keys ---

// Whether this is the second press. It counts for no third one.
bool GmWalker::TapsTwice(Tap& tap)
{
    if (!m_hasDoubleTap)
        return false;
    const TimeMs now = m_body->Now();
    const bool isSecond = tap.isArmed && TimeDiff(now, tap.time) < static_cast<int32_t>(TAP_TIME);
    tap = {now, !isSecond};
    return isSecond;
}

bool GmWalker::KeyDown(uint32_t action)
{
    Keys& keys = m_keys;
    switch (action)
    {
    case ACTION_STEP_LEFT:
    case ACTION_STEP_RIGHT:
        keys.stepLeft = action == ACTION_STEP_LEFT;
        keys.stepRight = !keys.stepLeft;
        break;
    case ACTION_TURN_LEFT:
    case ACTION_TURN_RIGHT:
        keys.turnLeft = action == ACTION_TURN_LEFT;
        keys.turnRight = !keys.turnLeft;
        break;
    case ACTION_WALK:
        keys.autorun = TapsTwice(m_forwardTap);
        keys.forward = !keys.autorun;
        keys.backward = false;
        break;
    case ACTION_WALK_BACK:
        if (TapsTwice(m_backwardTap))
        {
            TurnAround();
            break;
        }
        keys.backward = true;
        keys.autorun = keys.forward = false;
        break;
    case ACTION_TURN_AROUND:
        TurnAround();
        break;
    case ACTION_RUN_ON:
        keys.autorun = !keys.autorun;
        keys.forward = keys.backward = false;
        break;
    default:
        return false;
    }
    m_held.insert(action);
    m_fresh[action] = false;
    m_isSuspended = false;
    return true;
}

// A key counts for one frame at least: with slow ones a short tap begins and ends between two.
bool GmWalker::KeyUp(uint32_t action)
{
    const auto fresh = m_fresh.find(action);
    if (fresh == m_fresh.end())
        return Release(action);
    fresh->second = true;
    return true;
}

void GmWalker::ReleaseTapped()
{
    for (const auto& [action, wasReleased] : std::exchange(m_fresh, {}))
        if (wasReleased)
            Release(action);
}

// The other key of a pair takes over when it is still held.
bool GmWalker::Release(uint32_t action)
{
    m_held.erase(action);
    const struct
    {
        uint32_t action, other;
        bool Keys::*key;
        bool Keys::*otherKey;
    } PAIRS[] = {
        {ACTION_STEP_LEFT, ACTION_STEP_RIGHT, &Keys::stepLeft, &Keys::stepRight},
        {ACTION_TURN_LEFT, ACTION_TURN_RIGHT, &Keys::turnLeft, &Keys::turnRight},
        {ACTION_WALK, ACTION_WALK_BACK, &Keys::forward, &Keys::backward},
    };
    for (const auto& pair : PAIRS)
    {
        if (action != pair.action && action != pair.other)
            continue;
        const bool isFirst = action == pair.action;
        m_keys.*(isFirst ? pair.key : pair.otherKey) = false;
        m_keys.*(isFirst ? pair.otherKey : pair.key) = m_held.contains(isFirst ? pair.other : pair.action);
        return true;
    }
    return false;
}

void GmWalker::TurnAround()
{
    m_backwardTap = {};
    if (m_isMouseWalking || m_otherButtons)
        return;
    m_turnsAround = true;
    m_turnAroundTime = m_body->Now();
}

// Something else leads the character from now on, so the same place can be asked for again.
void GmWalker::Suspend()
{
    m_isSuspended = true;
    m_keys.autorun = false;
    m_target = NOWHERE;
    m_isTargetPlace = false;
    Update(0);
    SetTurn(0);
}

// Keys that are still held begin anew.
void GmWalker::Resume()
{
    if (std::exchange(m_isSuspended, false))
        m_before = {};
}

// --- Each frame ---

void GmWalker::Update(float seconds)
{
    if (!m_body->IsThere())
        return;
    if (WalksToMouse())
        HoldWalk();
    else if (std::exchange(m_turnsAround, false))
        TurnBack();
    else
        WalkByKeys(seconds);
    TellCamera();
    ReleaseTapped();
}

void GmWalker::TellCamera()
{
    if (m_turnAroundTime && TimeDiff(m_body->Now(), *m_turnAroundTime) >= static_cast<int32_t>(TURN_AROUND_TIME))
        m_turnAroundTime.reset();
    const bool isMoving = m_before.Moves() || m_turnAroundTime;
    if (std::exchange(m_wasMoving, isMoving) != isMoving)
        m_body->SetWalking(isMoving);
}

bool GmWalker::WalksToMouse()
{
    return m_isMouseWalking && !m_otherButtons && m_pressTime;
}

// Where the mouse is held for a while, the character follows it.
void GmWalker::HoldWalk()
{
    m_before = {};
    SetTurn(0);
    const TimeMs now = m_body->Now();
    if (TimeDiff(now, *m_pressTime) < static_cast<int32_t>(m_isHoldWalking ? HOLD_AGAIN : HOLD_TIME))
        return;
    if (!m_isSuspended)
        if (const std::optional<PathPos> ground = m_body->GroundAt(m_pointer))
        {
            const PathPos place = m_body->Place();
            Go({ground->x - place.x, ground->y - place.y}, AHEAD, {1, 0, 0}, true);
        }
    if (!std::exchange(m_isHoldWalking, true))
        m_body->SetAutoWalking(true);
    m_pressTime = now;
}

void GmWalker::TurnBack()
{
    constexpr float A_STEP = 2;
    const Vec2 back = -m_body->CameraHeading();
    SetTurn(0);
    Go(back, A_STEP, {1, 0, 0}, true);
    m_body->Face(back);
}

GmWalker::Axes GmWalker::ReadAxes() const
{
    const auto axis = [](bool plus, bool minus) { return static_cast<float>(plus) - static_cast<float>(minus); };
    const Keys& keys = m_keys;
    const bool runsByMouse = m_isMouseWalking && m_otherButtons & FR_MOUSE_RIGHT;
    Axes axes = {axis(keys.autorun || keys.forward || runsByMouse, keys.backward), axis(keys.stepRight, keys.stepLeft),
                 axis(keys.turnLeft, keys.turnRight)};
    // The mouse turns already.
    if (m_otherButtons & FR_MOUSE_RIGHT && !m_body->IsFreeLook())
    {
        axes.strafe = std::clamp(axes.strafe - axes.turn, -1.0f, 1.0f);
        axes.turn = 0;
    }
    else if (!axes.Walks() && axes.turn != 0 && m_body->IsMoving())
        axes.turn = 0;
    return axes;
}

void GmWalker::WalkByKeys(float seconds)
{
    Axes axes = ReadAxes();
    if (!axes.Moves() && !m_before.Moves())
        return;
    if (axes.turn != 0 && m_before.turn == 0)
        m_body->SteersByKeys();
    Vec2 facing = m_body->Facing();
    if (!m_isSuspended && axes.Walks() && !m_before.Moves() && !m_body->IsFreeLook())
    {
        facing = m_body->CameraHeading();
        m_body->Face(facing);
    }

    if (axes.turn == 0)
        m_turnSeconds = 0;
    else if (!axes.Walks())
        m_turnSeconds = INFINITY;
    else
    {
        axes.turn *= TurnShare(m_turnSeconds);
        m_turnSeconds += seconds;
    }
    if (!m_isSuspended && axes.turn != 0)
    {
        constexpr float FIRST_TURN = 0.1f;     // of a long frame: the key went down somewhere in it
        const float turned = m_before.turn == 0 ? std::min(seconds, FIRST_TURN) : seconds;
        const float angle = std::atan2(facing.y, facing.x) + axes.turn * turned * RADIANS_PER_SECOND;
        facing = {std::cos(angle), std::sin(angle)};
        m_body->Face(facing);
    }
    if (!m_isSuspended)
    {
        // Forward and to the side leans forward.
        Vec2 direction = facing * (axes.forward > 0 && axes.strafe != 0 ? 2 : axes.forward) +
                         Vec2{facing.y, -facing.x} * axes.strafe;
        Vec2NormalizeInPlace(direction);
        SendWalk(axes, direction);
        SetTurn(axes.turn);
    }
    m_before = axes;
}

// The server hears of it only when it matters.
void GmWalker::SendWalk(const Axes& axes, const Vec2& direction)
{
    if (m_body->IsLocked())
    {
        m_target = NOWHERE;     // whoever still holds the key then goes on
        return;
    }
    constexpr TimeMs PREDICTED_EVERY = 50;
    const TimeMs now = m_body->Now();
    const TimeMs since = now - m_sendTime;
    const bool hasTurned = axes.turn != m_sentTurn;
    bool isDue =
        axes.forward != m_before.forward || axes.strafe != m_before.strafe || (m_before.turn != 0 && axes.turn == 0);
    float difference = 0;
    if (!isDue && axes.Walks())
    {
        const PathPos place = m_body->Place();
        Vec2 way = {m_target.x - place.x, m_target.y - place.y};
        isDue = hasTurned || !std::isfinite(way.x) || Vec2LengthSquared(way) <= NEAR * NEAR;
        if (!isDue && Vec2NormalizeInPlace(way))
            difference = Vec2LengthSquared(direction - way);
        isDue |= ShouldRetarget(since, difference);
    }
    if (isDue && axes.Walks())
        Go(direction, AHEAD, axes, true);
    else if (!axes.Walks() && m_before.Walks())
        StopMoving();     // the end of a mere turn breaks off nothing
    else if (axes.Walks() && since >= PREDICTED_EVERY && difference >= ONE_DEGREE)
        Go(direction, AHEAD, axes, false);
    if (isDue || hasTurned)
        m_sendTime = now;
}

// --- What is asked for ---

void GmWalker::Go(const Vec2& way, float length, const Axes& axes, bool sends)
{
    Vec2 direction = way;
    if (!Vec2NormalizeInPlace(direction))
        return;
    const PathPos place = m_body->Place();
    const PathPos target = {place.x + direction.x * length, place.y + direction.y * length};
    if (!m_isTargetPlace && target.x == m_target.x && target.y == m_target.y)
        return;
    if (sends)
    {
        m_target = target;
        m_isTargetPlace = false;
    }
    m_body->Walk(direction, axes.forward, length, axes.strafe, sends);
}

void GmWalker::SetTarget(const PathPos& place)
{
    const bool isSame =
        m_isTargetPlace && place.x == m_target.x && place.y == m_target.y && place.plane == m_target.plane;
    if (isSame && m_body->IsMoving() && !m_body->IsLocked())     // else a fall has ended the way there
        return;
    m_target = place;
    m_isTargetPlace = true;
    m_body->WalkTo(place);
}

void GmWalker::SetTurn(float rate)
{
    if (std::exchange(m_sentTurn, rate) != rate)
        m_body->Turn(rate);
}

void GmWalker::StopMoving()
{
    m_target = NOWHERE;
    m_isTargetPlace = false;
    m_body->Stop();
}

// --- The mouse ---

void GmWalker::Click(const Vec2& screen)
{
    Resume();
    m_keys.autorun = false;
    m_isMouseWalking = true;
    m_pointer = screen;
    m_pressTime = m_body->Now();
    m_turnsAround = false;
    m_turnAroundTime.reset();
    if (const std::optional<PathPos> ground = m_body->GroundAt(screen))
    {
        SetTarget(*ground);
        m_before.forward = m_before.strafe = 0;     // a key that is let go no longer stops anything
    }
}

void GmWalker::BeginMouseWalk()
{
    Resume();
    m_isMouseWalking = true;
    m_pointer = {};
    m_pressTime.reset();
    m_turnsAround = false;
    m_turnAroundTime.reset();
    m_keys.autorun = false;
}

void GmWalker::MoveMouse(const Vec2& screen)
{
    constexpr float STILL = 0.001f;     // squared
    if (Vec2LengthSquared(screen - m_pointer) < STILL)
        return;
    m_pointer = screen;
    if (!m_isMouseWalking)
        return;
    if (!m_pressTime)
        m_pressTime = m_body->Now();
    Resume();
    m_keys.autorun = false;
}

void GmWalker::SetMouseButtons(uint32_t held, bool isPress)
{
    m_otherButtons = held & (FR_MOUSE_MIDDLE | FR_MOUSE_RIGHT);
    if (isPress)
        Resume();
    if (m_otherButtons)
        EndHoldWalk();
}

void GmWalker::ReleasePrimary()
{
    m_pointer = {};
    m_isMouseWalking = false;
    m_pressTime.reset();
    EndHoldWalk();
}

void GmWalker::EndHoldWalk()
{
    if (!std::exchange(m_isHoldWalking, false))
        return;
    m_body->SetAutoWalking(false);
    if (!m_isSuspended)     // else something else leads the character by now
        StopMoving();
}
