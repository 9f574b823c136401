// A trapezoidal decomposition, by randomized incremental construction.
//
// Walls are put in one after the other. Each is cut where it meets earlier ones, and each piece cuts the trapezoids that
// it runs through into a left and a right half. What a piece leaves alike above and below a vertex is joined again.
//
// Between two pieces, the trapezoids cover the whole plane, and none lies over another. Neighbours across an edge know each other,
// at most two on each end, and the nodes lead from the root to the trapezoid of any point. The order of the walls decides how
// many nodes that takes, so it was mixed before.
#include "Engine/Path/PathBuild.h"

#include "Base/rtl/Random.h"

#include <algorithm>
#include <optional>

namespace
{
// Vertices are kept in hundredths, in 32 bits.
constexpr double MOST_COORDINATE = 2e7;

// Cuts of one wall at the same height may differ by as much.
constexpr double ROUNDING = 1e-9;

// An end of a piece is looked for from a little way along it: many walls may meet at the end itself.
constexpr double NEAR_END = 0.1;

constexpr PathEnd Opposite(PathEnd end)
{
    return end == PATH_TOP ? PATH_BOTTOM : PATH_TOP;
}

bool IsPossible(const PathVertex& vertex)
{
    return std::abs(vertex.x) < MOST_COORDINATE && std::abs(vertex.y) < MOST_COORDINATE;
}

bool IsHorizontal(const PathBuildSegment& segment)
{
    return std::abs(segment.lower.y - segment.upper.y) <= PATH_BUILD_TOLERANCE;
}

// Where a segment that isn't horizontal passes a height.
double XAt(const PathBuildSegment& segment, double y)
{
    if (y == segment.upper.y)
        return segment.upper.x;
    if (y == segment.lower.y)
        return segment.lower.x;
    return segment.upper.x + (y - segment.upper.y) * segment.along.x / segment.along.y;
}

bool IsWide(const PathBuildTrapezoid::End& end)
{
    return std::abs(end.x[PATH_RIGHT] - end.x[PATH_LEFT]) > PATH_BUILD_TOLERANCE;
}

// Whether a piece enters a trapezoid through its upper edge, or leaves it through the lower one.
bool Crosses(const PathBuildSegment& piece, const PathBuildTrapezoid& trapezoid, PathEnd end)
{
    if (IsHorizontal(piece))
        return false;
    const PathBuildTrapezoid::End& edge = trapezoid.ends[end];
    const PathVertex& vertex = edge.vertex;
    if (end == PATH_BOTTOM)
    {
        if (!PathIsAbove(piece.upper, vertex) || !PathIsAbove(vertex, piece.lower))
            return false;
    }
    else
    {
        // Which end is compared with which coordinate decides where pieces go that begin or end at this height.
        const bool isLowerApart = std::abs(piece.lower.y - vertex.y) > PATH_BUILD_TOLERANCE;
        const bool isUpperApart = std::abs(piece.upper.y - vertex.y) > PATH_BUILD_TOLERANCE;
        if (!(isLowerApart ? piece.upper.y >= vertex.y : piece.lower.x < vertex.x) ||
            !(isUpperApart ? piece.lower.y <= vertex.y + ROUNDING : piece.lower.x > vertex.x))
            return false;
    }
    const double x = XAt(piece, vertex.y);
    return x <= edge.x[PATH_RIGHT] + PATH_BUILD_TOLERANCE && x >= edge.x[PATH_LEFT] - PATH_BUILD_TOLERANCE;
}
}

PathBuildSegment PathBuildSegment::Between(const PathVertex& a, const PathVertex& b, uint16_t plane)
{
    const bool isDown = a.y > b.y || (a.y == b.y && a.x > b.x);
    PathBuildSegment segment{.upper = isDown ? a : b, .lower = isDown ? b : a, .plane = plane};
    segment.along = {segment.lower.x - segment.upper.x, segment.lower.y - segment.upper.y};
    return segment;
}

PathBuildSegment PathBuildSegment::Part(double from, double to) const
{
    PathBuildSegment part = *this;
    part.upper = At(from);
    part.lower = At(to);
    part.along = {part.lower.x - part.upper.x, part.lower.y - part.upper.y};
    return part;
}

void PathShuffle(std::span<PathBuildSegment> walls, uint32_t seed)
{
    RandomMinStd random;
    RandomMinStdSeed(random, seed);
    for (size_t i = walls.size(); i-- > 0;)
        std::swap(walls[i], walls[RandomMinStdNext(random) % walls.size()]);
}

