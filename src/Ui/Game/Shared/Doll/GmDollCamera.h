// The camera of a doll: plain values that glide to where they shall be. Positions are those of the model, whose feet stand
// at the origin; z grows downward.
#pragma once

#include "Base/rtl/Math.h"

#include <numbers>
#include <optional>

constexpr float GM_DOLL_WHOLE_ANGLE = 0.96f;     // sees somebody from head to feet

// Something to look at.
struct GmDollSight
{
    Vec3 point{0, 0, -36};
    float angle = GM_DOLL_WHOLE_ANGLE;     // across the picture's diagonal
    float rise = 0;                        // of the eye, once it has come near
    std::optional<float> side;             // from which it must be seen, in radians
};

struct GmDollView
{
    Vec3 eye, target;
    float angle;
};

class GmDollCamera
{
public:
    GmDollCamera();

    // A near one is what the wheel comes closer to.
    void Look(const GmDollSight& sight, bool isNear, bool isAtOnce);
    void LookAtWhole(bool isAtOnce);     // while something near can be looked at
    void Follow(const Vec3& point);      // moves at once, as the model does

    void Turn(float radians);
    void Zoom(float step);                                           // above 0: closer
    void Blend(const GmDollSight& near, const Vec3& wholePoint);     // by how close it is

    void Update(float seconds);
    GmDollView View() const;
    float Side() const { return m_side.current; }

private:
    void Arrive();

    SmoothValue m_angle, m_side, m_nearness;
    SmoothValue m_point[3];
    float m_rise = 0;
};
