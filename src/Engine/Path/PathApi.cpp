// The path layer of a map, and its ways in.
#include "Engine/Path/PathApi.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Prop.h"
#include "Engine/Path/PathFlood.h"
#include "Engine/Path/PathInt.h"
#include "Platform/Evt/EvtApi.h"

#include <limits>

namespace
{
constexpr float CELL = 96;

// What queries need besides the path maps.
void MakeRoom(PathLayer& paths)
{
    paths.isClosed.assign(paths.set.maps.size(), false);
    paths.searchNodes.resize(paths.set.trapezoids.size());
    size_t nodes = 0;
    for (const PathMap& map : paths.set.maps)
        nodes = std::max(nodes, map.lines.size() + map.splits.size() + map.leaves.size());
    paths.visits.resize(nodes);
}
}

bool PathMayLog()
{
    return !PropGetContext() || !EvtIsPlayback();     // tools have no events at all
}

void PathDestroy(PathLayer* paths)
{
    delete paths;
}

OwnedPaths PathCreate(const PathGuid& guid)
{
    OwnedPaths paths(new PathLayer);
    paths->set.guid = guid;
    return paths;
}

OwnedPaths PathImport(const PathGuid& guid, std::span<const uint8_t> bytes, MsProgress& progress)
{
    OwnedPaths paths = PathCreate(guid);
    if (!PathImportRun(bytes, progress, paths->set))
        return nullptr;
    MakeRoom(*paths);
    return paths;
}

void PathSetMapId(PathLayer& paths, MapId id)
{
    paths.mapId = id;
}

// --- Planes ---

std::optional<PathPart> PathGetProp(const PathLayer& paths, uint32_t plane)
{
    if (plane < paths.set.maps.size())
        return paths.set.maps[plane].part;

    // Servers name planes, so this may be anything.
    const PathGuid& guid = paths.set.guid;
    LogPrint(LOG_INFO, "PathGetProp: Map=%d (guid=%08x-%08x-%08x-%08x)", plane, guid[0], guid[1], guid[2], guid[3]);
    LogPrint(LOG_INFO, "PathGetProp: mission=%d map=%d", static_cast<uint32_t>(paths.mapId), plane);
    return std::nullopt;
}

uint32_t PathFindPropMap(const PathLayer& paths, PathPart part)
{
    const std::vector<PathMap>& maps = paths.set.maps;
    const auto found = std::ranges::find(maps, std::optional(part), &PathMap::part);
    return found == maps.end() ? 0 : static_cast<uint32_t>(found - maps.begin());
}

void PathEnableMap(PathLayer& paths, uint32_t plane, bool enable)
{
    if (ED_CHECK(plane < paths.isClosed.size()))
        paths.isClosed[plane] = !enable;
}

bool PathIsInSync(const PathLayer& paths)
{
    return !paths.set.isOutOfSync;
}

// --- Queries ---

size_t PathTraceDirection(PathLayer& paths, const PathPos& from, const Vec2& direction, float distance,
                          PathTraceMode mode, std::span<PathPos> points)
{
    return ED_CHECK(!points.empty()) ? PathDirTrace(paths, from, direction, distance, mode, points) : 0;
}

size_t PathQueryPath(PathLayer& paths, const PathPos& from, const PathPos& to, float range, std::span<PathPos> points)
{
    return ED_CHECK(!points.empty()) ? PathSearch(paths, from, to, range, points) : 0;
}

bool PathContainsPoint(PathLayer& paths, const Rect& map, const PathPos& position)
{
    const PathPos snapped = PathSnap(paths, position);
    return snapped.node && snapped.Point() == position.Point() &&
           !PathObstacleContains(paths.set.obstacles, map, position.Point());
}

PathTouch PathQueryObstacle(const PathLayer& paths, const Rect& map, const PathPos& from, const Vec2& motion,
                            float radius, const Rect& area)
{
    return PathObstacleSweep(paths.set.obstacles, map, from.Point(), motion, radius, area);
}

PathWalkGrid PathGetWalkGrid(const PathLayer& paths, const Rect& map)
{
    PathWalkGrid grid = {MathRoundToUint((map.x1 - map.x0) / CELL), MathRoundToUint((map.y1 - map.y0) / CELL), {}};
    grid.cells.assign(size_t(grid.columns) * grid.rows, 1);
    if (!paths.set.maps.empty())
        PathRasterizeMap(paths.set.maps[0].trapezoids, map, grid);
    return grid;
}
