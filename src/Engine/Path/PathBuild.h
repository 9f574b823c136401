// How path maps are made: the walls of a plane cut it into trapezoids, each between two heights and two walls.
//
// The same input gives the same bytes on every machine, since clients and servers compare a checksum of them. So every
// order, tolerance and rounding counts. Nothing here ends the program, whatever the walls are: a build fails, and tells.
#pragma once

#include "Base/rtl/BlockPool.h"
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Engine/Path/PathFormat.h"
#include "Engine/Services/MsProgress.h"

#include <cmath>
#include <limits>
#include <map>
#include <memory>
#include <unordered_set>
#include <utility>

constexpr double PATH_BUILD_TOLERANCE = 0.01;     // heights that differ by less count as equal

struct PathVertex
{
    double x = 0, y = 0;

    bool operator==(const PathVertex&) const = default;
};

// Of two vertices at the same height the right one lies above.
inline bool PathIsAbove(const PathVertex& a, const PathVertex& b)
{
    return std::abs(a.y - b.y) > PATH_BUILD_TOLERANCE ? a.y > b.y : a.x > b.x;
}

// A wall, or a door in one.
struct PathBuildSegment
{
    PathVertex upper, lower;
    PathVertex along;                     // from the upper end to the lower one
    uint16_t plane = 0;                   // 0 is the ground; the others are parts of props
    uint16_t portal = PATH_NO_PORTAL;     // its number among the portals of its plane

    // Takes the ends in any order.
    static PathBuildSegment Between(const PathVertex& a, const PathVertex& b, uint16_t plane = 0);

    PathBuildSegment Part(double from, double to) const;
    PathVertex At(double part) const { return {upper.x + part * along.x, upper.y + part * along.y}; }

    // Above 0 to the right of it, below 0 to the left.
    double Side(const PathVertex& point) const { return (point.y - upper.y) * along.x - (point.x - upper.x) * along.y; }
};

struct PathPortalSource
{
    uint16_t plane = 0, otherPlane = 0;
    uint16_t id = 0;       // that its other side has, too
    uint8_t sides = 0;     // PathPortalSides
};

struct PathBuildPoint
{
    PathVertex position;
    uint16_t plane = 0;
};

// All that the planes of a map are built from, each list by rising plane.
struct PathBuildSources
{
    std::vector<PathBuildSegment> segments;
    std::vector<PathPortalSource> portals;
    std::vector<PathBuildPoint> points;     // what can be reached from none of them is no ground
};

// More than any map has, also when all its seeds reach the same ground.
constexpr size_t PATH_MOST_WALLS = 4'000'000;

// Mixes the order of walls, always in the same way for the same seed.
void PathShuffle(std::span<PathBuildSegment> walls, uint32_t seed);

// --- Cutting walls where they meet ---

// Where a new wall is cut.
struct PathCut
{
    double place = 0;             // on the wall, from 0 at its upper end to 1
    bool isNewVertex = false;     // no earlier wall has one there
    bool isRepeated = false;      // from here to the next cut there is a wall already
};

// The walls so far. It finds where the next one crosses, touches or repeats them.
class PathBsp
{
public:
    // The cuts from top to bottom; none when all of the wall is there already. They hold until the next call.
    std::span<const PathCut> Insert(const PathBuildSegment& wall);

    // How often walls were compared since it was last asked.
    uint64_t TakeCompared() { return std::exchange(m_compared, 0); }

private:
    struct Node
    {
        uint32_t wall;
        uint32_t children[2] = {PATH_NONE, PATH_NONE};     // to its right and to its left
    };
    struct Place
    {
        uint32_t node, child;
    };
    struct Range
    {
        double low, high;
    };

    void Visit(const PathBuildSegment& wall);
    void Descend(uint32_t node, uint32_t child);
    void Add(const PathBuildSegment& wall);
    bool CutBy(const PathBuildSegment& wall, const PathBuildSegment& other);
    void CutByCollinear(const PathBuildSegment& wall, const PathBuildSegment& other);
    void Cover(Range range);
    void FinishCuts();

    struct SameEnds
    {
        size_t operator()(const PathBuildSegment& wall) const;
        bool operator()(const PathBuildSegment& a, const PathBuildSegment& b) const
        {
            return a.upper == b.upper && a.lower == b.lower;
        }
    };

    // Those that would add nothing if they came again. Each seed brings all walls of its ground.
    std::unordered_set<PathBuildSegment, SameEnds, SameEnds> m_whole;
    std::vector<PathBuildSegment> m_walls;     // from their first cut to their last
    std::vector<Node> m_nodes;                 // none while every wall is compared with all others
    std::vector<uint32_t> m_stack;
    std::vector<Place> m_places;      // where the new wall goes
    std::vector<Range> m_covered;     // parts of the new wall that were there before, apart from each other
    std::vector<PathCut> m_cuts;      // the first two are the ends, until they are sorted
    uint64_t m_compared = 0;
};