// --- Trapezoids ---

void PathBuildTrapezoid::End::Replace(const PathBuildTrapezoid* old, PathBuildTrapezoid* with)
{
    auto& [first, second] = neighbours;
    if (first == old)
        first = with;
    if (second == old)
        second = with;
    if (!first)
        std::swap(first, second);
    if (first == second)
        second = nullptr;
}

PathBuildTrapezoid& PathBuild::Create()
{
    PathBuildTrapezoid& trapezoid = *m_trapezoidPool.New();
    trapezoid.leaf = m_nodePool.New();
    trapezoid.leaf->trapezoid = &trapezoid;
    m_trapezoids.Append(trapezoid);
    ++m_trapezoidCount;
    ++m_effort.created;
    return trapezoid;
}

// Its leaf stays: it may have become another node.
void PathBuild::Free(PathBuildTrapezoid& trapezoid)
{
    m_freed.Append(trapezoid);
    --m_trapezoidCount;
}

// False when a neighbour still leads to one: where walls nearly meet, three may lie behind an edge, which knows only two.
bool PathBuild::DeleteFreed()
{
    for (PathBuildTrapezoid& trapezoid : m_freed)
        for (PathBuildTrapezoid::End& end : trapezoid.ends)
            std::ranges::fill(end.neighbours, nullptr);
    for (PathBuildTrapezoid& trapezoid : m_freed)
    {
        if (trapezoid.linked)
            return false;
        m_trapezoidPool.Delete(&trapezoid);
    }
    return true;
}

void PathBuild::FindSides(PathBuildTrapezoid& trapezoid) const
{
    constexpr double INFINITE = std::numeric_limits<double>::infinity();
    for (const PathSide side : {PATH_LEFT, PATH_RIGHT})
    {
        const uint32_t piece = trapezoid.pieces[side];
        for (PathBuildTrapezoid::End& end : trapezoid.ends)
            if (piece == PATH_NO_PIECE)
                end.x[side] = side == PATH_LEFT ? -INFINITE : INFINITE;
            else
                end.x[side] = IsHorizontal(m_pieces[piece]) ? end.vertex.x : XAt(m_pieces[piece], end.vertex.y);
    }
}

PathBuildTrapezoid* PathBuild::Locate(const PathVertex& point) const
{
    const PathBuildNode* node = m_root;
    while (node && node->kind != PathNodeKind::LEAF)
    {
        const PathVertex& vertex = node->wall.upper;
        const bool isSecond = node->kind == PathNodeKind::LINE
                                  ? node->wall.Side(point) > 0
                                  : !(point.y > vertex.y || (point.y == vertex.y && point.x >= vertex.x));
        node = node->children[isSecond];
        ++m_effort.steps;
    }
    return node ? node->trapezoid : nullptr;
}

std::array<PathBuildTrapezoid*, 2> PathBuild::SplitAt(const PathVertex& point, PathBuildTrapezoid& old)
{
    std::array<PathBuildTrapezoid*, 2> parts;
    for (const PathEnd end : {PATH_TOP, PATH_BOTTOM})
    {
        PathBuildTrapezoid& part = Create();
        part.ends[end] = old.ends[end];
        part.ends[Opposite(end)].vertex = point;
        std::ranges::copy(old.pieces, part.pieces);
        std::ranges::copy(old.portals, part.portals);
        FindSides(part);
        for (PathBuildTrapezoid* neighbour : part.ends[end].neighbours)
            if (neighbour)
                neighbour->ends[Opposite(end)].Replace(&old, &part);
        parts[end] = &part;
    }
    parts[PATH_TOP]->ends[PATH_BOTTOM].neighbours[0] = parts[PATH_BOTTOM];
    parts[PATH_BOTTOM]->ends[PATH_TOP].neighbours[0] = parts[PATH_TOP];

    PathBuildNode& node = *old.leaf;
    node.kind = PathNodeKind::SPLIT;
    node.wall.upper = point;
    node.children[0] = parts[PATH_TOP]->leaf;
    node.children[1] = parts[PATH_BOTTOM]->leaf;
    node.trapezoid = nullptr;
    Free(old);
    return parts;
}

// --- Walls ---

