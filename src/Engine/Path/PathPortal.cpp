// Doors in walls. One to another plane has ground on one side only; one within a plane has it on both, and becomes two
// doors, each the way to the other.
#include "Engine/Path/PathBuild.h"

#include "Base/rtl/Log.h"

#include <algorithm>

bool PathBuild::MakePortals(uint16_t plane, std::span<const PathPortalSource> portals, PathPortalLinks& links)
{
    for (const PathPortalSource& source : portals)
        m_portals.push_back({source});
    for (PathBuildTrapezoid& trapezoid : m_trapezoids)
        for (const PathSide side : {PATH_LEFT, PATH_RIGHT})
            if (const uint32_t piece = trapezoid.pieces[side]; piece != PATH_NO_PIECE)
                trapezoid.portals[side] = m_pieces[piece].portal;
    if (plane != 0)
        CutToLinks(links);
    if (!DeleteFreed())
        return false;

    for (PathBuildTrapezoid& trapezoid : m_trapezoids)
        for (const PathSide side : {PATH_LEFT, PATH_RIGHT})
            if (const uint16_t portal = trapezoid.portals[side]; portal != PATH_NO_PORTAL)
                m_portals[portal].trapezoids[side].push_back(&trapezoid);
    for (size_t i = 0; i < m_portals.size(); ++i)
    {
        if (!m_portals[i].trapezoids[PATH_LEFT].empty() && !m_portals[i].trapezoids[PATH_RIGHT].empty() &&
            !Divide(i, plane))
            return false;
        Collect(m_portals[i], plane, links);
    }
    return true;
}

// Where an earlier plane has no ground at a door, there is a wall.
void PathBuild::CutToLinks(const PathPortalLinks& links)
{
    PathBuildTrapezoid* next;
    for (PathBuildTrapezoid* trapezoid = m_trapezoids.First(); trapezoid; trapezoid = next)
    {
        // One that is split is gone, and its parts stand at the end.
        const size_t count = m_trapezoidCount;
        PathBuildTrapezoid* before = m_trapezoids.Prev(*trapezoid);
        PathBuildTrapezoid* rest = trapezoid;
        for (const PathSide side : {PATH_LEFT, PATH_RIGHT})
            rest = CutToLink(rest, side, links);
        if (m_trapezoidCount == count)
            next = m_trapezoids.Next(*trapezoid);
        else
            next = before ? m_trapezoids.Next(*before) : m_trapezoids.First();
    }
}

// Answers the part that lies along the door.
PathBuildTrapezoid* PathBuild::CutToLink(PathBuildTrapezoid* trapezoid, PathSide side, const PathPortalLinks& links)
{
    const uint16_t portal = trapezoid->portals[side];
    if (portal == PATH_NO_PORTAL)
        return trapezoid;
    const PathPortalSource& source = m_portals[portal].source;
    const auto found = links.find({source.otherPlane, source.id});
    if (found == links.end())
        return trapezoid;

    const PathPortalLink& link = found->second;
    const double top = std::min(link.upper.y, trapezoid->Top());
    const double bottom = std::max(link.lower.y, trapezoid->Bottom());
    if (top < bottom)
    {
        trapezoid->portals[side] = PATH_NO_PORTAL;
        return trapezoid;
    }
    const auto split = [&](const PathVertex& point, PathEnd beyond)
    {
        AddVertex(point);
        const std::array<PathBuildTrapezoid*, 2> parts = SplitAt(point, *trapezoid);
        parts[beyond]->portals[side] = PATH_NO_PORTAL;
        trapezoid = parts[beyond == PATH_TOP ? PATH_BOTTOM : PATH_TOP];
    };
    if (top != trapezoid->Top())
        split(link.upper, PATH_TOP);
    if (bottom != trapezoid->Bottom())
        split(link.lower, PATH_BOTTOM);
    return trapezoid;
}

// Makes two doors of one with ground on both sides. The new one serves what lies to its right.
bool PathBuild::Divide(size_t portal, uint16_t plane)
{
    const PathPortalSource& source = m_portals[portal].source;
    if (source.otherPlane != plane)
    {
        const PathBuildTrapezoid& right = *m_portals[portal].trapezoids[PATH_LEFT].back();
        LogPrint(LOG_FAILURE, "Failure: Dual-sided portal singleton at (%f, %f)", right.ends[PATH_TOP].x[PATH_LEFT],
                 right.Top());
        return false;
    }
    if (m_portals.size() >= PATH_NO_PORTAL)
        return false;

    const auto index = static_cast<uint16_t>(m_portals.size());
    Portal right = {source};
    std::swap(right.trapezoids[PATH_LEFT], m_portals[portal].trapezoids[PATH_LEFT]);
    for (PathBuildTrapezoid* trapezoid : right.trapezoids[PATH_LEFT])
        trapezoid->portals[PATH_LEFT] = index;
    const uint32_t ways = source.sides & (PATH_PORTAL_SIDE_A | PATH_PORTAL_SIDE_B);
    if (ways == PATH_PORTAL_SIDE_A)
        right.source.sides = PATH_PORTAL_CLOSED;
    else if (ways == PATH_PORTAL_SIDE_B)
        m_portals[portal].source.sides = PATH_PORTAL_CLOSED;
    m_portals.push_back(std::move(right));
    return true;
}

// Lists the trapezoids along a door from top to bottom. What comes after a gap doesn't count, nor after one that is upside down.
void PathBuild::Collect(Portal& portal, uint16_t plane, PathPortalLinks& links)
{
    const PathSide side = portal.trapezoids[PATH_RIGHT].empty() ? PATH_LEFT : PATH_RIGHT;
    std::vector<PathBuildTrapezoid*>& trapezoids = portal.trapezoids[side];
    if (trapezoids.empty())
        return;
    std::ranges::stable_sort(trapezoids,
                             [](const PathBuildTrapezoid* a, const PathBuildTrapezoid* b)
                             {
                                 const PathVertex& first = a->ends[PATH_TOP].vertex;
                                 const PathVertex& second = b->ends[PATH_TOP].vertex;
                                 return first.y > second.y || (first.y == second.y && first.x > second.x);
                             });
    const auto gap =
        std::ranges::adjacent_find(trapezoids,
                                   [](const PathBuildTrapezoid* upper, const PathBuildTrapezoid* lower)
                                   {
                                       return std::abs(lower->Top() - upper->Bottom()) > PATH_BUILD_TOLERANCE ||
                                              lower->Bottom() > upper->Bottom() + PATH_DOOR_MARGIN;
                                   });
    if (gap != trapezoids.end())
        trapezoids.erase(gap + 1, trapezoids.end());

    portal.first = static_cast<uint32_t>(m_references.size());
    portal.count = static_cast<uint32_t>(trapezoids.size());
    m_references.insert(m_references.end(), trapezoids.begin(), trapezoids.end());
    if (portal.source.otherPlane == plane)
        return;
    const PathBuildTrapezoid::End& top = trapezoids.front()->ends[PATH_TOP];
    const PathBuildTrapezoid::End& bottom = trapezoids.back()->ends[PATH_BOTTOM];
    links.try_emplace({plane, portal.source.id},
                      PathPortalLink{{top.x[side], top.vertex.y}, {bottom.x[side], bottom.vertex.y}});
}