// --- Trapezoids ---

constexpr uint32_t PATH_NO_PIECE = 0xFFFFFFFF;

struct PathBuildNode;
struct PathBuildTrapezoid;

// Leads to a trapezoid, which counts what leads to it.
class PathBuildLink
{
public:
    PathBuildLink(PathBuildTrapezoid* to = nullptr) : m_to(to) { Count(1); }
    PathBuildLink(const PathBuildLink& other) : PathBuildLink(other.m_to) {}
    ~PathBuildLink() { Count(-1); }
    PathBuildLink& operator=(PathBuildLink other)
    {
        std::swap(m_to, other.m_to);
        return *this;
    }

    operator PathBuildTrapezoid*() const { return m_to; }
    PathBuildTrapezoid* operator->() const { return m_to; }

private:
    void Count(int change);

    PathBuildTrapezoid* m_to;
};

struct PathBuildTrapezoid
{
    struct End
    {
        PathVertex vertex;                          // at its height
        double x[2] = {};                           // of both sides there
        PathBuildLink neighbours[2];                // behind it, the left one first; a single one comes first, too

        void Replace(const PathBuildTrapezoid* old, PathBuildTrapezoid* with);     // which may be null
    };

    End ends[2];                                             // PathEnd
    uint32_t pieces[2] = {PATH_NO_PIECE, PATH_NO_PIECE};     // the walls on both sides; none: it is open there
    uint16_t portals[2] = {PATH_NO_PORTAL, PATH_NO_PORTAL};
    bool isReached = false;     // from the points of the plane
    int linked = 0;             // so many links lead to it
    uint32_t index = 0;         // in the path map that is written
    PathBuildNode* leaf = nullptr;
    ListLink link;

    double Top() const { return ends[PATH_TOP].vertex.y; }
    double Bottom() const { return ends[PATH_BOTTOM].vertex.y; }
};

inline void PathBuildLink::Count(int change)
{
    if (m_to)
        m_to->linked += change;
}

// What finds the trapezoid of a point. Several nodes may share one below them.
struct PathBuildNode
{
    PathNodeKind kind = PathNodeKind::LEAF;
    bool isUseful = false;                       // ground lies below it
    uint32_t visit = 0;                          // the last walk that came by
    uint32_t id = 0;                             // in the path map that is written
    PathBuildSegment wall;                       // of a line; a split has its vertex as the upper end
    PathBuildNode* children[2] = {};             // left and right, or above and below; null when nothing is there
    PathBuildTrapezoid* trapezoid = nullptr;     // of a leaf
};

using PathTrapezoidList = List<PathBuildTrapezoid, &PathBuildTrapezoid::link>;

// What a map has taken so far, all its planes together. The roughest ground of the largest maps has 120,000 walls, each of
// which takes a hundred steps and ten trapezoids. The game stands still meanwhile: what takes more than twice as much is refused.
struct PathBuildEffort
{
    uint64_t walls = 0;
    uint64_t steps = 0;       // of searches: walls that were compared, nodes that were passed, chords of outlines
    uint64_t created = 0;     // trapezoids, with those that are gone

    bool IsTooMuch() const
    {
        constexpr uint64_t stepsOfTrapezoid = 30;     // that take as long as making one
        return steps + stepsOfTrapezoid * created > 130'000'000 || created > 50'000 + 50 * walls;
    }
};

// What planes have at their doors to others, by the plane and the door's id: the stretch that has ground behind it. A map may have
// thousands of doors, and each looks for its other side.
struct PathPortalLink
{
    PathVertex upper, lower;
};
using PathPortalLinks = std::map<std::pair<uint16_t, uint16_t>, PathPortalLink>;

// The build of one plane. Its steps are called in this order; after false it is of no use any more.
class PathBuild
{
public:
    // Whether the parts of a wall that repeat earlier walls are put in once more.
    enum class Repeats : uint8_t
    {
        KEEP,
        SKIP
    };

    explicit PathBuild(PathBuildEffort& effort) : m_effort(effort) {}

    bool AddWalls(std::span<const PathBuildSegment> walls, Repeats repeats, MsProgress& progress);

    // Leaves what can be reached from the points, and nothing that has no height.
    bool Prune(std::span<const PathBuildPoint> points);

