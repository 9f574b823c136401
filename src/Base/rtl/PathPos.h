// Where something stands on a map.
#pragma once

#include "Base/rtl/RtlMath.h"

#include <cstdint>

struct PathPos
{
    float x = 0, y = 0;
    uint32_t plane = 0;     // the number of the walkable surface, as several may lie over each other
    uint32_t node = 0;      // the trapezoid of the plane, counted from 1; 0 while it isn't known

    bool operator==(const PathPos&) const = default;
    constexpr Vec2 Point() const { return {x, y}; }
};
static_assert(sizeof(PathPos) == 16);