bool PathBuild::AddWalls(std::span<const PathBuildSegment> walls, Repeats repeats, MsProgress& progress)
{
    constexpr double INFINITE = std::numeric_limits<double>::infinity();
    PathBuildTrapezoid& all = Create();
    all.ends[PATH_TOP].vertex = {INFINITE, INFINITE};
    all.ends[PATH_BOTTOM].vertex = {-INFINITE, -INFINITE};
    FindSides(all);
    m_root = all.leaf;
    m_effort.walls += walls.size();

    PathBsp earlier;
    size_t done = 0;
    for (const PathBuildSegment& wall : walls)
    {
        if (!IsPossible(wall.upper) || !IsPossible(wall.lower) || !AddWall(wall, earlier.Insert(wall), repeats))
            return false;
        m_effort.steps += earlier.TakeCompared();
        if (m_effort.IsTooMuch())
            return false;
        progress.MoveTo(static_cast<float>(++done) / static_cast<float>(walls.size()));
    }
    return true;
}

bool PathBuild::AddWall(const PathBuildSegment& wall, std::span<const PathCut> cuts, Repeats repeats)
{
    if (cuts.size() < 2)
        return true;
    for (const PathCut& cut : cuts)
        if (cut.isNewVertex)
            AddVertex(wall.At(cut.place));

    const PathBuildSegment trimmed = wall.Part(cuts.front().place, cuts.back().place);
    for (size_t i = 0; i + 1 < cuts.size(); ++i)
    {
        if (cuts[i].isRepeated && repeats == Repeats::SKIP)
            continue;
        m_pieces.push_back(wall.Part(cuts[i].place, cuts[i + 1].place));
        if (m_pieces.back().upper != m_pieces.back().lower && !AddPiece(trimmed))
            return false;
    }
    return true;
}

// The newest piece; it belongs to that wall.
bool PathBuild::AddPiece(const PathBuildSegment& wall)
{
    const PathBuildSegment& piece = m_pieces.back();
    PathBuildTrapezoid* first = Reach(piece, PATH_TOP);
    if (!first)
        return false;
    if (first->ends[PATH_TOP].vertex != piece.upper)
        SplitAt(piece.upper, *first);

    PathBuildTrapezoid* last = Reach(piece, PATH_BOTTOM);
    if (!last)
        return false;
    if (last->ends[PATH_BOTTOM].vertex != piece.lower)
        last = SplitAt(piece.lower, *last)[PATH_TOP];
    if (!DeleteFreed() || !CutThrough(*last))
        return false;
    MergeAndReplace(wall);
    return DeleteFreed();
}

// The trapezoid in which a piece begins, or ends.
PathBuildTrapezoid* PathBuild::Reach(const PathBuildSegment& piece, PathEnd way) const
{
    const PathVertex inside = way == PATH_TOP ? piece.At(NEAR_END)
                                              : PathVertex{piece.lower.x - NEAR_END * piece.along.x,
                                                           piece.lower.y - NEAR_END * piece.along.y};
    PathBuildTrapezoid* trapezoid = Locate(inside);
    for (size_t i = 0; trapezoid && i < m_trapezoidCount; ++i)
    {
        PathBuildTrapezoid* next = Next(*trapezoid, piece, way);
        if (!next || !(way == PATH_TOP ? PathIsAbove(piece.upper, next->ends[PATH_BOTTOM].vertex)
                                       : PathIsAbove(next->ends[PATH_TOP].vertex, piece.lower)))
            return trapezoid;
        trapezoid = next;
    }
    return nullptr;
}

// The neighbour that a piece goes on to; null when there is none.
PathBuildTrapezoid* PathBuild::Next(const PathBuildTrapezoid& from, const PathBuildSegment& piece, PathEnd way) const
{
    const auto holdsUpper = [&](const PathBuildTrapezoid& trapezoid)
    {
        return piece.upper.y < trapezoid.Top() && !PathIsAbove(trapezoid.ends[PATH_BOTTOM].vertex, piece.upper) &&
               (trapezoid.pieces[PATH_LEFT] == PATH_NO_PIECE ||
                m_pieces[trapezoid.pieces[PATH_LEFT]].Side(piece.upper) >= 0) &&
               (trapezoid.pieces[PATH_RIGHT] == PATH_NO_PIECE ||
                m_pieces[trapezoid.pieces[PATH_RIGHT]].Side(piece.upper) <= 0);
    };
    const std::span<const PathBuildLink> neighbours = from.ends[way].neighbours;
    for (const PathEnd end : {Opposite(way), way})
        for (PathBuildTrapezoid* neighbour : neighbours)
            if (neighbour && Crosses(piece, *neighbour, end))
                return neighbour;
    for (PathBuildTrapezoid* neighbour : neighbours)
        if (neighbour && holdsUpper(*neighbour))
            return neighbour;
    return nullptr;
}

