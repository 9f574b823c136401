#include "Ui/Game/Shared/Camera/GmCamState.h"

#include "Base/rtl/Math.h"
#include "Client/Character/ChCli.h"
#include "Engine/Map/Map.h"
#include "Engine/Sight/Sight.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Camera/GmCamGround.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float GLIDE_RATE = 10;     // of the smoothed points and the angle of view
constexpr float WALL_RATE = 30;      // of the points: the eye is there before the wall would push it
constexpr float JUMP = 500;          // between two goals
constexpr float MOST_PITCH = 0.3f * PI;
constexpr float HIGHEST_Z = -20;     // nothing of the view lies lower
constexpr float BELOW_TARGET = 60;
constexpr float HIGH_CLEARANCE = 100, CLEARANCE = 50;
constexpr float NO_TESTS_WITHIN = 55;     // of the target
constexpr float ROOM = 85;                // of the target, which walls don't take
constexpr float CUT_AWAY = 46;            // before the eye: a little less than the near plane's distance

// The way that is left to go, so that it never leads the long way round.
float WrapOnce(float angle)
{
    return angle > PI ? angle - 2 * PI : angle < -PI ? angle + 2 * PI : angle;
}

float Part(float seconds, float rate)
{
    return std::clamp(seconds * rate, 0.0f, 1.0f);
}

float YawOf(const Vec2& direction)
{
    return std::atan2(direction.y, direction.x);
}

// Whoever has a wall at their back is seen all the same: the eye goes into it, and looks out through its back, which
// isn't drawn. Behind a wall that is too thin for that, it stays so near that the near plane cuts the wall away.
// Answers how much of their room is in the wall.
float KeepBeforeWalls(const Vec3& from, Vec3& eye)
{
    const MapSight sight = MapQueryLineOfSight(from, eye, ST_BLOCKS_A);
    if (!sight.isBlocked)
        return 0;
    const Vec3 way = eye - from;
    const float length = std::sqrt(Vec3LengthSquared(way));
    float part = std::max(sight.fraction, std::min(ROOM / length, 1.0f));
    // Nothing blocks the view out of a wall.
    if (const MapSight back = MapQueryLineOfSight(from + way * part, from, ST_BLOCKS_A); back.isBlocked)
        part = std::min(part, std::max(part * (1 - back.fraction), sight.fraction + CUT_AWAY / length));
    eye = from + way * part;
    return (part - sight.fraction) * length;
}

// From there, one would see little but their back.
void RiseInWall(const Vec3& from, float depth, Vec3& eye)
{
    constexpr float RISE = 0.5f;
    const float distance = std::sqrt(Vec3LengthSquared(eye - from));
    eye = from + Vec3NormalizeTo(eye - from + Vec3{0, 0, -RISE * depth}) * distance;
}
}

// --- Points that glide ---

bool GmCamPoint::JumpIfFar(const Vec3& to)
{
    const bool isFar = !IsSet() || !(Vec3LengthSquared(to - goal) < JUMP * JUMP);     // also from where nobody can be
    if (isFar)
        Jump(to);
    return isFar;
}

void GmCamPoint::Approach(float seconds, float rate, const Vec3& to, float speed)
{
    goal = to;
    Vec3 step = (to - now) * Part(seconds, rate);
    const float length = std::sqrt(Vec3LengthSquared(step));
    if (speed != GM_CAM_UNSET && length > speed * seconds)
        step *= speed * seconds / length;
    now += step;
}

void GmCamPoint::Orbit(float seconds, const Vec3& to, const Vec3& pivot)
{
    struct Polar
    {
        float distance, yaw, pitch;
    };
    const auto around = [&](const Vec3& point) -> Polar
    {
        const Vec3 way = point - pivot;
        const float distance = std::sqrt(Vec3LengthSquared(way));
        return {distance, std::atan2(way.y, way.x), distance > 0 ? std::asin(way.z / distance) : 0};
    };
    if (JumpIfFar(to))
        return;
    const Polar from = around(now), end = around(to);
    if (from.distance == 0 || end.distance == 0)
        return Jump(to);
    goal = to;
    const float part = Part(seconds, GLIDE_RATE);
    const float distance = std::lerp(from.distance, end.distance, part);
    const float pitch = std::lerp(from.pitch, end.pitch, part);
    const float yaw = from.yaw + WrapOnce(end.yaw - from.yaw) * part;
    now = pivot + distance * Vec3{std::cos(pitch) * std::cos(yaw), std::cos(pitch) * std::sin(yaw), std::sin(pitch)};
}

