// Binary space partitioning: a tree of all walls, each with what lies to its right and to its left. A wall that reaches several
// empty places stands whole in each of them, so every wall that a new one can meet lies on the way to where that goes.
#include "Engine/Path/PathBuild.h"

#include <algorithm>
#include <bit>

namespace
{
// Usually a wall stands in three places. Where long walls all cross each other the tree would outgrow any memory: then a
// plain list serves.
constexpr size_t MOST_PLACES = 32;     // of a wall, on average
constexpr size_t FREE_NODES = 4096;
}

size_t PathBsp::SameEnds::operator()(const PathBuildSegment& wall) const
{
    uint64_t hash = 0;
    for (const double place : {wall.upper.x, wall.upper.y, wall.lower.x, wall.lower.y})
        hash = HashByValue::Hash(hash ^ std::bit_cast<uint64_t>(place));
    return hash;
}

std::span<const PathCut> PathBsp::Insert(const PathBuildSegment& wall)
{
    if (m_whole.contains(wall))
        return {};
    m_cuts.assign({{0, true}, {1, true}});
    m_covered.clear();
    m_places.clear();
    Visit(wall);
    FinishCuts();
    if (!m_cuts.empty())
        Add(wall.Part(m_cuts.front().place, m_cuts.back().place));
    if (m_cuts.empty() || (m_cuts.front().place == 0 && m_cuts.back().place == 1))
        m_whole.insert(wall);
    return m_cuts;
}

// Finds the cuts, and where the new wall goes.
void PathBsp::Visit(const PathBuildSegment& wall)
{
    if (m_nodes.empty())
    {
        for (const PathBuildSegment& other : m_walls)
            CutBy(wall, other);
        return;
    }
    m_stack.push_back(0);
    while (!m_stack.empty())
    {
        const uint32_t node = m_stack.back();
        m_stack.pop_back();
        const PathBuildSegment& other = m_walls[m_nodes[node].wall];

        const bool isCrossed = CutBy(wall, other);
        const double start = other.Side(wall.upper);
        const double end = other.Side(wall.lower);
        if (isCrossed || !(start < 0 && end < 0))
            Descend(node, 0);
        if (isCrossed || !(start > 0 && end > 0))
            Descend(node, 1);
    }
}

void PathBsp::Descend(uint32_t node, uint32_t child)
{
    if (const uint32_t next = m_nodes[node].children[child]; next != PATH_NONE)
        m_stack.push_back(next);
    else
        m_places.push_back({node, child});
}

void PathBsp::Add(const PathBuildSegment& wall)
{
    const auto index = static_cast<uint32_t>(m_walls.size());
    m_walls.push_back(wall);
    if (index == 0)
        m_nodes.push_back({index});
    for (const Place& place : m_places)
    {
        m_nodes[place.node].children[place.child] = static_cast<uint32_t>(m_nodes.size());
        m_nodes.push_back({index});
    }
    if (m_nodes.size() > FREE_NODES + MOST_PLACES * m_walls.size())
        m_nodes = {};
}

// True when the new wall crosses the other's line between its own ends.
bool PathBsp::CutBy(const PathBuildSegment& wall, const PathBuildSegment& other)
{
    ++m_compared;
    const double across = other.along.y * wall.along.x - other.along.x * wall.along.y;
    if (across == 0)
    {
        if (wall.Side(other.lower) == 0)
            CutByCollinear(wall, other);
        return false;
    }

    // Most walls end before the line, and need no division.
    const double start = other.Side(wall.upper);
    if (start != 0 && (start > 0) != (across > 0))
        return false;
    if (std::abs(start) > std::abs(across))
        return false;

    const double place = start / across;
    const double otherPlace = wall.Side(other.upper) / -across;
    const bool isVertex = otherPlace == 0 || otherPlace == 1;
    if (place == 0 || place == 1)
    {
        if (isVertex)
            m_cuts[place == 1].isNewVertex = false;
        return false;
    }
    if (otherPlace >= 0 && otherPlace <= 1)
        m_cuts.push_back({place, !isVertex});
    return true;
}

void PathBsp::CutByCollinear(const PathBuildSegment& wall, const PathBuildSegment& other)
{
    if (wall.upper == other.upper || wall.upper == other.lower)
        m_cuts[0].isNewVertex = false;
    if (wall.lower == other.upper || wall.lower == other.lower)
        m_cuts[1].isNewVertex = false;

    const double PathVertex::*const axis =
        std::abs(wall.along.y) >= std::abs(wall.along.x) ? &PathVertex::y : &PathVertex::x;
    const double first = (other.upper.*axis - wall.upper.*axis) / wall.along.*axis;
    const double second = (other.lower.*axis - wall.upper.*axis) / wall.along.*axis;
    const Range shared = {std::min(first, second), std::max(first, second)};
    for (const double place : {shared.low, shared.high})
        if (place > 0 && place < 1)
            m_cuts.push_back({place, false});
    if (shared.high > 0 && shared.low < 1)
        Cover(shared);
}

// Joins it with all that it touches.
void PathBsp::Cover(Range range)
{
    std::erase_if(m_covered,
                  [&](const Range& other)
                  {
                      if (other.high < range.low || other.low > range.high)
                          return false;
                      range = {std::min(range.low, other.low), std::max(range.high, other.high)};
                      return true;
                  });
    m_covered.push_back(range);
}

void PathBsp::FinishCuts()
{
    const auto isCovered = [&](auto&& covers) { return std::ranges::any_of(m_covered, covers); };
    if (isCovered([](const Range& range) { return range.low <= 0 && range.high >= 1; }))
    {
        m_cuts.clear();
        return;
    }

    std::ranges::sort(m_cuts, {}, &PathCut::place);
    size_t kept = 0;
    for (const PathCut& cut : m_cuts)
    {
        if (isCovered([&](const Range& range) { return range.low < cut.place && cut.place < range.high; }))
            continue;
        if (kept > 0 && m_cuts[kept - 1].place == cut.place)
            m_cuts[kept - 1].isNewVertex &= cut.isNewVertex;
        else
            m_cuts[kept++] = cut;
    }
    m_cuts.resize(kept);

    for (size_t i = 0; i + 1 < kept; ++i)
        m_cuts[i].isRepeated = isCovered([&](const Range& range)
                                         { return range.low <= m_cuts[i].place && m_cuts[i + 1].place <= range.high; });
}
