// The ground that can be walked: it is flooded from the seeds, and its outlines become walls.
#pragma once

#include "Engine/Path/PathApi.h"
#include "Engine/Path/PathBuild.h"

// The walls of the ground, in an order that is mixed, and always the same. Connections lead across whatever is there.
bool PathFloodTerrain(const PathBuildInput& input, std::span<const Vec2> seeds, std::span<const Vec2> connections,
                      PathBuildEffort& effort, std::vector<PathBuildSegment>& walls);

// Marks the cells of a walk grid that a trapezoid of the ground covers. It begins with all cells 1.
struct PathTrapezoid;
void PathRasterizeMap(std::span<const PathTrapezoid> trapezoids, const Rect& map, PathWalkGrid& grid);
