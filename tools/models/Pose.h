// Bodies in the poses of their movements.
//
// Arms that hang beside a body would flow into it. So a model can have a pose in which its surface is made, as the first one of
// the movement `spread`, which is no movement of the model itself.
#pragma once

#include "Shape.h"

float Radians(float degrees);

struct Turn
{
    Vec3 x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};     // where the axes go

    Vec3 operator*(const Vec3& v) const { return x * v.x + y * v.y + z * v.z; }
    Turn operator*(const Turn& turn) const { return {*this * turn.x, *this * turn.y, *this * turn.z}; }
};
struct Place
{
    Turn turn;
    Vec3 way;     // behind the turn

    Vec3 operator*(const Vec3& v) const { return turn * v + way; }
};

constexpr const char* SPREAD = "spread";

// Where each bone takes what hangs on it.
std::vector<Place> FindPose(const Description& model, const Move& move);

void PoseMesh(Mesh& mesh, const std::vector<Place>& places);

// As MakeShape, but made in the spread pose of the model.
Shape MakeShapeOf(const Description& model, const Part& part, const ShapeOptions& options);
