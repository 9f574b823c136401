// What the queries of path maps share: the layer with its scratch state, and the geometry of trapezoids.
//
// Queries run one at a time, and allocate nothing once they have run for a while.
#pragma once

#include "Engine/Path/PathMap.h"

#include <algorithm>
#include <array>

struct PathLayer
{
    PathMapSet set;
    MapId mapId{};
    std::vector<bool> isClosed;     // by plane: nobody gets there through a portal
    Owned<HGrModel> debugModel;

    // How the search has reached a trapezoid.
    enum Way : uint8_t
    {
        START,
        ACROSS_TOP,
        ACROSS_BOTTOM,
        THROUGH_LEFT,
        THROUGH_RIGHT
    };
    struct SearchNode
    {
        uint32_t query = 0;     // the last one that came here
        uint16_t plane = 0;
        Way way = START;
        bool isClosed = false;     // its way is final
        float cost = 0;            // of the way from the start to the entry
        float estimate = 0;        // of the whole way, through this entry to the goal
        Vec2 entry;
        uint32_t parent = PATH_NONE;
    };
    struct Open
    {
        float estimate;
        uint32_t trapezoid;
    };
    std::vector<SearchNode> searchNodes;     // by trapezoid
    std::vector<Open> open;                  // a heap; it may hold a trapezoid several times
    std::vector<uint32_t> reached;
    std::vector<uint32_t> chain;     // from the start to the goal

    // Of the descent to a point.
    std::vector<uint32_t> stack;
    std::vector<uint32_t> visits;     // by node of a plane: the last query that came there

    uint32_t query = 0;     // the number of the last one
};

// --- Trapezoids (PathFind.cpp) ---

// The number of the trapezoid that holds a point, or of the nearest one within a few steps; else PATH_NONE.
uint32_t PathFindTrapezoid(PathLayer& paths, const PathPos& position);
uint32_t PathFindBufferTrapezoid(PathLayer& paths, const PathPos& position);

// The nearest place on the ground, with its node; the place itself and no node when there is none near.
PathPos PathSnap(PathLayer& paths, const PathPos& position);

// A point on a side lies inside, one on an upper or lower edge doesn't.
bool PathPointInTrapezoid(const Vec2& point, const PathTrapezoid& trapezoid);
float PathTrapezoidDist2(const Vec2& point, const PathTrapezoid& trapezoid);
Vec2 PathNearestInTrapezoid(const Vec2& point, const PathTrapezoid& trapezoid);

// From the upper left one, clockwise.
inline std::array<Vec2, 4> PathGetCorners(const PathTrapezoid& trapezoid)
{
    return {trapezoid.Corner(PATH_TOP, PATH_LEFT), trapezoid.Corner(PATH_TOP, PATH_RIGHT),
            trapezoid.Corner(PATH_BOTTOM, PATH_RIGHT), trapezoid.Corner(PATH_BOTTOM, PATH_LEFT)};
}

// The part of an edge that a trapezoid shares with a neighbour across it.
struct PathOpening
{
    float left, right;
};
inline PathOpening PathGetOpening(const PathTrapezoid& trapezoid, uint32_t end, const PathTrapezoid& neighbour)
{
    const auto& own = trapezoid.x[end];
    const auto& other = neighbour.x[1 - end];
    return {std::max(own[PATH_LEFT], other[PATH_LEFT]), std::min(own[PATH_RIGHT], other[PATH_RIGHT])};
}

// What an edge consists of, from left to right: openings, and walls between them.
struct PathEdgePart
{
    float left, right;
    uint32_t neighbour = PATH_NONE;     // none behind a wall
};
class PathEdgeParts
{
public:
    PathEdgeParts(const PathMapSet& set, const PathTrapezoid& trapezoid, uint32_t end)
    {
        float wallFrom = trapezoid.x[end][PATH_LEFT];
        const auto addWall = [&](float to)
        {
            if (wallFrom < to)
                m_parts[m_count++] = {wallFrom, to};
        };
        for (const uint32_t neighbour : trapezoid.neighbours[end])
            if (neighbour != PATH_NONE)
            {
                const PathOpening opening = PathGetOpening(trapezoid, end, set.trapezoids[neighbour]);
                addWall(opening.left);
                m_parts[m_count++] = {opening.left, opening.right, neighbour};
                wallFrom = opening.right;
            }
        addWall(trapezoid.x[end][PATH_RIGHT]);
    }
    const PathEdgePart* begin() const { return m_parts; }
    const PathEdgePart* end() const { return m_parts + m_count; }

private:
    PathEdgePart m_parts[5];
    size_t m_count = 0;
};