// --- What is wanted ---

// What the player chose stays: distances, limits and how the mouse turns.
void GmCamState::Reset()
{
    m_yaw.now = m_ownYaw = GM_CAM_UNSET;
    m_height.wanted = 0;
    m_rate = GM_CAM_RATE;
    isFreeLook = false;
    since.reset = 0;
    eye = mirror = target = {};
    angle = GM_CAM_ANGLE;
}

void GmCamState::RewrapYaw()
{
    if (m_yaw.now == GM_CAM_UNSET || m_yaw.wanted == GM_CAM_UNSET)
        return;
    if (m_yaw.now - m_yaw.wanted > PI)
        m_yaw.now -= 2 * PI;
    else if (m_yaw.wanted - m_yaw.now > PI)
        m_yaw.now += 2 * PI;
}

void GmCamState::Turn(float angle, GmCamSnap snap)
{
    SetYaw(WrapOnce(m_yaw.wanted + angle));
    if (snap == GmCamSnap::YES)
        m_yaw.now = m_yaw.wanted;
}

void GmCamState::SetYaw(float yaw)
{
    m_yaw.wanted = yaw;
    if (m_isOwnView)
        m_ownYaw = yaw;
    RewrapYaw();
}

void GmCamState::SetYaw(const Vec2& direction)
{
    SetYaw(YawOf(direction));
}

void GmCamState::Pitch(float angle, GmCamSnap snap)
{
    m_isPitchFree = true;
    m_pitch.wanted = std::clamp(m_pitch.wanted + angle, -MOST_PITCH, MOST_PITCH);
    if (m_isOwnView)
        m_ownPitch = m_pitch.wanted;
    if (snap == GmCamSnap::YES)
        m_pitch.now = m_pitch.wanted;
}

void GmCamState::Zoom(float distance, GmCamSnap snap)
{
    m_distance.wanted = std::clamp(m_distance.wanted + distance, m_least, m_most);
    if (m_isOwnView)
        m_ownDistance = m_distance.wanted;
    if (snap == GmCamSnap::YES)
        m_distance.now = m_distance.wanted;
}

void GmCamState::SetLimits(float least, float most)
{
    m_least = least;
    m_most = most;
}

void GmCamState::SetPitchCurve(float nearPitch, float farPitch, float nearDistance, float farDistance)
{
    m_curve = {nearPitch, farPitch, nearDistance, farDistance};
    m_isPitchFree = false;
}

float GmCamState::PitchFor(float distance) const
{
    constexpr float BEND = 0.35f;
    const float part = std::pow(std::max(distance - m_curve.nearDistance, 0.0f) + 1, BEND) - 1;
    const float whole = std::pow(m_curve.farDistance - m_curve.nearDistance + 1, BEND) - 1;
    return std::lerp(m_curve.nearPitch, m_curve.farPitch, part < whole ? part / whole : 1);
}

void GmCamState::SetView(float yaw, float distance)
{
    m_distance.wanted = distance;
    m_isOwnView = false;
    SetYaw(yaw);
}

void GmCamState::RestoreOwnView()
{
    m_distance.wanted = m_ownDistance;
    m_pitch.wanted = m_ownPitch;
    m_isPitchFree = m_isOwnView = true;
    SetYaw(m_ownYaw);
}

// --- The player ---

void GmCamState::Drag(uint32_t buttons, const Vec2& move)
{
    constexpr float TURN = -2.1048672f, TILT = -1.5707964f, ZOOM = -750;
    if (buttons & GM_CAM_TURNS)
    {
        if (move.x != 0)
            Turn(move.x * TURN, GmCamSnap::YES);
        if (move.y != 0)
            Pitch(move.y * TILT, GmCamSnap::YES);
    }
    else if (buttons & GM_CAM_ZOOMS && move.y != 0)
    {
        // Towards the character it slows down.
        const float factor = move.y <= 0 ? 1 : std::clamp((Distance() - 25) / 375, 0.2f, 1.0f);
        Zoom(factor * move.y * ZOOM, GmCamSnap::YES);
        since.zoom = 0;
    }
}

