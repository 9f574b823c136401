// Keeps the eye out of the ground: how steeply one looks over a ridge, and where a ball comes to rest on the hills.
//
// Heights are z values and grow downward, so a smaller slope is a higher eye.
#pragma once

#include "Base/rtl/RtlMath.h"

#include <span>
#include <vector>

// The pitch at which the way from the target to the eye, against the direction, passes over the ground of the loaded map.
// The points are room for its bends, which stays from frame to frame.
float GmCamClearPitch(const Vec3& target, const Vec2& direction, float pitch, float distance,
                      std::vector<Vec3>& points);

// The same for a slope, over the bends of the ground from the target on.
float GmCamClearSlope(std::span<const Vec3> points, const Vec3& target, float slope, float distance);

// Where a ball with this centre has to rise to, so that it doesn't touch the ground of the loaded map.
Vec3 GmCamPushAboveTerrain(const Vec3& centre, float radius);

// The z at which a ball comes to rest that falls onto a triangle; infinite when it falls past it.
float GmCamRestOnTriangle(const Vec2& centre, float radius, const Vec3& a, const Vec3& b, const Vec3& c);