    // Finds what lies along the doors. Those to earlier planes are cut to what these have there; links to others are
    // added.
    bool MakePortals(uint16_t plane, std::span<const PathPortalSource> portals, PathPortalLinks& links);

    bool Write(std::span<const PathBuildPoint> points, ByteWriter& out);

    // Null where there is no ground.
    PathBuildTrapezoid* Locate(const PathVertex& point) const;

    const PathTrapezoidList& Trapezoids() const { return m_trapezoids; }

private:
    // A trapezoid that a piece runs through.
    struct Cut
    {
        PathBuildTrapezoid* old;
        PathBuildTrapezoid* halves[2];     // PathSide
    };
    struct Vertex
    {
        uint64_t key;
        uint32_t index;
        Vec2 stored;
        HashLink link;
    };
    struct Portal
    {
        PathPortalSource source;
        std::vector<PathBuildTrapezoid*> trapezoids[2];     // by the side that it is of them
        uint32_t first = 0, count = 0;                      // of its references
    };

    // PathBuild.cpp
    bool AddWall(const PathBuildSegment& wall, std::span<const PathCut> cuts, Repeats repeats);
    bool AddPiece(const PathBuildSegment& wall);
    PathBuildTrapezoid* Reach(const PathBuildSegment& piece, PathEnd way) const;
    PathBuildTrapezoid* Next(const PathBuildTrapezoid& from, const PathBuildSegment& piece, PathEnd way) const;
    bool CutThrough(PathBuildTrapezoid& last);
    bool LinkBetween(const Cut& from, const Cut& to, PathEnd way);
    bool LinkEnd(const Cut& cut, PathEnd way);
    void MergeAndReplace(const PathBuildSegment& wall);
    void Merge(PathBuildTrapezoid& lower, PathBuildTrapezoid& upper);
    std::array<PathBuildTrapezoid*, 2> SplitAt(const PathVertex& point, PathBuildTrapezoid& old);     // by PathEnd
    PathBuildTrapezoid& Create();
    void Free(PathBuildTrapezoid& trapezoid);
    bool DeleteFreed();
    void FindSides(PathBuildTrapezoid& trapezoid) const;
    uint32_t AddVertex(const PathVertex& vertex);     // answers its index

    // From the root, each once, the second child before the first.
    template <typename Visit>
    void ForEachNode(Visit&& visit)
    {
        ++m_visit;
        std::vector<PathBuildNode*> open = {m_root};
        while (!open.empty())
        {
            PathBuildNode& node = *open.back();
            open.pop_back();
            if (std::exchange(node.visit, m_visit) == m_visit)
                continue;
            visit(node);
            for (PathBuildNode* child : node.children)
                if (child)
                    open.push_back(child);
        }
    }

    // PathPrune.cpp
    bool IsFlat(const PathBuildTrapezoid& trapezoid) const;
    bool RemoveFlat();
    PathBuildNode* LeafBeyond(const PathBuildTrapezoid& flat, PathEnd way) const;
    void CutUselessNodes();

    // PathPortal.cpp
    void CutToLinks(const PathPortalLinks& links);
    PathBuildTrapezoid* CutToLink(PathBuildTrapezoid* trapezoid, PathSide side, const PathPortalLinks& links);
    bool Divide(size_t portal, uint16_t plane);
    void Collect(Portal& portal, uint16_t plane, PathPortalLinks& links);

    PathBuildEffort& m_effort;
    BlockPool<PathBuildNode> m_nodePool;
    BlockPool<PathBuildTrapezoid> m_trapezoidPool;
    BlockPool<Vertex> m_vertexPool;

    PathBuildNode* m_root = nullptr;
    uint32_t m_visit = 0;               // of the newest walk over the nodes
    PathTrapezoidList m_trapezoids;     // as they were made
    PathTrapezoidList m_freed;          // what comes next may still look at them
    size_t m_trapezoidCount = 0;
    std::vector<PathBuildSegment> m_pieces;
    std::vector<Cut> m_chain;     // what the newest piece cuts, from below
    Hash<Vertex, &Vertex::link, &Vertex::key> m_vertices{HashTable::LEAST_BUCKETS, 1 << 16};

    std::vector<Portal> m_portals;
    std::vector<PathBuildTrapezoid*> m_references;     // of portals
};

// Builds the path map of one plane and writes it. What it has at its doors to others is added to the links.
struct PathBuildPlane
{
    uint16_t plane = 0;
    std::span<const PathBuildSegment> segments;
    std::span<const PathPortalSource> portals;
    std::span<const PathBuildPoint> points;
};
bool PathBuildMap(const PathBuildPlane& plane, PathPortalLinks& links, PathBuildEffort& effort, MsProgress& progress,
                  ByteWriter& out);
