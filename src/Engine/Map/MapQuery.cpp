// What others ask of the loaded map: each question goes to the layers that know, and this decides between their answers.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRecord.h"
#include "Model/ModelMaterial.h"

#include <cmath>
#include <limits>
#include <tuple>

namespace
{
constexpr float RAY_LENGTH = 25000;
constexpr float PATH_DETOUR = 500;     // how much longer than asked for a way is looked for
constexpr size_t PATH_POINTS = 20;
constexpr float TRACE_MARGIN = 0.5f;     // a trace ends a little before what it was to reach

// The bits of a surface that say how it sounds.
constexpr uint32_t SURFACE_MASK = 0x3C;
constexpr uint32_t SURFACE_PLAIN = 4;

bool Contains(const Rect& rect, const Vec2& point)
{
    return point.x >= rect.x0 && point.y >= rect.y0 && point.x <= rect.x1 && point.y <= rect.y1;
}

// A point that is off the map moves to a little inside of it.
Vec2 MoveInside(const Rect& rect, const Vec2& point)
{
    const float x = std::min(1.0f, rect.x1 - rect.x0), y = std::min(1.0f, rect.y1 - rect.y0);
    return {std::clamp(point.x, rect.x0 + x, rect.x1 - x), std::clamp(point.y, rect.y0 + y, rect.y1 - y)};
}

struct Way
{
    Vec2 direction;     // of length 1, but for a way of no length
    float length = 0;
};
Way WayBetween(const Vec2& from, const Vec2& to)
{
    const Vec2 move = to - from;
    const float length = std::sqrt(Vec2LengthSquared(move));
    return length > 0 ? Way{move / length, length} : Way();
}

// Whether a straight walk arrives. Then its last point becomes the goal itself.
size_t EndAtGoal(Map& map, const PathPos& from, const PathPos& to, std::span<PathPos> points, size_t count)
{
    if (!count)
        return 0;
    const PathPos& last = points[count - 1];
    if (Vec2LengthSquared(last.Point() - from.Point()) < Vec2LengthSquared(to.Point() - from.Point()) ||
        last.plane != to.plane || !PathContainsPoint(*map.paths, map.params.rect, to))
        return 0;
    points[count - 1] = to;
    while (count > 1 && points[count - 2].Point() == to.Point())
        points[--count - 1].plane = to.plane;
    return count;
}

// The part of a prop that a plane is; nothing for the ground.
std::optional<PathPart> FloorOf(const Map& map, const PathPos& point)
{
    return point.plane ? PathGetProp(*map.paths, point.plane) : std::nullopt;
}
}

// --- Heights and surfaces ---

MapAltitude MapQueryAltitude(const PathPos& position, float radius)
{
    const Map* map = MapGetCurrent();
    if (!map)
        return {};
    if (PeIsLoaded(*map->pathEngine))
    {
        const std::optional<float> z = PeQueryAltitude(*map->pathEngine, position.Point());
        return {.z = z.value_or(0), .isFound = z.has_value()};
    }

    const Rect& rect = map->params.rect;
    Vec2 point = position.Point();
    if (!Contains(rect, point))
    {
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__,
                     "MapQueryAltitude() invalid params point=(%f,%f,%u) mapRect=(%f,%f,%f,%f)", double{position.x},
                     double{position.y}, position.plane, double{rect.x0}, double{rect.y0}, double{rect.x1},
                     double{rect.y1});
        point = MoveInside(rect, point);
    }
    const std::optional<TrnGround> ground = TrnQueryAltitude(*map->terrain, point, radius);
    if (!position.plane)
        return ground ? MapAltitude{ground->z, ground->Normal(), true} : MapAltitude();

    MapAltitude answer = {.z = ground ? ground->z : 0};
    const std::optional<PathPart> floor = FloorOf(*map, position);
    if (!floor)
        return answer;
    if (const auto z =
            PropsQueryAltitude(*map->props, floor->prop, floor->part + 1, {point.x, point.y, answer.z}, radius))
        answer = {.z = std::min(answer.z, *z), .isFound = true};
    return answer;
}

float MapGetAltitude(const PathPos& point, float radius)
{
    return MapQueryAltitude(point, radius).z;
}