// Cuts the trapezoids from the one where the newest piece ends up to the one where it begins.
bool PathBuild::CutThrough(PathBuildTrapezoid& last)
{
    const auto piece = static_cast<uint32_t>(m_pieces.size() - 1);
    const PathBuildSegment& segment = m_pieces.back();
    const size_t most = m_trapezoidCount;
    m_chain.clear();
    for (PathBuildTrapezoid* old = &last;;)
    {
        Cut cut{old, {&Create(), &Create()}};
        for (const PathSide side : {PATH_LEFT, PATH_RIGHT})
        {
            PathBuildTrapezoid& half = *cut.halves[side];
            half.pieces[side] = old->pieces[side];
            half.pieces[1 - side] = piece;
            for (const PathEnd end : {PATH_TOP, PATH_BOTTOM})
                half.ends[end].vertex = old->ends[end].vertex;
            FindSides(half);
        }
        m_chain.push_back(cut);

        const PathVertex& top = old->ends[PATH_TOP].vertex;
        if (std::abs(top.y - segment.upper.y) <= PATH_BUILD_TOLERANCE && top.x >= segment.upper.x)
            break;
        const auto& [first, second] = old->ends[PATH_TOP].neighbours;
        if (!first || m_chain.size() == most)
            return false;
        old = !second || Crosses(segment, *first, PATH_BOTTOM) ? first : second;
    }

    for (size_t i = 0; i + 1 < m_chain.size(); ++i)
        if (!LinkBetween(m_chain[i], m_chain[i + 1], PATH_TOP) || !LinkBetween(m_chain[i + 1], m_chain[i], PATH_BOTTOM))
            return false;
    return LinkEnd(m_chain.back(), PATH_TOP) && LinkEnd(m_chain.front(), PATH_BOTTOM);
}

// Links the halves of one trapezoid to those of the next. What lies beside that next one has one half to itself.
bool PathBuild::LinkBetween(const Cut& from, const Cut& to, PathEnd way)
{
    const auto& [first, second] = from.old->ends[way].neighbours;
    auto& left = from.halves[PATH_LEFT]->ends[way].neighbours;
    auto& right = from.halves[PATH_RIGHT]->ends[way].neighbours;
    if (to.old == first)
    {
        left[0] = to.halves[PATH_LEFT];
        right[0] = to.halves[PATH_RIGHT];
        right[1] = second;
        if (second)
            second->ends[Opposite(way)].neighbours[0] = from.halves[PATH_RIGHT];
        return true;
    }
    if (to.old != second)
        return false;
    left[0] = first;
    left[1] = to.halves[PATH_LEFT];
    right[0] = to.halves[PATH_RIGHT];
    first->ends[Opposite(way)].neighbours[0] = from.halves[PATH_LEFT];
    return true;
}

// Links the halves where the piece begins or ends. One that is pointed there has no neighbour behind the point.
bool PathBuild::LinkEnd(const Cut& cut, PathEnd way)
{
    const auto& [first, second] = cut.old->ends[way].neighbours;
    PathBuildTrapezoid* left = cut.halves[PATH_LEFT];
    PathBuildTrapezoid* right = cut.halves[PATH_RIGHT];
    auto& behindLeft = left->ends[way].neighbours;
    auto& behindRight = right->ends[way].neighbours;
    if (!IsWide(left->ends[way]))
        left = nullptr;
    if (!IsWide(right->ends[way]))
        right = nullptr;
    if (left && right)
    {
        behindLeft[0] = first;
        behindRight[0] = second ? second : first;
    }
    else if (left || right)
        std::ranges::copy(cut.old->ends[way].neighbours, left ? behindLeft : behindRight);

    // And back.
    if (second)
    {
        for (PathBuildTrapezoid* neighbour : behindLeft)
            if (neighbour)
                neighbour->ends[Opposite(way)].neighbours[0] = cut.halves[PATH_LEFT];
        for (PathBuildTrapezoid* neighbour : behindRight)
            if (neighbour)
                neighbour->ends[Opposite(way)].neighbours[0] = cut.halves[PATH_RIGHT];
        return true;
    }
    if (!first)
        return true;
    auto& back = first->ends[Opposite(way)].neighbours;
    if (back[0] == cut.old && !back[1])
    {
        back[0] = left ? left : right;
        back[1] = left ? right : nullptr;
    }
    else if (back[0] == cut.old)
        back[0] = left ? PathBuildLink(left) : std::exchange(back[1], nullptr);
    else if (back[1] == cut.old)
        back[1] = right;
    else
        return false;
    return true;
}

