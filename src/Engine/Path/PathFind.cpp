// Finds trapezoids: the one that holds a point, and those on the way to another.
//
// Together they are the map's navigation mesh: within one, a straight way leads from any point to any other. All lengths and
// costs are in units of the map, and y rises from the bottom of a trapezoid to its top.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Path/PathInt.h"

#include <cmath>
#include <limits>

namespace
{
constexpr float INFINITE = std::numeric_limits<float>::infinity();
constexpr uint32_t MOST_STEPS = 50'000;     // of a descent
constexpr float REACH = 50;                 // from how far a point moves onto the ground
constexpr float INSET = 0.01f;              // how far within a wall it then lies
constexpr float ROOM = 0.05f;               // how far ways keep off walls

const PathMap* FindMap(const PathLayer& paths, uint32_t plane)
{
    return plane < paths.set.maps.size() ? &paths.set.maps[plane] : nullptr;
}

// --- Descents ---

// A node that isn't a leaf: the point lies on the side of the first child by the distance, or on that of the other.
struct Fork
{
    float distance;
    uint32_t first, other;
};

// The distance tells the side only. What is as high as a vertex lies above it when it lies to the right.
Fork ForkAt(const PathMap& map, uint32_t node, const Vec2& point)
{
    if (node >= PATH_SPLIT_NODE)
    {
        const PathStoredSplit& split = map.splits[node - PATH_SPLIT_NODE];
        const Vec2 way = point - map.vertices[split.vertex];
        return {way.y != 0 ? way.y : way.x, split.children[0], split.children[1]};
    }
    const PathStoredLine& line = map.lines[node];
    const Vec2 upper = map.vertices[line.upper];
    return {Vec2Cross(map.vertices[line.lower] - upper, point - upper), line.children[1], line.children[0]};
}

Fork MeasuredForkAt(const PathMap& map, uint32_t node, const Vec2& point)
{
    if (node >= PATH_SPLIT_NODE)
    {
        const PathStoredSplit& split = map.splits[node - PATH_SPLIT_NODE];
        return {point.y - map.vertices[split.vertex].Get().y, split.children[0], split.children[1]};
    }
    const PathStoredLine& line = map.lines[node];
    Fork fork = ForkAt(map, node, point);
    fork.distance *= MathFastRsqrt(Vec2LengthSquared(map.vertices[line.lower] - map.vertices[line.upper]));
    return fork;
}

uint32_t PopNode(std::vector<uint32_t>& stack)
{
    const uint32_t node = stack.back();
    stack.pop_back();
    return node;
}

// Its place in the list of visits.
size_t VisitPlace(const PathMap& map, uint32_t node)
{
    if (node >= PATH_LEAF_NODE)
        return map.lines.size() + map.splits.size() + (node - PATH_LEAF_NODE);
    return node >= PATH_SPLIT_NODE ? map.lines.size() + (node - PATH_SPLIT_NODE) : node;
}

// What is left from earlier queries carries other numbers.
uint32_t BeginQuery(PathLayer& paths)
{
    if (!++paths.query)
    {
        std::ranges::fill(paths.visits, 0);
        for (PathLayer::SearchNode& node : paths.searchNodes)
            node.query = 0;
        paths.query = 1;
    }
    return paths.query;
}

uint32_t Locate(PathLayer& paths, const PathPos& position, bool& isExact)
{
    const uint32_t exact = PathFindTrapezoid(paths, position);
    isExact = exact != PATH_NONE;
    return isExact ? exact : PathFindBufferTrapezoid(paths, position);
}
}