float MapQueryTerrainAltitude(const Vec2& point, float radius)
{
    const Map* map = MapGetCurrent();
    const std::optional<TrnGround> ground = map ? TrnQueryAltitude(*map->terrain, point, radius) : std::nullopt;
    return ground ? ground->z : 0;
}

Vec3 MapQueryTerrainNormal(const PathPos& point, float radius)
{
    const Map* map = MapGetCurrent();
    return map && !point.plane ? TrnQueryNormal(*map->terrain, point.Point(), radius) : Vec3{0, 0, -1};
}

uint32_t MapGetSurfaceKind(const PathPos& point)
{
    const Map* map = MapGetCurrent();
    if (!map)
        return 0;
    if (!point.plane)
    {
        if (!Contains(map->params.rect, point.Point()))
            return 0;
        const uint32_t kind = TrnGetSurface(*map->terrain, point.Point()) & SURFACE_MASK;
        return kind ? kind : SURFACE_PLAIN;
    }

    const std::optional<PathPart> floor = FloorOf(*map, point);
    const Owned<HModel> model = floor ? PropsGetModel(*map->props, floor->prop) : Owned<HModel>();
    if (!model)
        return 0;
    constexpr struct
    {
        uint32_t fileFlag, kind;
    } kinds[] = {{MODEL_OF_WOOD, 28}, {MODEL_OF_IRON, 40}, {MODEL_OF_STONE, 12}};
    const uint32_t flags = ModelGetFileFlags(model.get());
    for (const auto& row : kinds)
        if (flags & row.fileFlag)
            return row.kind;
    return 0;
}

bool MapQueryTerrainLine(const Vec2& from, const Vec2& to, std::vector<Vec3>& points)
{
    Map* map = MapGetCurrent();
    return map && TrnQueryLine(*map->terrain, from, to, points);
}

Rect MapGetRect()
{
    const Map* map = MapGetCurrent();
    return map ? map->params.rect : Rect();
}

Vec2 MapGetCellSize(MapCellLevel level)
{
    return level == MapCellLevel::BLOCK ? Vec2{MAP_BLOCK, MAP_BLOCK} : Vec2{MAP_CELL, MAP_CELL};
}

MsGridView<float> MapGetHeights(const PartitionRange& cells)
{
    const Map* map = MapGetCurrent();
    return map ? map->terrain->heights.View(cells) : MsGridView<float>();
}

MsGridView<uint8_t> MapGetCellTextures(const PartitionRange& cells)
{
    const Map* map = MapGetCurrent();
    return map ? map->terrain->textures.View(cells) : MsGridView<uint8_t>();
}

std::span<const uint8_t> MapGetSevenBitList()
{
    const Map* map = MapGetCurrent();
    return map ? map->terrain->surfaces : std::span<const uint8_t>();
}

// --- Paths ---

size_t MapQueryPath(const PathPos& from, const PathPos& to, float range, std::span<PathPos> points)
{
    Map* map = MapGetCurrent();
    if (!map)
        return 0;
    if (PeIsLoaded(*map->pathEngine))
        return PeQueryPath(*map->pathEngine, from, to, true, points);

    // Mostly there is nothing in the way.
    if (const Way way = WayBetween(from.Point(), to.Point()); way.length > 0)
    {
        const size_t traced = PathTraceDirection(*map->paths, from, way.direction, way.length + TRACE_MARGIN,
                                                 PathTraceMode::STOP, points);
        if (const size_t count = EndAtGoal(*map, from, to, points, traced))
            return count;
    }
    return PathQueryPath(*map->paths, from, to, range, points);
}

size_t MapQueryPathDirection(const PathPos& from, const Vec2& move, bool stopsAtWalls, std::span<PathPos> points)
{
    Map* map = MapGetCurrent();
    if (!map || !ED_CHECK(!points.empty()))
        return 0;
    if (PeIsLoaded(*map->pathEngine))
        return PeTraceDirection(*map->pathEngine, from, move, stopsAtWalls, points);

    const Way way = WayBetween({}, move);
    if (way.length == 0)
    {
        points[0] = from;
        return 1;
    }
    return PathTraceDirection(*map->paths, from, way.direction, way.length + TRACE_MARGIN,
                              stopsAtWalls ? PathTraceMode::STOP : PathTraceMode::SLIDE, points);
}

