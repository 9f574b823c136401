// Goes in a direction: straight on until the first wall, or along walls for as long as the direction presses against them.
//
// The sides of a trapezoid run clockwise, so the ground lies to the right of each. Whoever slides keeps a wall on one
// hand, and finds the next one by going round the point where it ends.
//
// Beside a wall that is quite level, trapezoids have no height. One of their upright sides then is that wall.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Path/PathInt.h"

#include <bit>
#include <cmath>
#include <limits>

namespace
{
constexpr uint32_t MOST_STEPS = 500;
constexpr uint32_t MOST_TURNS = 20;       // around one point
constexpr float NEAR = 0.01f;             // places that are nearer to each other are the same
constexpr float LEAST_SLOPE = 0.001f;     // a direction needs a side to leave by, so none is quite level or upright
constexpr float STEEPEST = 0.999999f;
constexpr float SIDE_MARGIN = 0.05f;     // a side counts as hit a little beyond its ends
constexpr float DOOR_MARGIN = 0.01f;

enum Side : uint32_t
{
    TOP_SIDE = 0,
    RIGHT_SIDE = 1,
    BOTTOM_SIDE = 2,
    LEFT_SIDE = 3,
    NO_SIDE = 4
};
constexpr bool IsLevel(uint32_t side)
{
    return side % 2 == 0;
}
constexpr uint32_t EndOf(uint32_t side)     // of a level one
{
    return side == TOP_SIDE ? PATH_TOP : PATH_BOTTOM;
}
constexpr uint32_t PortalSideOf(uint32_t side)     // of an upright one
{
    return side == LEFT_SIDE ? PATH_LEFT : PATH_RIGHT;
}

struct Segment
{
    Vec2 start, end;
    Vec2 Along() const { return end - start; }
};
Segment SideOf(const PathTrapezoid& trapezoid, uint32_t side)
{
    const std::array corners = PathGetCorners(trapezoid);
    return {corners[side], corners[(side + 1) % 4]};
}

bool IsNear(const Vec2& a, const Vec2& b)
{
    return std::abs(a.x - b.x) <= NEAR && std::abs(a.y - b.y) <= NEAR;
}

class Trace
{
public:
    Trace(PathLayer& paths, const PathPos& from, const Vec2& direction, float distance, std::span<PathPos> points)
        : m_paths(paths), m_points(points), m_direction(direction), m_left(distance),
          m_position(from.Point()), m_place{from.plane, from.node - 1}
    {
    }

    // True when it ends at a wall.
    bool GoStraight()
    {
        const Vec2 start = m_position;
        uint32_t entered = NO_SIDE;
        for (uint32_t step = 0; MayGoOn(step); ++step)
        {
            const uint32_t side = Advance(entered);
            if (m_left == 0 || side == NO_SIDE)
                break;
            if (!Leave(side))
            {
                if (!Count() || !IsNear(start, m_position))
                    Emit();
                return true;
            }
            entered = (side + 2) % 4;
        }
        Emit();
        return false;
    }

    void Slide()
    {
        // In a narrow corner one would swing between its walls for ever.
        Vec2 before = {std::numeric_limits<float>::infinity(), 0};
        for (uint32_t step = 0; MayGoOn(step) && GoStraight() && !IsNear(before, m_position); ++step)
        {
            before = m_position;
            if (!FollowWalls())
                return;
        }
    }

    size_t Count() const { return m_points.Count(); }
    bool HasTakenTooLong() const { return m_hasTakenTooLong; }

private:
    // A trapezoid and the plane it is of.
    struct Place
    {
        uint32_t plane = 0, trapezoid = 0;
    };
    struct Wall
    {
        Segment segment;     // runs clockwise
        uint32_t side = NO_SIDE;
        Place place;
    };

    const PathTrapezoid& At(const Place& place) const { return m_paths.set.trapezoids[place.trapezoid]; }
    const PathTrapezoid& Here() const { return At(m_place); }

    bool MayGoOn(uint32_t step)
    {
        m_hasTakenTooLong |= step >= MOST_STEPS;
        return !m_hasTakenTooLong;
    }
    void Emit() { Emit(PathKeepOff(m_paths, m_place.plane, Here(), m_position)); }
    void Emit(const Vec2& point) { m_points.Add({point.x, point.y, m_place.plane, m_place.trapezoid + 1}); }

