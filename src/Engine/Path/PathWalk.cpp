// The shortest way through a chain of trapezoids, by the funnel algorithm (string pulling).
//
// From a corner of the way one sees through the next openings between a leftmost and a rightmost direction. Where an
// opening lies beside all of that, the way turns at the corner that hides it.
//
// Between two steps, the way up to the last corner is final. From there, all openings before m_step can be seen through at
// once, in any direction from m_left to m_right; each of these two leads to the corner that ends the view on its side.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Path/PathInt.h"

#include <bit>

namespace
{
constexpr uint32_t MOST_STEPS = 3000;

// Above 0 when b lies to the left of a; 0 also for what is nearly straight on or nearly nothing.
float Cross(const Vec2& a, const Vec2& b)
{
    constexpr float least = 0.01f;
    const float cross = Vec2Cross(a, b);
    const float squared = cross * cross;
    if (squared < least * least)
        return 0;
    const float lengths = Vec2LengthSquared(a) * Vec2LengthSquared(b);
    return squared < 1 && squared < least * least * lengths ? 0 : cross;
}

class Corridor
{
public:
    Corridor(const PathLayer& paths, const PathPos& start, const Vec2& goal, std::span<PathPos> points)
        : m_paths(paths), m_goal(goal), m_points(points)
    {
        Stand({start.Point(), {}, 0});
    }

    // False when it takes too long.
    bool Walk()
    {
        for (uint32_t step = 0; step < MOST_STEPS; ++step)
            if (m_step + 1 < m_paths.chain.size())
                Pass(OpeningAt(m_step));
            else if (Arrive())
                return true;
        return false;
    }
    size_t Count() const { return m_points.Count(); }

private:
    // Seen from where one stands.
    struct Corner
    {
        Vec2 point, direction;
        size_t step;     // the trapezoid of the chain that one enters here
    };
    struct Opening
    {
        Vec2 left, right;
        bool isPortal;
    };

    const PathTrapezoid& TrapezoidAt(size_t step) const { return m_paths.set.trapezoids[m_paths.chain[step]]; }
    const PathLayer::SearchNode& NodeAt(size_t step) const { return m_paths.searchNodes[m_paths.chain[step]]; }

    // Between a trapezoid and the next one.
    Opening OpeningAt(size_t step) const
    {
        const PathTrapezoid &from = TrapezoidAt(step), &to = TrapezoidAt(step + 1);
        const PathLayer::Way way = NodeAt(step + 1).way;
        if (way == PathLayer::ACROSS_TOP || way == PathLayer::ACROSS_BOTTOM)
        {
            const bool isUp = way == PathLayer::ACROSS_TOP;
            const uint32_t end = isUp ? PATH_TOP : PATH_BOTTOM;
            const PathOpening opening = PathGetOpening(from, end, to);
            const Vec2 west = {opening.left, from.y[end]}, east = {opening.right, from.y[end]};
            return isUp ? Opening{west, east, false} : Opening{east, west, false};
        }
        const bool isRight = way == PathLayer::THROUGH_RIGHT;
        const PathStretch stretch = PathPortalEnds(from, isRight ? PATH_RIGHT : PATH_LEFT, to);
        return isRight ? Opening{stretch.upper, stretch.lower, true} : Opening{stretch.lower, stretch.upper, true};
    }

    void Stand(const Corner& corner)
    {
        m_at = corner.point;
        m_left = m_right = {corner.point, {}, corner.step};
    }

    void TurnAt(const Corner& corner)
    {
        const Vec2 point = PathKeepOff(m_paths, NodeAt(corner.step).plane, TrapezoidAt(corner.step), corner.point);
        Emit(point, corner.step);
        Stand(corner);
    }

    void Pass(const Opening& opening)
    {
        const Vec2 toLeft = opening.left - m_at, toRight = opening.right - m_at;
        const Corner left = Cross(toLeft, m_left.direction) >= 0 ? Corner{opening.left, toLeft, m_step + 1} : m_left;
        const Corner right =
            Cross(toRight, m_right.direction) > 0 ? m_right : Corner{opening.right, toRight, m_step + 1};
        if (m_left.direction == Vec2() || Cross(left.direction, right.direction) <= 0)
        {
            m_left = left;
            m_right = right;
            ++m_step;
            return;
        }

        const Corner oldLeft = m_left, oldRight = m_right;
        if (left.point == oldLeft.point)
        {
            TurnAt(oldLeft);
            m_step = oldLeft.step;
        }
        else if (right.point == oldRight.point)
        {
            TurnAt(oldRight);
            m_step = oldRight.step;
        }
        else     // the opening is seen from behind, and met again from the new corner
            TurnAt(Vec2LengthSquared(right.direction) <= Vec2LengthSquared(left.direction) ? oldRight : oldLeft);
    }

    // True when the goal can be seen.
    bool Arrive()
    {
        const Vec2 toGoal = m_goal - m_at;
        const bool isLeft = Cross(toGoal, m_left.direction) < 0;
        if (!isLeft && Cross(toGoal, m_right.direction) <= 0)
        {
            Emit(m_goal, m_step);
            return true;
        }
        const Corner corner = isLeft ? m_left : m_right;
        TurnAt(corner);
        m_step = corner.step;
        return false;
    }

    // Adds a point of the way, and before it those where the way changes the plane.
    void Emit(const Vec2& point, size_t step)
    {
        for (; m_emitted < step; ++m_emitted)
        {
            const Opening opening = OpeningAt(m_emitted);
            if (!opening.isPortal)
                continue;
            const Vec2 along = opening.right - opening.left;
            float place, distance;
            if (!MathIntersectLines2d(opening.left, along, m_at, point - m_at, place, distance))
                place = 0;
            Add(opening.left + std::clamp(place, 0.0f, 1.0f) * along, m_emitted + 1);
        }
        Add(point, step);
    }
    void Add(const Vec2& point, size_t step)
    {
        m_points.Add({point.x, point.y, NodeAt(step).plane, m_paths.chain[step] + 1});
    }

    const PathLayer& m_paths;
    Vec2 m_goal;
    PathPoints m_points;
    Vec2 m_at;     // the last corner of the way
    Corner m_left, m_right;
    size_t m_step = 0;        // where in the chain the walk is
    size_t m_emitted = 0;     // up to where there are points
};
}

size_t PathCorridorWalk(const PathLayer& paths, const PathPos& start, const Vec2& goal, std::span<PathPos> points)
{
    Corridor corridor(paths, start, goal, points);
    if (!corridor.Walk() && PathMayLog())
    {
        const auto bits = [](float value) { return std::bit_cast<uint32_t>(value); };
        LogPrint(LOG_INFO, "PathFind: map=%d (0x%x,0x%x,%d) (0x%08x,0x%08x,%d)", static_cast<int32_t>(paths.mapId),
                 bits(start.x), bits(start.y), start.plane, bits(goal.x), bits(goal.y),
                 paths.searchNodes[paths.chain.back()].plane);
    }
    return corridor.Count();
}