uint32_t PathFindTrapezoid(PathLayer& paths, const PathPos& position)
{
    const PathMap* map = FindMap(paths, position.plane);
    if (!map)
        return PATH_NONE;
    paths.stack.clear();
    uint32_t node = map->root;
    for (uint32_t step = 0; step < MOST_STEPS; ++step)
    {
        if (node == PATH_NONE)
        {
            if (paths.stack.empty())
                return PATH_NONE;
            node = PopNode(paths.stack);
            continue;
        }
        if (node >= PATH_LEAF_NODE)
            return map->firstTrapezoid + map->leaves[node - PATH_LEAF_NODE];
        const Fork fork = ForkAt(*map, node, position.Point());
        if (fork.distance == 0)
            paths.stack.push_back(fork.other);
        node = fork.distance >= 0 ? fork.first : fork.other;
    }
    LogPrintW(LOG_INFO, u"Path: FindTrapezoid loop count exceeded");
    return PATH_NONE;
}

uint32_t PathFindBufferTrapezoid(PathLayer& paths, const PathPos& position)
{
    const PathMap* map = FindMap(paths, position.plane);
    if (!map)
        return PATH_NONE;
    const Vec2 point = position.Point();

    // Mostly there is no need to look around.
    const uint32_t exact = PathFindTrapezoid(paths, position);
    if (exact != PATH_NONE && PathPointInTrapezoid(point, paths.set.trapezoids[exact]))
        return exact;

    const uint32_t query = BeginQuery(paths);
    float best = REACH * REACH;
    uint32_t nearest = PATH_NONE;
    paths.stack.assign(1, map->root);
    for (uint32_t step = 0; !paths.stack.empty(); ++step)
    {
        if (step == MOST_STEPS)
        {
            LogPrintW(LOG_INFO, u"Path: FindBufferTrapezoid loop count exceeded");
            return PATH_NONE;
        }
        const uint32_t node = PopNode(paths.stack);
        if (node == PATH_NONE)
            continue;
        uint32_t& visit = paths.visits[VisitPlace(*map, node)];
        if (visit == query)
            continue;
        visit = query;

        if (node >= PATH_LEAF_NODE)
        {
            const uint32_t trapezoid = map->firstTrapezoid + map->leaves[node - PATH_LEAF_NODE];
            const float distance = PathTrapezoidDist2(point, paths.set.trapezoids[trapezoid]);
            if (distance == 0)
                return trapezoid;
            if (distance < best)
            {
                best = distance;
                nearest = trapezoid;
            }
            continue;
        }
        const Fork fork = MeasuredForkAt(*map, node, point);
        if (fork.distance <= REACH)
            paths.stack.push_back(fork.other);
        if (fork.distance >= -REACH)
            paths.stack.push_back(fork.first);
    }
    return nearest;
}

bool PathLocate(PathLayer& paths, PathPos& position)
{
    bool isExact;
    const uint32_t trapezoid = Locate(paths, position, isExact);
    position.node = trapezoid == PATH_NONE ? 0 : trapezoid + 1;
    return position.node;
}

PathPos PathSnap(PathLayer& paths, const PathPos& position)
{
    bool isExact;
    const uint32_t trapezoid = Locate(paths, position, isExact);
    if (trapezoid == PATH_NONE)
        return {position.x, position.y, position.plane};
    const Vec2 point =
        isExact ? position.Point() : PathNearestInTrapezoid(position.Point(), paths.set.trapezoids[trapezoid]);
    return {point.x, point.y, position.plane, trapezoid + 1};
}

// --- Trapezoids ---

bool PathPointInTrapezoid(const Vec2& point, const PathTrapezoid& trapezoid)
{
    if (!(point.y < trapezoid.y[PATH_TOP] && point.y > trapezoid.y[PATH_BOTTOM]))
        return false;
    const auto sideOf = [&](uint32_t side)
    {
        const Vec2 top = trapezoid.Corner(PATH_TOP, side);
        return Vec2Cross(trapezoid.Corner(PATH_BOTTOM, side) - top, point - top);
    };
    return sideOf(PATH_LEFT) >= 0 && sideOf(PATH_RIGHT) <= 0;
}

float PathTrapezoidDist2(const Vec2& point, const PathTrapezoid& trapezoid)
{
    if (PathPointInTrapezoid(point, trapezoid))
        return 0;
    const std::array corners = PathGetCorners(trapezoid);
    float best = INFINITE;
    for (size_t i = 0; i < 4; ++i)
        best = std::min(best, MathPointSegmentDistSq2d(point, corners[i], corners[(i + 1) % 4]));
    return best;
}

