// Where one can walk on a map, and how to get from one place to another.
//
// A map has several planes: the ground, and the floors of props such as bridges, which can be switched off. Callers
// pass positions as they got them. Queries may not run inside each other.
#pragma once

#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Ids.h"
#include "Base/rtl/PathPos.h"
#include "Engine/Path/PathBuildInput.h"
#include "Engine/Services/MsOwned.h"
#include "Engine/Services/MsProgress.h"
#include "Graphics/Core/GrHandle.h"

#include <optional>

struct PathLayer;
void PathDestroy(PathLayer* paths);
using OwnedPaths = MsOwned<PathLayer, PathDestroy>;

// Nobody can walk there.
OwnedPaths PathCreate(const PathGuid& guid);

// Reads the full form; null when it is damaged.
OwnedPaths PathImport(const PathGuid& guid, std::span<const uint8_t> bytes, MsProgress& progress);

// Builds the full form from the compact one; false when that can't be done.
bool PathBloat(const PathBuildInput& input, std::span<const uint8_t> bytes, MsProgress& progress, ByteWriter& out);

// What the compact form has to say of a full one, so that both count as in sync.
uint32_t PathComputeChecksum(std::span<const uint8_t> full);

void PathSetMapId(PathLayer& paths, MapId id);     // for messages

// --- Planes ---

struct PathPart
{
    uint32_t prop = 0, part = 0;
    bool operator==(const PathPart&) const = default;
};
std::optional<PathPart> PathGetProp(const PathLayer& paths, uint32_t plane);     // nothing for the ground
uint32_t PathFindPropMap(const PathLayer& paths, PathPart part);                 // 0: it has no plane
void PathEnableMap(PathLayer& paths, uint32_t plane, bool enable);
bool PathIsInSync(const PathLayer& paths);     // with what the servers have

// --- Queries. They write as many points as there is room for, and answer their count. ---

enum class PathTraceMode : uint32_t
{
    SLIDE = 0,     // along walls
    STOP = 1       // at the first wall
};
size_t PathTraceDirection(PathLayer& paths, const PathPos& from, const Vec2& direction, float distance,
                          PathTraceMode mode, std::span<PathPos> points);
size_t PathQueryPath(PathLayer& paths, const PathPos& from, const PathPos& to, float range, std::span<PathPos> points);

bool PathLocate(PathLayer& paths, PathPos& position);     // fills in the node
bool PathContainsPoint(PathLayer& paths, const Rect& map, const PathPos& position);

// How far a circle moves, in lengths of the motion, until it meets something round such as a tree.
struct PathTouch
{
    float distance = 0;     // infinite when it meets nothing
    PathCircle obstacle;
};
PathTouch PathQueryObstacle(const PathLayer& paths, const Rect& map, const PathPos& from, const Vec2& motion,
                            float radius, const Rect& area);

// A byte for each cell of the map, row by row from the north-west: 0 where one can walk.
struct PathWalkGrid
{
    uint32_t columns = 0, rows = 0;
    std::vector<uint8_t> cells;
};
PathWalkGrid PathGetWalkGrid(const PathLayer& paths, const Rect& map);

// --- To look at them ---

// Shows the walls of the ground and what stands on it, or nothing any more. They follow the heights.
void PathDebugToggle(PathLayer& paths, uint32_t argb, float (*getAltitude)(const PathPos& point, float radius));
void PathDebugCollect(PathLayer& paths, std::vector<HGrModel>& models);