float MapQueryPathDistance(const PathPos& a, const PathPos& b, float limit, bool isStraight)
{
    const float tooFar = limit + 1;
    Map* map = MapGetCurrent();
    if (!map)
        return tooFar;

    // Both ways are equally long, so they are looked for from the same end.
    const auto order = [](const PathPos& p) { return std::tuple(p.plane, p.y, p.x); };
    const bool isInOrder = order(a) >= order(b);
    const PathPos& from = isInOrder ? a : b;
    const PathPos& to = isInOrder ? b : a;
    const auto length = [](const Vec2& way)
    {
        const float squared = Vec2LengthSquared(way);
        return squared > 0 ? MathFastSqrt(squared) : 0;
    };
    const Vec2 direct = to.Point() - from.Point();
    if (isStraight || (from.plane == to.plane && Vec2LengthSquared(direct) <= 1))
        return std::min(length(direct), tooFar);

    PathPos points[PATH_POINTS];
    const size_t count = PathQueryPath(*map->paths, from, to, limit + PATH_DETOUR, points);
    if (!count)
        return tooFar;
    float distance = 0;
    Vec2 last = from.Point();
    for (const PathPos& point : std::span(points, count))
    {
        distance += length(point.Point() - last);
        last = point.Point();
    }
    return std::min(distance + length(to.Point() - last), tooFar);
}

PathTouch MapQueryObstacle(const PathPos& from, const Vec2& motion, float radius, const Rect& area)
{
    const Map* map = MapGetCurrent();
    return map ? PathQueryObstacle(*map->paths, map->params.rect, from, motion, radius, area)
               : PathTouch{std::numeric_limits<float>::infinity(), {}};
}

bool MapIsOnPathMap(const PathPos& position)
{
    Map* map = MapGetCurrent();
    return map && PathContainsPoint(*map->paths, map->params.rect, position);
}

bool MapFindOnPathMap(PathPos& position)
{
    Map* map = MapGetCurrent();
    return map && PathLocate(*map->paths, position);
}

bool MapIsPathDataInSync()
{
    const Map* map = MapGetCurrent();
    return !map || PathIsInSync(*map->paths);
}

PathWalkGrid MapGetWalkGrid()
{
    const Map* map = MapGetCurrent();
    return map ? PathGetWalkGrid(*map->paths, map->params.rect) : PathWalkGrid();
}

// --- Sight and rays ---

MapSight MapQueryLineOfSight(const Vec3& from, const Vec3& to, uint32_t flags, float radius)
{
    Map* map = MapGetCurrent();
    if (!map || from == to)
        return {};
    float fraction = StQuerySegment(*map->sight, from, to, flags & ~MAP_SIGHT_TERRAIN, radius);
    if (flags & MAP_SIGHT_TERRAIN)
        fraction = std::min(fraction, TrnIntersectLine(*map->terrain, from, to).value_or(1));
    return {.isBlocked = fraction < 1, .fraction = fraction};
}

std::optional<MapHit> MapIntersectSegment(const Vec3& origin, const Vec3& direction)
{
    const Map* map = MapGetCurrent();
    if (!map)
        return std::nullopt;
    float distance = RAY_LENGTH;
    std::optional<uint32_t> plane;
    if (const std::optional<PropHit> hit = PropsIntersectSegment(*map->props, origin, direction, distance))
        plane = PathFindPropMap(*map->paths, {hit->prop, hit->part - 1});
    if (TrnIntersectSegment(*map->terrain, origin, direction, distance))
        plane = 0;
    return plane ? std::optional(MapHit{origin + direction * distance, *plane}) : std::nullopt;
}

bool MapIntersectTerrain(const Vec3& origin, const Vec3& direction, float& distance)
{
    const Map* map = MapGetCurrent();
    return map && TrnIntersectSegment(*map->terrain, origin, direction, distance);
}

std::optional<uint32_t> MapPickProp(const Vec3& origin, const Vec3& direction, float& distance)
{
    const Map* map = MapGetCurrent();
    if (!map)
        return std::nullopt;
    std::optional<uint32_t> nearest;
    const uint32_t count = PropsGetCount(*map->props);
    for (uint32_t prop = 0; prop < count; ++prop)
    {
        float length = distance;     // the cylinder only says whether to look closer
        if (PropsTestCylinder(*map->props, prop, origin, direction, length) &&
            PropsTestModelRay(*map->props, prop, origin, direction, distance))
            nearest = prop;
    }
    return nearest;
}