Vec2 PathNearestInTrapezoid(const Vec2& point, const PathTrapezoid& trapezoid)
{
    Vec2 nearest;
    float best = INFINITE;
    const auto consider = [&](const Vec2& candidate)
    {
        if (const float distance = Vec2LengthSquared(candidate - point); distance < best)
        {
            best = distance;
            nearest = candidate;
        }
    };

    PathTrapezoid inner = trapezoid;
    for (const uint32_t end : {PATH_TOP, PATH_BOTTOM})
    {
        auto& x = inner.x[end];
        consider({std::clamp(point.x, x[PATH_LEFT], x[PATH_RIGHT]), inner.y[end]});
        if (x[PATH_RIGHT] - x[PATH_LEFT] >= 2 * INSET)
        {
            x[PATH_LEFT] += INSET;
            x[PATH_RIGHT] -= INSET;
        }
    }
    for (const uint32_t side : {PATH_RIGHT, PATH_LEFT})
    {
        const Vec2 top = inner.Corner(PATH_TOP, side), bottom = inner.Corner(PATH_BOTTOM, side);
        const float place = MathPointSegmentDistSqParam2d(point, top, bottom).place;
        const Vec2 onSide = top + place * (bottom - top);
        consider({onSide.x, std::clamp(onSide.y, bottom.y, top.y)});
    }
    return nearest;
}

Vec2 PathGetOffCorner(const Vec2& alongFirst, const Vec2& alongSecond)
{
    constexpr float sharpest = 0.02f;     // narrower corners have no room
    const auto inward = [](Vec2 along)
    {
        Vec2NormalizeInPlace(along);
        return Vec2{along.y, -along.x};
    };
    const Vec2 first = inward(alongFirst), second = inward(alongSecond);
    return (first + second) * (ROOM / std::max(1 + Vec2Dot(first, second), sharpest));
}

Vec2 PathKeepOff(const PathLayer& paths, uint32_t plane, const PathTrapezoid& trapezoid, const Vec2& point)
{
    const std::array corners = PathGetCorners(trapezoid);
    const auto isWall = [&](size_t side)
    {
        if (side % 2)
            return !PathGetDoor(paths, plane, trapezoid, side == 1 ? PATH_RIGHT : PATH_LEFT);
        const PathEdgeParts parts(paths.set, trapezoid, side == 0 ? PATH_TOP : PATH_BOTTOM);
        return std::ranges::none_of(
            parts, [&](const PathEdgePart& part)
            { return part.neighbour != PATH_NONE && part.left <= point.x && point.x <= part.right; });
    };
    Vec2 walls[2];
    for (size_t side = 0; side < 4; ++side)
    {
        const Vec2 along = corners[(side + 1) % 4] - corners[side];
        const float beside = Vec2Cross(point - corners[side], along);     // the distance, in lengths of the side
        if (along != Vec2() && beside * beside < ROOM * ROOM * Vec2LengthSquared(along) && isWall(side))
            walls[walls[0] != Vec2()] = along;
    }
    return point + PathGetOffCorner(walls[0], walls[1]);
}

// --- Search ---

namespace
{
// How much the place where one enters a trapezoid leans towards the goal, when the straight way to it doesn't go there.
constexpr float LEANING = 0.1f;

constexpr float Lean(float own, float goal)
{
    return (1 - LEANING) * own + LEANING * goal;
}

// A* over the trapezoids. It finds a good way, nearly the shortest one: each is entered at one place only.
//
// Between two steps, every trapezoid that this query has reached knows its parent, and the parents lead back to the start. Its
// cost is the length of that way, from one entry to the next. What is closed keeps its way. What isn't stands in the heap with
// its present estimate, and perhaps with earlier ones, which count for nothing once it is closed.
class Search
{
public:
    Search(PathLayer& paths, const Vec2& goal, float range)
        : m_paths(paths), m_goal(goal), m_range(range), m_query(BeginQuery(paths))
    {
        paths.open.clear();
        paths.reached.clear();
    }

