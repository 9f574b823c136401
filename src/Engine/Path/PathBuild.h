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
#include <memory>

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

    PathVertex At(double part) const { return {upper.x + part * along.x, upper.y + part * along.y}; }

    // Above 0 to the right of it, below 0 to the left.
    double Side(const PathVertex& point) const { return (point.y - upper.y) * along.x - (point.x - upper.x) * along.y; }
};

struct PathPortalSource
{
    uint16_t plane = 0, otherPlane = 0;
    uint16_t id = 0;       // the same on its other side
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
    // The cuts from top to bottom; none when all of the wall is there already.
    std::span<const PathCut> Insert(const PathBuildSegment& wall);

private:
    static constexpr uint32_t NONE = 0xFFFFFFFF;
    struct Node
    {
        PathVertex upper, lower, along;
        uint32_t children[2] = {NONE, NONE};     // what lies before it, and behind it
    };
    struct Place
    {
        uint32_t node, child;
    };
    struct Range
    {
        double low, high;
    };

    void Meet(const PathBuildSegment& wall, const Node& node);
    void MeetCollinear(const PathBuildSegment& wall, const Node& node);
    void Cover(Range range);
    void FinishCuts();

    std::vector<Node> m_nodes;
    std::vector<uint32_t> m_stack;
    std::vector<Place> m_places;      // where the new wall goes
    std::vector<Range> m_covered;     // of the new wall, by place, apart from each other
    std::vector<PathCut> m_cuts;
};

// --- Trapezoids ---

constexpr uint32_t PATH_NO_PIECE = 0xFFFFFFFF;

struct PathBuildNode;

struct PathBuildTrapezoid
{
    struct End
    {
        PathVertex vertex;                          // at its height
        double x[2] = {};                           // of both sides there
        PathBuildTrapezoid* neighbours[2] = {};     // behind it, the left one first; a single one comes first, too
    };

    End ends[2];                                             // PathEnd
    uint32_t pieces[2] = {PATH_NO_PIECE, PATH_NO_PIECE};     // the walls on both sides; none: it is open there
    uint16_t portals[2] = {PATH_NO_PORTAL, PATH_NO_PORTAL};
    uint32_t index = 0;     // in the path map that is written
    PathBuildNode* leaf = nullptr;
    ListLink link;

    double Top() const { return ends[PATH_TOP].vertex.y; }
    double Bottom() const { return ends[PATH_BOTTOM].vertex.y; }
};

// What finds the trapezoid of a point. Several nodes may share one below them.
struct PathBuildNode
{
    PathNodeKind kind = PathNodeKind::LEAF;
    uint8_t marks = 0;
    uint32_t id = 0;                             // in the path map that is written
    PathBuildSegment wall;                       // of a line; a split has its vertex as the upper end
    PathBuildNode* children[2] = {};             // left and right, or above and below; null when nothing is there
    PathBuildTrapezoid* trapezoid = nullptr;     // of a leaf
};

using PathTrapezoidList = List<PathBuildTrapezoid, &PathBuildTrapezoid::link>;

// What earlier planes of a map have at their doors to later ones.
struct PathPortalLink
{
    uint16_t plane = 0, id = 0;
    PathVertex upper, lower;     // the stretch that has ground behind it
};

// The build of one plane.
class PathBuild
{
public:
    // Whether pieces of a wall that repeat earlier walls are put in once more.
    enum class Repeats
    {
        KEEP,
        SKIP
    };

    explicit PathBuild(uint16_t plane);
    ~PathBuild();

    // The steps, in this order. False: the build has failed, and is of no use any more.
    bool AddWalls(std::span<const PathBuildSegment> walls, Repeats repeats, MsProgress& progress);
    bool Prune(std::span<const PathBuildPoint> points);
    bool MakePortals(std::span<const PathPortalSource> sources, std::span<const PathPortalLink> earlier);
    bool Write(ByteWriter& out);

    // Null where there is no ground.
    PathBuildTrapezoid* Locate(const PathVertex& point) const;

    const PathTrapezoidList& Trapezoids() const { return m_trapezoids; }

private:
    uint16_t m_plane;
    PathTrapezoidList m_trapezoids;
};

// Builds the path map of one plane and writes it. What it has at its doors is added to the links.
struct PathBuildPlane
{
    uint16_t plane = 0;
    std::span<const PathBuildSegment> segments;
    std::span<const PathPortalSource> portals;
    std::span<const PathBuildPoint> points;
};
bool PathBuildMap(const PathBuildPlane& plane, std::vector<PathPortalLink>& links, MsProgress& progress,
                  ByteWriter& out);