void GmCamState::Wheel(int32_t steps)
{
    constexpr float STEP = 93.75f;
    if (!steps)
        return;
    Zoom(static_cast<float>(-steps) * STEP, GmCamSnap::YES);
    since.zoom = 0;
}

bool GmCamState::IsBehindPlayer() const
{
    constexpr float ONE_DEGREE = PI / 180;
    return std::abs(WrapOnce(m_yaw.wanted - YawOf(CharCliGetOwnFacing()))) <= ONE_DEGREE;
}

void GmCamState::TurnPlayer() const
{
    if (m_yaw.wanted != GM_CAM_UNSET)
        CharCliOwnSetFacing({std::cos(m_yaw.wanted), std::sin(m_yaw.wanted)});
}

// --- Each frame ---

Vec3 GmCamState::Direction() const
{
    return eye.IsSet() && target.IsSet() ? target.now - eye.now : Vec3();
}

Vec3 GmCamState::EyeAt(const Vec3& from, const Vec2& direction, float pitch) const
{
    const float flat = std::cos(pitch);
    return from - m_distance.now * Vec3{flat * direction.x, flat * direction.y, std::sin(pitch)};
}

void GmCamState::Solve(float seconds, float rate, const Vec3& goal, const Vec2& facing)
{
    if (m_yaw.wanted == GM_CAM_UNSET)
        m_yaw.wanted = YawOf(facing);
    for (float* yaw : {&m_yaw.now, &m_ownYaw})
        if (*yaw == GM_CAM_UNSET)
            *yaw = m_yaw.wanted;

    m_rate = rate == GM_CAM_RATE ? std::lerp(m_rate, GM_CAM_RATE, std::min(seconds, 1.0f)) : rate;
    const float part = Part(seconds, m_rate);
    m_distance.wanted = std::clamp(m_distance.wanted, m_least, m_most);
    if (!m_isPitchFree)
        m_pitch.wanted = PitchFor(m_distance.wanted);
    for (Eased* eased : {&m_yaw, &m_pitch, &m_distance, &m_height})
        eased->Move(part);
    if (m_isPitchFree && m_pitch.now < 0)
    {
        const float most = BELOW_TARGET / std::max(-std::sin(m_pitch.now), 0.001f);
        m_distance.now = std::max(std::min(m_distance.now, most), m_least);
    }

    Vec3 to = {goal.x, goal.y, std::min(goal.z + m_height.now, HIGHEST_Z)};
    const Vec2 ahead = {std::cos(m_yaw.now), std::sin(m_yaw.now)};
    const auto clearPitch = [&](const Vec2& direction)
    {
        return clearance == GmCamClearance::CLOSE
                   ? GmCamClearPitch(to, direction, m_pitch.now, m_distance.now, m_points)
                   : m_pitch.now;
    };
    Vec3 place = EyeAt(to, ahead, clearPitch(ahead)), behind = EyeAt(to, -ahead, clearPitch(-ahead));
    if (clearance == GmCamClearance::HIGH)
        for (Vec3* point : {&place, &behind})
            point->z = std::min(point->z, MapGetAltitude({point->x, point->y}) - HIGH_CLEARANCE);
    // The view keeps its shape.
    const float rise = std::min({HIGHEST_Z - place.z, HIGHEST_Z - behind.z, 0.0f});
    for (Vec3* point : {&place, &behind, &to})
        point->z += rise;
    const bool isTested = clearance == GmCamClearance::CLOSE && m_distance.now > NO_TESTS_WITHIN;
    float glideRate = GLIDE_RATE;
    if (isTested)
    {
        const Vec3 open = place;
        if (const float depth = KeepBeforeWalls(to, place); depth > 0)
            RiseInWall(to, depth, place);
        if (place != open)
            glideRate = WALL_RATE;
        place = GmCamPushAboveTerrain(place, CLEARANCE);
    }

    for (const auto& [point, wanted] : {std::pair(&eye, place), std::pair(&mirror, behind), std::pair(&target, to)})
        if (!point->JumpIfFar(wanted))
            point->Approach(seconds, glideRate, wanted);
    if (isTested)
        KeepBeforeWalls(target.now, eye.now);     // on its way round a corner, too
    angle += (GM_CAM_ANGLE - angle) * Part(seconds, GLIDE_RATE);
    for (float* time : {&since.steer, &since.input, &since.actionMove, &since.moveOrder, &since.zoom, &since.reset})
        *time += seconds;
}