    // Answers the goal's trapezoid, or another that holds its place; PATH_NONE when neither can be reached.
    uint32_t Run(const PathPos& start, uint32_t from, uint32_t to)
    {
        Enter(from, {.query = m_query, .plane = static_cast<uint16_t>(start.plane), .entry = start.Point()});
        while (!m_paths.open.empty())
        {
            const uint32_t trapezoid = Pop();
            PathLayer::SearchNode& node = m_paths.searchNodes[trapezoid];
            if (node.isClosed)
                continue;
            node.isClosed = true;
            if (trapezoid == to)
                return to;
            m_paths.reached.push_back(trapezoid);
            Expand(trapezoid, node);
        }
        const auto holdsGoal = [&](uint32_t trapezoid) { return PathPointInTrapezoid(m_goal, At(trapezoid)); };
        const auto found = std::ranges::find_if(m_paths.reached, holdsGoal);
        return found == m_paths.reached.end() ? PATH_NONE : *found;
    }

private:
    using Node = PathLayer::SearchNode;

    const PathTrapezoid& At(uint32_t trapezoid) const { return m_paths.set.trapezoids[trapezoid]; }

    static constexpr auto IsLater = [](const PathLayer::Open& a, const PathLayer::Open& b)
    { return a.estimate > b.estimate; };
    uint32_t Pop()
    {
        std::ranges::pop_heap(m_paths.open, IsLater);
        const uint32_t trapezoid = m_paths.open.back().trapezoid;
        m_paths.open.pop_back();
        return trapezoid;
    }
    void Enter(uint32_t trapezoid, const Node& node)
    {
        m_paths.searchNodes[trapezoid] = node;
        m_paths.open.push_back({node.estimate, trapezoid});
        std::ranges::push_heap(m_paths.open, IsLater);
    }

    void Expand(uint32_t number, const Node& node)
    {
        const PathTrapezoid& trapezoid = At(number);
        for (const uint32_t end : {PATH_TOP, PATH_BOTTOM})
            for (const uint32_t neighbour : trapezoid.neighbours[end])
                if (neighbour != PATH_NONE && !IsDone(neighbour))
                    Reach(neighbour, number, node, end == PATH_TOP ? PathLayer::ACROSS_TOP : PathLayer::ACROSS_BOTTOM,
                          node.plane,
                          CrossEdge(node.entry, PathGetOpening(trapezoid, end, At(neighbour)), trapezoid.y[end]));

        for (const uint32_t side : {PATH_LEFT, PATH_RIGHT})
        {
            const PathPortal* door = PathGetDoor(m_paths, node.plane, trapezoid, side);
            if (!door || door->sides & PATH_PORTAL_CLOSED)
                continue;
            for (const uint32_t beyond : FindBeside(trapezoid, PathGetBeyond(m_paths, *door)))
            {
                const PathStretch stretch = PathPortalEnds(trapezoid, side, At(beyond));
                if (!IsDone(beyond) && stretch.upper.y >= stretch.lower.y)
                    Reach(beyond, number, node, side == PATH_LEFT ? PathLayer::THROUGH_LEFT : PathLayer::THROUGH_RIGHT,
                          door->otherPlane, CrossDoor(node.entry, stretch));
            }
        }
    }

    // Of what lies behind a door the part beside a trapezoid: a long door may have thousands on both sides.
    std::span<const uint32_t> FindBeside(const PathTrapezoid& trapezoid, std::span<const uint32_t> behind) const
    {
        const float top = trapezoid.y[PATH_TOP] + PATH_DOOR_MARGIN,
                    bottom = trapezoid.y[PATH_BOTTOM] - PATH_DOOR_MARGIN;
        const auto first =
            std::ranges::partition_point(behind, [&](uint32_t other) { return At(other).y[PATH_BOTTOM] > top; });
        const auto end =
            std::partition_point(first, behind.end(), [&](uint32_t other) { return At(other).y[PATH_TOP] >= bottom; });
        return {first, end};
    }

