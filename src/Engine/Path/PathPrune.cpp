// What is left of the trapezoids when all walls stand.
#include "Engine/Path/PathBuild.h"

#include <algorithm>

namespace
{
// How much of what lies above and below a flat trapezoid meets through it.
enum class Passage
{
    NONE,
    PART,
    WHOLE
};

// Beside a level wall a flat trapezoid is the way round it: without the flat one, what lies above and below would meet
// along the whole wall.
Passage FindPassage(const PathBuildTrapezoid& flat)
{
    const PathBuildTrapezoid* above = flat.ends[PATH_TOP].neighbours[0];
    const PathBuildTrapezoid* below = flat.ends[PATH_BOTTOM].neighbours[0];
    if (!above || !below)
        return Passage::WHOLE;
    const auto &from = above->ends[PATH_BOTTOM].x, &to = below->ends[PATH_TOP].x;
    const auto &top = flat.ends[PATH_TOP].x, &bottom = flat.ends[PATH_BOTTOM].x;
    const double left = std::max(from[PATH_LEFT], to[PATH_LEFT]), right = std::min(from[PATH_RIGHT], to[PATH_RIGHT]);
    const double ownLeft = std::max({left, top[PATH_LEFT], bottom[PATH_LEFT]}),
                 ownRight = std::min({right, top[PATH_RIGHT], bottom[PATH_RIGHT]});
    if (ownLeft - left <= PATH_BUILD_TOLERANCE && right - ownRight <= PATH_BUILD_TOLERANCE)
        return Passage::WHOLE;
    return ownRight - ownLeft > PATH_BUILD_TOLERANCE ? Passage::PART : Passage::NONE;
}
}

bool PathBuild::Prune(std::span<const PathBuildPoint> points)
{
    while (RemoveFlat())
        if (!DeleteFreed())
            return false;

    std::vector<PathBuildTrapezoid*> open;
    const auto reach = [&](PathBuildTrapezoid* trapezoid)
    {
        if (trapezoid && !std::exchange(trapezoid->isReached, true))
            open.push_back(trapezoid);
    };
    for (const PathBuildPoint& point : points)
        reach(Locate(point.position));
    while (!open.empty())
    {
        const PathBuildTrapezoid& trapezoid = *open.back();
        open.pop_back();
        for (const PathBuildTrapezoid::End& end : trapezoid.ends)
            std::ranges::for_each(end.neighbours, reach);
    }

    CutUselessNodes();
    for (PathBuildTrapezoid& trapezoid : m_trapezoids)
        if (!trapezoid.isReached)
            Free(trapezoid);
    return DeleteFreed() && m_root->isUseful;
}

bool PathBuild::IsFlat(const PathBuildTrapezoid& trapezoid) const
{
    const auto isDoor = [&](uint32_t piece)
    { return piece != PATH_NO_PIECE && m_pieces[piece].portal != PATH_NO_PORTAL; };
    return trapezoid.Top() == trapezoid.Bottom() && !trapezoid.ends[PATH_TOP].neighbours[1] &&
           !trapezoid.ends[PATH_BOTTOM].neighbours[1] && std::ranges::none_of(trapezoid.pieces, isDoor) &&
           FindPassage(trapezoid) != Passage::PART;
}

// Takes out trapezoids without height. False when there was none; else more may have become such.
bool PathBuild::RemoveFlat()
{
    std::vector<PathBuildTrapezoid*> found;
    ForEachNode(
        [&](PathBuildNode& node)
        {
            for (const uint32_t i : {0, 1})
            {
                PathBuildNode*& child = node.children[i];
                if (!child || child->kind != PathNodeKind::LEAF || !IsFlat(*child->trapezoid))
                    continue;
                if (std::exchange(child->visit, m_visit) != m_visit)
                    found.push_back(child->trapezoid);
                child = node.kind == PathNodeKind::SPLIT
                            ? LeafBeyond(*child->trapezoid, i == 0 ? PATH_BOTTOM : PATH_TOP)
                            : nullptr;
            }
        });
    for (PathBuildTrapezoid* flat : found)
    {
        PathBuildTrapezoid* above = flat->ends[PATH_TOP].neighbours[0];
        PathBuildTrapezoid* below = flat->ends[PATH_BOTTOM].neighbours[0];
        const bool isClosed = FindPassage(*flat) == Passage::NONE;
        if (above)
            above->ends[PATH_BOTTOM].Replace(flat, isClosed ? nullptr : below);
        if (below)
            below->ends[PATH_TOP].Replace(flat, isClosed ? nullptr : above);
        Free(*flat);
    }
    return !found.empty();
}

// The next one with a height, if there is any.
PathBuildNode* PathBuild::LeafBeyond(const PathBuildTrapezoid& flat, PathEnd way) const
{
    const PathBuildTrapezoid* trapezoid = &flat;
    for (size_t i = 0; trapezoid && i <= m_trapezoidCount; ++i)
    {
        if (!IsFlat(*trapezoid))
            return trapezoid->leaf;
        trapezoid = trapezoid->ends[way].neighbours[0];
    }
    return nullptr;
}

// Cuts off all nodes that lead to no ground.
void PathBuild::CutUselessNodes()
{
    ++m_visit;
    std::vector<PathBuildNode*> open = {m_root};
    while (!open.empty())
    {
        PathBuildNode& node = *open.back();
        if (node.kind != PathNodeKind::LEAF && std::exchange(node.visit, m_visit) != m_visit)
        {
            // What lies below it comes first.
            for (PathBuildNode* child : node.children)
                if (child)
                    open.push_back(child);
            continue;
        }
        open.pop_back();
        if (node.kind == PathNodeKind::LEAF)
        {
            node.isUseful = node.trapezoid->isReached;
            continue;
        }
        for (PathBuildNode*& child : node.children)
            if (child && !child->isUseful)
                child = nullptr;
        node.isUseful = node.children[0] || node.children[1];
    }
}