    // --- Straight on ---

    // Goes to the edge of the trapezoid, or as far as is left. Answers the side that was reached.
    uint32_t Advance(uint32_t entered)
    {
        const PathTrapezoid& trapezoid = Here();
        struct Hit
        {
            uint32_t side = NO_SIDE;
            float distance = -std::numeric_limits<float>::infinity();
        };
        Hit hits[3], best, nearest;
        size_t count = 0;
        float leastMiss = std::numeric_limits<float>::infinity();
        for (const uint32_t side : {m_direction.y > 0 ? TOP_SIDE : BOTTOM_SIDE, LEFT_SIDE, RIGHT_SIDE})
        {
            if (side == entered)
                continue;
            const Segment segment = SideOf(trapezoid, side);
            float place, distance;
            if (!MathIntersectLines2d(segment.start, segment.Along(), m_position, m_direction, place, distance))
                continue;
            const float miss = std::max(-place, place - 1) * std::sqrt(Vec2LengthSquared(segment.Along()));
            if (miss <= SIDE_MARGIN)
            {
                hits[count++] = {side, distance};
                if (distance > best.distance)
                    best = hits[count - 1];
            }
            if (miss < leastMiss)
            {
                leastMiss = miss;
                nearest = {side, distance};
            }
        }
        if (!count)
            best = nearest;
        if (best.side == NO_SIDE)
            return NO_SIDE;

        // In a corner, the side that turns away least.
        const Vec2 corner = m_position + best.distance * m_direction;
        float bestTurn = -std::numeric_limits<float>::infinity();
        const float farthest = best.distance;
        for (const Hit& hit : std::span(hits, count))
            if (hit.distance >= farthest - NEAR)
                if (const float turn = TurnInto(SideOf(trapezoid, hit.side), corner); turn > bestTurn)
                {
                    bestTurn = turn;
                    best = hit;
                }
        MoveTo(best.side, best.distance);
        return best.side;
    }

    // How much a side leads away from one of its ends in the direction, at most 1.
    float TurnInto(const Segment& side, const Vec2& corner) const
    {
        Vec2 away = side.Along();
        if (!Vec2NormalizeInPlace(away))
            return -1;
        const bool isStart = Vec2LengthSquared(corner - side.start) <= Vec2LengthSquared(corner - side.end);
        return Vec2Dot(isStart ? away : -away, m_direction);
    }

    void MoveTo(uint32_t side, float distance)
    {
        const PathTrapezoid& trapezoid = Here();
        const Vec2 reached = m_position + distance * m_direction;
        Vec2 exit = reached;
        if (IsLevel(side))
        {
            const auto& x = trapezoid.x[EndOf(side)];
            exit = {std::clamp(reached.x, x[PATH_LEFT], x[PATH_RIGHT]), trapezoid.y[EndOf(side)]};
        }
        else if (reached.y > trapezoid.y[PATH_TOP])
            exit = trapezoid.Corner(PATH_TOP, PortalSideOf(side));
        else if (reached.y < trapezoid.y[PATH_BOTTOM])
            exit = trapezoid.Corner(PATH_BOTTOM, PortalSideOf(side));
        if (exit != reached)
            distance = std::sqrt(Vec2LengthSquared(exit - m_position));
        distance = std::max(distance, 0.0f);

        if (m_left >= distance)
        {
            m_position = exit;
            m_left -= distance;
        }
        else
        {
            m_position += m_left * m_direction;
            m_left = 0;
        }
    }

    // Into what lies behind a side; false when that is a wall.
    bool Leave(uint32_t side) { return IsLevel(side) ? LeaveAcross(side) : LeaveThrough(side); }

    bool LeaveAcross(uint32_t side)
    {
        const float x = m_position.x;
        PathEdgePart found = {x, x};
        for (const PathEdgePart& part : PathEdgeParts(m_paths.set, Here(), EndOf(side)))
        {
            // Where two neighbours meet, the direction decides.
            const bool isBetter = found.neighbour == PATH_NONE || (part.neighbour != PATH_NONE && m_direction.x > 0);
            if (part.left <= x && x <= part.right && isBetter)
                found = part;
        }
        if (found.neighbour == PATH_NONE)
        {
            m_wall = {LevelSegment(side, found, Here()), side, m_place};
            return false;
        }
        m_place.trapezoid = found.neighbour;
        return true;
    }
    static Segment LevelSegment(uint32_t side, const PathEdgePart& part, const PathTrapezoid& trapezoid)
    {
        const float y = trapezoid.y[EndOf(side)];
        return side == TOP_SIDE ? Segment{{part.left, y}, {part.right, y}} : Segment{{part.right, y}, {part.left, y}};
    }