// Joins the halves that have the same walls on both sides, and puts the wall into the search in place of what was cut.
void PathBuild::MergeAndReplace(const PathBuildSegment& wall)
{
    PathBuildTrapezoid* current[2] = {};
    for (const Cut& cut : m_chain)
    {
        PathBuildNode& node = *cut.old->leaf;
        node.kind = PathNodeKind::LINE;
        node.wall = wall;
        node.trapezoid = nullptr;
        for (const PathSide side : {PATH_LEFT, PATH_RIGHT})
        {
            PathBuildTrapezoid*& lower = current[side];
            PathBuildTrapezoid& upper = *cut.halves[side];
            if (lower && std::ranges::equal(lower->pieces, upper.pieces))
                Merge(*lower, upper);
            else
                lower = &upper;
            node.children[side] = lower->leaf;
        }
        Free(*cut.old);
    }
}

// The lower one stays, since the search leads to it already.
void PathBuild::Merge(PathBuildTrapezoid& lower, PathBuildTrapezoid& upper)
{
    lower.ends[PATH_TOP] = upper.ends[PATH_TOP];
    for (PathBuildTrapezoid* neighbour : lower.ends[PATH_TOP].neighbours)
        if (neighbour)
            neighbour->ends[PATH_BOTTOM].Replace(&upper, &lower);
    m_nodePool.Delete(upper.leaf);
    Free(upper);
}

// Two that are equal in hundredths are the same.
uint32_t PathBuild::AddVertex(const PathVertex& vertex)
{
    const auto x = static_cast<int32_t>(vertex.x * 100);
    const auto y = static_cast<int32_t>(vertex.y * 100);
    const uint64_t key = uint64_t{static_cast<uint32_t>(x)} << 32 | static_cast<uint32_t>(y);
    if (const Vertex* known = m_vertices.Find(key))
        return known->index;

    const Vec2 stored = {static_cast<float>(x * 0.01), static_cast<float>(y * 0.01)};
    Vertex& added = *m_vertexPool.New(key, static_cast<uint32_t>(m_vertices.Count()), stored);
    m_vertices.Insert(added);
    return added.index;
}

// --- The build as a whole ---

namespace
{
// Where many walls meet within little room, they may fit together in one order and not in another.
constexpr uint32_t MOST_SHUFFLES = 8;

bool Finish(const PathBuildPlane& plane, PathBuild& build, PathPortalLinks& links, ByteWriter& out)
{
    return build.Prune(plane.points) && build.MakePortals(plane.plane, plane.portals, links) &&
           build.Write(plane.points, out);
}
}

bool PathBuildMap(const PathBuildPlane& plane, PathPortalLinks& links, PathBuildEffort& effort, MsProgress& progress,
                  ByteWriter& out)
{
    // What was tried first stays first: it decides the bytes.
    std::optional<PathBuild> build;
    progress.Push(0.8f);
    const bool isBuilt = build.emplace(effort).AddWalls(plane.segments, PathBuild::Repeats::KEEP, progress);
    progress.Pop();
    if (isBuilt)
        return Finish(plane, *build, links, out);

    // The progress was at its end once.
    MsProgress again([&](float) { progress.Tell(); });
    const PathPortalLinks earlier = links;
    std::vector<PathBuildSegment> walls;
    for (uint32_t seed = 0; seed <= MOST_SHUFFLES && !effort.IsTooMuch(); ++seed)
    {
        walls.assign(plane.segments.begin(), plane.segments.end());
        if (seed > 0)
            PathShuffle(walls, seed);
        links = earlier;
        if (build.emplace(effort).AddWalls(walls, PathBuild::Repeats::SKIP, again) && Finish(plane, *build, links, out))
            return true;
    }
    return false;
}
