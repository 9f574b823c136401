// What path maps are built from, as plain data.
#pragma once

#include "Base/rtl/RtlMath.h"

#include <array>
#include <cstdint>
#include <span>

// A corner of a line that can't be crossed. Those of one line stand together; maps store them like this.
struct PathSourceVertex
{
    Vec3 position;           // only x and y count
    uint32_t plane = 0;      // 0 is the ground; the others are parts of props
    uint32_t flags = 0;      // PathSourceFlags
    uint16_t portal = 0;     // the same number stands on its other side
    uint16_t otherPlane = 0;
};
static_assert(sizeof(PathSourceVertex) == 24);
enum PathSourceFlags : uint32_t
{
    PATH_SOURCE_POINT = 0x1,      // no line at all
    PATH_SOURCE_LAST = 0x2,       // the line ends here
    PATH_SOURCE_PORTAL = 0x4,     // one can pass from here to the next corner
    PATH_SOURCE_SIDE_A = 0x8,
    PATH_SOURCE_SIDE_B = 0x10
};

struct PathCircle
{
    Vec2 centre;
    float radius = 0;
};

using PathGuid = std::array<uint32_t, 4>;     // of a map

struct PathBuildInput
{
    uint32_t version = 3;     // of the map's parameters
    uint32_t flags = 0;       // MapFlags
    PathGuid guid{};
    Rect rect;

    // Of the ground, row by row from the north-west. Heights grow downward.
    uint32_t columns = 0, rows = 0;
    std::span<const float> heights;

    std::span<const PathSourceVertex> vertices;
    std::span<const Vec2> connections;       // two for each line that joins others
    std::span<const uint16_t> partProps;     // the prop of each plane
    std::span<const PathCircle> obstacles;
};
