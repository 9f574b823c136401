// What is round and stands in the way, as trees do: circles in a coarse grid over the map.
//
// They never change path maps, but are asked beside them.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Engine/Path/PathApi.h"

#include <vector>

struct PathObstacleGrid
{
    // The circles that may reach into a cell stand together.
    struct Cell
    {
        uint32_t count = 0, first = 0;
    };

    uint32_t columns = 0, rows = 0;
    std::vector<Cell> cells;     // row by row from the north-west
    std::vector<PathCircle> circles;
};

PathObstacleGrid PathObstacleBuild(const Rect& map, std::span<const PathCircle> obstacles);
void PathObstacleWrite(const PathObstacleGrid& grid, ByteWriter& out);

// False when the data are damaged.
bool PathObstacleRead(ByteReader& in, PathObstacleGrid& grid);

bool PathObstacleContains(const PathObstacleGrid& grid, const Rect& map, const Vec2& point);

// Only obstacles in the area count.
PathTouch PathObstacleSweep(const PathObstacleGrid& grid, const Rect& map, const Vec2& from, const Vec2& motion,
                            float radius, const Rect& area);