    bool LeaveThrough(uint32_t side)
    {
        if (const PathPortal* door = PathGetDoor(m_paths, m_place.plane, Here(), PortalSideOf(side)))
            for (const uint32_t beyond : PathGetBeyond(m_paths, *door))
            {
                const Segment opening = SideOf(m_paths.set.trapezoids[beyond], (side + 2) % 4);
                const Vec2 along = opening.Along();
                const float place = Vec2Dot(m_position - opening.start, along) / Vec2LengthSquared(along);
                if (place >= -DOOR_MARGIN && place <= 1 + DOOR_MARGIN)
                {
                    m_place = {door->otherPlane, beyond};
                    Emit();
                    return true;
                }
            }
        m_wall = {SideOf(Here(), side), side, m_place};
        return false;
    }

    // --- Along walls ---

    // False when it ends there; else one has left the walls, and may go on.
    bool FollowWalls()
    {
        Vec2 before = m_wall.segment.Along();
        m_isClockwise = Vec2Dot(before, m_direction) > 0;
        for (uint32_t step = 0; MayGoOn(step); ++step)
        {
            MoveAlongWall();
            const std::optional<Wall> next = m_left > 0 ? FindNextWall() : std::nullopt;
            if (!next)
            {
                Emit();
                return false;
            }
            const Vec2 along = next->segment.Along();
            const bool isShort = Vec2LengthSquared(along) < NEAR * NEAR;     // too short to have a direction
            const bool isPressed = next->side != NO_SIDE && (isShort || Vec2Cross(along, m_direction) >= 0);
            const bool goesOn = isPressed && next->place.plane == m_place.plane;
            m_place = next->place;
            if (!goesOn || (!isShort && IsBend(before, along)))
                Emit(m_position + PathGetOffCorner(before, along));
            if (!goesOn)
                return true;
            if (!isShort)
            {
                if ((m_isClockwise ? 1 : -1) * Vec2Dot(along, m_direction) < 0)
                    return false;     // in a corner
                before = along;
            }
            m_wall = *next;
        }
        return false;
    }
    static bool IsBend(const Vec2& before, const Vec2& after)
    {
        constexpr float least = 0.001f;     // of the sine
        const float cross = Vec2Cross(before, after);
        return cross * cross > least * least * Vec2LengthSquared(before) * Vec2LengthSquared(after) ||
               Vec2Dot(before, after) < 0;
    }

    void MoveAlongWall()
    {
        const Vec2 end = m_isClockwise ? m_wall.segment.end : m_wall.segment.start;
        const Vec2 way = end - m_position;
        const float length = std::sqrt(Vec2LengthSquared(way));
        if (m_left < length)
        {
            m_position += m_left / length * way;
            m_left = 0;
            return;
        }
        m_position = end;
        m_left -= length;
    }

    // The wall that goes on where this one ends. One without a side stands for open ground there.
    std::optional<Wall> FindNextWall() const
    {
        Place place = m_wall.place;
        uint32_t side = m_wall.side;
        bool isPassed = !IsLevel(side);     // whether this side lies behind already
        const uint32_t ahead = m_isClockwise ? 1 : 3, back = 4 - ahead;
        for (uint32_t turn = 0; turn < MOST_TURNS; ++turn)
        {
            const PathTrapezoid& trapezoid = At(place);
            if (isPassed)
            {
                side = (side + ahead) % 4;
                isPassed = false;
            }
            if (IsLevel(side))
            {
                const std::optional<PathEdgePart> part = FindAhead(trapezoid, side);
                if (!part)
                    isPassed = true;
                else if (part->neighbour == PATH_NONE)
                    return Wall{LevelSegment(side, *part, trapezoid), side, place};
                else
                {
                    // The wall turns into the opening: along a side of the neighbour, or its edge.
                    place.trapezoid = part->neighbour;
                    side = (side + back) % 4;
                }
                continue;
            }

            const Segment segment = SideOf(trapezoid, side);
            if (!IsNear(m_position, m_isClockwise ? segment.start : segment.end))
            {
                side = (side + back) % 4;
                continue;
            }
            const std::optional<Place> beyond = FindBeyond(place, side);
            if (!beyond)
            {
                if (segment.start != segment.end)
                    return Wall{segment, side, place};
                isPassed = true;
                continue;
            }
            place = *beyond;
            side = (side + back) % 4;
            if (std::abs(At(place).y[EndOf(side)] - m_position.y) > NEAR)
                return Wall{{}, NO_SIDE, place};
        }
        return std::nullopt;
    }