    bool IsDone(uint32_t trapezoid) const
    {
        const Node& node = m_paths.searchNodes[trapezoid];
        return node.query == m_query && node.isClosed;
    }

    Vec2 CrossEdge(const Vec2& entry, const PathOpening& opening, float y) const
    {
        const auto within = [&](float x) { return std::max(opening.left, std::min(x, opening.right)); };
        const Vec2 way = m_goal - entry;
        const float place = way.y != 0 ? (y - entry.y) / way.y : -1;
        return {place >= 0 ? within(entry.x + place * way.x) : Lean(within(entry.x), within(m_goal.x)), y};
    }

    Vec2 CrossDoor(const Vec2& entry, const PathStretch& stretch) const
    {
        const Vec2 along = stretch.lower - stretch.upper;
        float place, distance;
        if (MathIntersectLines2d(stretch.upper, along, entry, m_goal - entry, place, distance) && place >= 0)
            return stretch.upper + std::min(place, 1.0f) * along;
        const auto nearest = [&](const Vec2& point)
        { return MathPointSegmentDistSqParam2d(point, stretch.upper, stretch.lower).place; };
        return stretch.upper + Lean(nearest(entry), nearest(m_goal)) * along;
    }

    void Reach(uint32_t trapezoid, uint32_t parent, const Node& from, PathLayer::Way way, uint32_t plane,
               const Vec2& entry)
    {
        const float cost = from.cost + std::sqrt(Vec2LengthSquared(entry - from.entry));
        if (!(cost < m_range))
            return;
        const float estimate = cost + DistanceToGoal(At(trapezoid));
        const Node& known = m_paths.searchNodes[trapezoid];
        if (known.query != m_query || estimate <= known.estimate)
            Enter(trapezoid, {m_query, static_cast<uint16_t>(plane), way, false, cost, estimate, entry, parent});
    }

    float DistanceToGoal(const PathTrapezoid& trapezoid) const
    {
        float best = INFINITE;
        for (const uint32_t end : {PATH_TOP, PATH_BOTTOM})
        {
            const auto& x = trapezoid.x[end];
            const Vec2 nearest = {std::clamp(m_goal.x, x[PATH_LEFT], x[PATH_RIGHT]), trapezoid.y[end]};
            best = std::min(best, Vec2LengthSquared(m_goal - nearest));
        }
        // At the goal's height a trapezoid may hold it.
        constexpr float lead = 0.01f;
        const bool isLevel = trapezoid.y[PATH_BOTTOM] <= m_goal.y && m_goal.y <= trapezoid.y[PATH_TOP];
        return std::sqrt(best) - (isLevel ? lead : 0);
    }

    PathLayer& m_paths;
    Vec2 m_goal;
    float m_range;
    uint32_t m_query;
};

// The trapezoids from the start to the one that was reached.
void CollectChain(PathLayer& paths, uint32_t last)
{
    paths.chain.clear();
    for (uint32_t at = last; at != PATH_NONE; at = paths.searchNodes[at].parent)
        paths.chain.push_back(at);
    std::ranges::reverse(paths.chain);
}
}

size_t PathSearch(PathLayer& paths, const PathPos& from, const PathPos& to, float range, std::span<PathPos> points)
{
    const uint32_t first = PathFindBufferTrapezoid(paths, from);
    if (first == PATH_NONE)
        return 0;
    const PathPos goal = PathSnap(paths, to);
    const uint32_t last = goal.node ? goal.node - 1 : PATH_NONE;
    if (last == first)
    {
        points[0] = goal;
        return 1;
    }

    const uint32_t reached = Search(paths, goal.Point(), range).Run(from, first, last);
    if (reached != PATH_NONE)
    {
        CollectChain(paths, reached);
        return PathCorridorWalk(paths, from, goal.Point(), points);
    }
    Vec2 direction = to.Point() - from.Point();
    Vec2NormalizeInPlace(direction);
    return PathDirTrace(paths, from, direction, range, PathTraceMode::STOP, points);
}
