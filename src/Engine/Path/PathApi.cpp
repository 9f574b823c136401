// Not built yet.
#include "Engine/Path/PathApi.h"

#include <limits>

struct PathLayer
{
};

void PathDestroy(PathLayer* paths)
{
    delete paths;
}

OwnedPaths PathCreate(const PathGuid&)
{
    return OwnedPaths(new PathLayer);
}

OwnedPaths PathImport(const PathGuid& guid, std::span<const uint8_t>, MsProgress&)
{
    return PathCreate(guid);
}

bool PathBloat(const PathBuildInput&, std::span<const uint8_t>, MsProgress&, ByteWriter&)
{
    return true;
}

std::optional<PathPart> PathGetProp(const PathLayer&, uint32_t)
{
    return std::nullopt;
}

uint32_t PathFindPropMap(const PathLayer&, PathPart)
{
    return 0;
}

void PathEnableMap(PathLayer&, uint32_t, bool)
{
}

bool PathIsInSync(const PathLayer&)
{
    return true;
}

size_t PathTraceDirection(PathLayer&, const PathPos&, const Vec2&, float, PathTraceMode, std::span<PathPos>)
{
    return 0;
}

size_t PathQueryPath(PathLayer&, const PathPos&, const PathPos&, float, std::span<PathPos>)
{
    return 0;
}

bool PathLocate(PathLayer&, PathPos&)
{
    return false;
}

bool PathContainsPoint(PathLayer&, const Rect&, const PathPos&)
{
    return false;
}

PathTouch PathQueryObstacle(const PathLayer&, const Rect&, const PathPos&, const Vec2&, float, const Rect&)
{
    return {std::numeric_limits<float>::infinity(), {}};
}

PathWalkGrid PathGetWalkGrid(const PathLayer&, const Rect&)
{
    return {};
}

void PathSetMapId(PathLayer&, MapId)
{
}

void PathDebugToggle(PathLayer&, uint32_t, float (*)(const PathPos&, float))
{
}

void PathDebugCollect(PathLayer&, std::vector<HGrModel>&)
{
}