    // The part of a level side that lies ahead.
    std::optional<PathEdgePart> FindAhead(const PathTrapezoid& trapezoid, uint32_t side) const
    {
        const bool isEastward = (side == TOP_SIDE) == m_isClockwise;
        const auto& edge = trapezoid.x[EndOf(side)];
        const float x = std::clamp(m_position.x, edge[PATH_LEFT], edge[PATH_RIGHT]);
        for (const PathEdgePart& part : PathEdgeParts(m_paths.set, trapezoid, EndOf(side)))
            if (isEastward ? part.left <= x && x < part.right : part.left < x && x <= part.right)
                return part;
        return std::nullopt;
    }

    // What lies behind an upright side where it begins; nothing when it is a wall there.
    std::optional<Place> FindBeyond(const Place& place, uint32_t side) const
    {
        const PathPortal* door = PathGetDoor(m_paths, place.plane, At(place), PortalSideOf(side));
        if (!door)
            return std::nullopt;
        const bool isUpward = (side == LEFT_SIDE) == m_isClockwise;
        for (const uint32_t beyond : PathGetBeyond(m_paths, *door))
        {
            const PathTrapezoid& trapezoid = m_paths.set.trapezoids[beyond];
            const float above = trapezoid.y[PATH_TOP] - m_position.y, below = m_position.y - trapezoid.y[PATH_BOTTOM];
            if (isUpward ? above > NEAR && below >= -NEAR : above >= -NEAR && below > NEAR)
                return Place{door->otherPlane, beyond};
        }
        return std::nullopt;
    }

    const PathLayer& m_paths;
    PathPoints m_points;
    Vec2 m_direction;
    float m_left;     // of the distance
    Vec2 m_position;
    Place m_place;
    Wall m_wall;     // the last one that was met
    bool m_isClockwise = false;
    bool m_hasTakenTooLong = false;
};

// A direction that is neither level nor upright; nothing when there is none.
std::optional<Vec2> Tilt(const Vec2& direction)
{
    const bool isLevel = std::abs(direction.y) < LEAST_SLOPE, isUpright = std::abs(direction.x) < LEAST_SLOPE;
    if (isLevel && isUpright)
        return std::nullopt;
    if (isLevel)
        return Vec2{std::copysign(STEEPEST, direction.x), LEAST_SLOPE};
    if (isUpright)
        return Vec2{LEAST_SLOPE, std::copysign(STEEPEST, direction.y)};
    return direction;
}
}

size_t PathDirTrace(PathLayer& paths, const PathPos& from, const Vec2& direction, float distance, PathTraceMode mode,
                    std::span<PathPos> points)
{
    const PathPos start = PathSnap(paths, from);
    if (!start.node)
        return 0;
    const std::optional<Vec2> tilted = Tilt(direction);
    if (!tilted)
    {
        points[0] = start;
        return 1;
    }

    Trace trace(paths, start, *tilted, distance, points);
    if (mode == PathTraceMode::STOP)
        trace.GoStraight();
    else
        trace.Slide();

    static bool s_hasTold = false;
    if (trace.HasTakenTooLong() && !s_hasTold && PathMayLog())
    {
        s_hasTold = true;
        const auto bits = [](float value) { return std::bit_cast<uint32_t>(value); };
        LogPrint(LOG_INFO, "PathDir: map=%d (0x%x,0x%x,%d) (0x%08x,0x%08x)  value < %d",
                 static_cast<int32_t>(paths.mapId), bits(from.x), bits(from.y), from.plane, bits(tilted->x),
                 bits(tilted->y), MOST_STEPS);
    }
    return trace.Count();
}
