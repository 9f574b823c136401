// What the camera looks at and from where: what is wanted, and what it has come to. All ways of the camera steer it.
//
// Yaw 0 looks along x; a pitch above 0 puts the eye above the target. Angles are radians, times seconds.
#pragma once

#include "Base/rtl/RtlMath.h"

#include <cstdint>
#include <limits>
#include <vector>

constexpr float GM_CAM_UNSET = std::numeric_limits<float>::infinity();
constexpr float GM_CAM_ANGLE = 1.3089969f;     // 75 degrees

// A point that glides to where it is wanted, and jumps when that is far from where it was wanted before.
struct GmCamPoint
{
    Vec3 now = {GM_CAM_UNSET, GM_CAM_UNSET, GM_CAM_UNSET}, goal = now;

    bool IsSet() const { return now.x != GM_CAM_UNSET; }
    void Jump(const Vec3& to) { now = goal = to; }
    bool JumpIfFar(const Vec3& to);
    void Approach(float seconds, float rate, const Vec3& to, float speed = GM_CAM_UNSET);
    void Orbit(float seconds, const Vec3& to, const Vec3& pivot);     // swings round it instead of cutting through
};

// How the eye keeps out of the ground.
enum class GmCamClearance : uint8_t
{
    CLOSE,     // above hills, and before walls
    HIGH,      // far above the ground, through walls
    NONE
};

enum class GmCamSnap : bool
{
    NO,
    YES     // at once
};

class GmCamState
{
public:
    void Reset();

    // --- What is wanted ---
    void Turn(float angle, GmCamSnap snap = GmCamSnap::NO);
    void Pitch(float angle, GmCamSnap snap = GmCamSnap::NO);
    void Zoom(float distance, GmCamSnap snap = GmCamSnap::NO);
    void SetYaw(float yaw);
    void SetYaw(const Vec2& direction);
    void SetLimits(float least, float most);
    void SetHeight(float height) { m_height.wanted = height; }
    void SetPitchCurve(float nearPitch, float farPitch, float nearDistance, float farDistance);
    void SetFreePitch() { m_isPitchFree = true; }
    float PitchFor(float distance) const;

    // Where the camera leads by itself, the player's own yaw, pitch and distance are kept for later.
    void SetView(float yaw, float distance);
    void RestoreOwnView();
    bool HasOwnView() const { return m_isOwnView; }

    float Yaw() const { return m_yaw.wanted; }
    float PitchWanted() const { return m_pitch.wanted; }
    float Distance() const { return m_distance.wanted; }

    // --- The player ---
    void Drag(uint32_t buttons, const Vec2& move);
    void Wheel(int32_t steps);
    bool IsBehindPlayer() const;
    void TurnPlayer() const;

    // --- Each frame ---
    // A rate of GM_CAM_RATE comes back slowly after another one.
    void Solve(float seconds, float rate, const Vec3& target, const Vec2& facing);
    Vec3 Direction() const;     // from the eye to the target, or none yet

    GmCamPoint eye, mirror, target;     // the mirror looks back
    float angle = GM_CAM_ANGLE;
    GmCamClearance clearance = GmCamClearance::CLOSE;
    bool isFreeLook = false, invertsY = false;

    // How long ago something was done last. Infinite: never.
    struct Since
    {
        float steer = GM_CAM_UNSET, input = GM_CAM_UNSET, actionMove = GM_CAM_UNSET, moveOrder = GM_CAM_UNSET,
              zoom = GM_CAM_UNSET, reset = 0;
    } since;

private:
    struct Eased
    {
        float now, wanted;
        void Move(float part) { now += (wanted - now) * part; }
    };
    void RewrapYaw();
    Vec3 EyeAt(const Vec3& target, const Vec2& direction, float pitch) const;

    Eased m_yaw{GM_CAM_UNSET, GM_CAM_UNSET}, m_pitch{0, 0.224f}, m_distance{400, 400}, m_height{0, 0};
    float m_least = 25, m_most = 750;
    bool m_isPitchFree = true, m_isOwnView = false;
    struct
    {
        float nearPitch = -0.3926991f, farPitch = 0.5235988f, nearDistance = 25, farDistance = 750;
    } m_curve;
    float m_ownYaw = GM_CAM_UNSET, m_ownPitch = m_pitch.wanted, m_ownDistance = 400;
    float m_rate = 1.5f;
    std::vector<Vec3> m_points;     // of the ground, kept for its room
};
constexpr float GM_CAM_RATE = 1.5f;