// The part of a portal that lies between two trapezoids. When they miss each other, its upper end is the lower one.
struct PathStretch
{
    Vec2 upper, lower;
};
inline PathStretch PathPortalEnds(const PathTrapezoid& trapezoid, uint32_t side, const PathTrapezoid& beyond)
{
    return {trapezoid.y[PATH_TOP] >= beyond.y[PATH_TOP] ? beyond.Corner(PATH_TOP, 1 - side)
                                                        : trapezoid.Corner(PATH_TOP, side),
            trapezoid.y[PATH_BOTTOM] > beyond.y[PATH_BOTTOM] ? trapezoid.Corner(PATH_BOTTOM, side)
                                                             : beyond.Corner(PATH_BOTTOM, 1 - side)};
}

// The door in a side; null when that is a wall, or when the plane behind it is switched off.
inline const PathPortal* PathGetDoor(const PathLayer& paths, uint32_t plane, const PathTrapezoid& trapezoid,
                                     uint32_t side)
{
    if (trapezoid.portals[side] == PATH_NO_PORTAL)
        return nullptr;
    const PathPortal& portal = paths.set.portals[paths.set.maps[plane].firstPortal + trapezoid.portals[side]];
    return portal.pair != PATH_NONE && !paths.isClosed[portal.otherPlane] ? &portal : nullptr;
}
inline std::span<const uint32_t> PathGetBeyond(const PathLayer& paths, const PathPortal& door)
{
    return paths.set.portals[door.pair].trapezoids;
}

// The walls around a trapezoid.
struct PathBand
{
    Vec2 from, to;
};
void PathDebugOutline(const PathMapSet& set, const PathTrapezoid& trapezoid, std::vector<PathBand>& bands);

// A little off the walls of the trapezoid that a point lies in: of one on a wall, nobody can tell on which side it is.
Vec2 PathKeepOff(const PathLayer& paths, uint32_t plane, const PathTrapezoid& trapezoid, const Vec2& point);

// The same from where two walls meet. They run clockwise, with the ground to their right; either may have no length.
Vec2 PathGetOffCorner(const Vec2& alongFirst, const Vec2& alongSecond);

// --- What queries answer ---

// Points for a caller who has room for so many. No two in a row lie at nearly the same place.
class PathPoints
{
public:
    explicit PathPoints(std::span<PathPos> room) : m_room(room) {}

    void Add(const PathPos& point)
    {
        if (m_count && IsSame(m_room[m_count - 1], point))
            m_room[m_count - 1] = point;
        else if (m_count < m_room.size())
            m_room[m_count++] = point;
    }
    size_t Count() const { return m_count; }

private:
    static bool IsSame(const PathPos& a, const PathPos& b)
    {
        constexpr float near = 0.2f;
        return a.Point() == b.Point() || (a.plane == b.plane && Vec2LengthSquared(a.Point() - b.Point()) < near * near);
    }

    std::span<PathPos> m_room;
    size_t m_count = 0;
};

size_t PathDirTrace(PathLayer& paths, const PathPos& from, const Vec2& direction, float distance, PathTraceMode mode,
                    std::span<PathPos> points);
size_t PathSearch(PathLayer& paths, const PathPos& from, const PathPos& to, float range, std::span<PathPos> points);

// The shortest way through the trapezoids of the chain.
size_t PathCorridorWalk(const PathLayer& paths, const PathPos& start, const Vec2& goal, std::span<PathPos> points);

// Queries of a replay tell nothing: what they would say was said when they ran first.
bool PathMayLog();
