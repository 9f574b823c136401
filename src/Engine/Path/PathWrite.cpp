// The stored form of a path map that was built.
#include "Engine/Path/PathBuild.h"

#include "Base/rtl/Log.h"

#include <algorithm>

namespace
{
// The chunk of the points has twice the length that they take: readers know, and so does the checksum.
constexpr uint32_t PATH_POINT_LENGTH = 16;

uint32_t IndexOf(const PathBuildTrapezoid* trapezoid)
{
    return trapezoid ? trapezoid->index : PATH_NONE;
}

uint32_t NameOf(const PathBuildNode* node)
{
    constexpr uint32_t KINDS[] = {0, PATH_SPLIT_NODE, PATH_LEAF_NODE};
    return node ? KINDS[static_cast<size_t>(node->kind)] + node->id : PATH_NONE;
}

// Where vertices lie closer together than the build can tell, a trapezoid may be upside down by as much.
PathTrapezoid Store(const PathBuildTrapezoid& trapezoid)
{
    PathTrapezoid stored;
    for (const PathEnd end : {PATH_TOP, PATH_BOTTOM})
    {
        const PathBuildTrapezoid::End& edge = trapezoid.ends[end];
        stored.y[end] = static_cast<float>(edge.vertex.y);
        for (const uint32_t i : {0, 1})
        {
            stored.neighbours[end][i] = IndexOf(edge.neighbours[i]);
            stored.x[end][i] = static_cast<float>(edge.x[i]);
        }
        stored.x[end][PATH_RIGHT] = std::max(stored.x[end][PATH_RIGHT], stored.x[end][PATH_LEFT]);
    }
    stored.y[PATH_TOP] = std::max(stored.y[PATH_TOP], stored.y[PATH_BOTTOM]);
    std::ranges::copy(trapezoid.portals, stored.portals);
    return stored;
}

bool IsBounded(const PathBuildTrapezoid& trapezoid)
{
    const auto isNear = [](double place) { return std::abs(place) <= PATH_FARTHEST; };
    return std::ranges::all_of(trapezoid.ends, [&](const PathBuildTrapezoid::End& end)
                               { return isNear(end.vertex.y) && std::ranges::all_of(end.x, isNear); });
}

template <typename Record>
void WriteChunk(PathMapChunkId id, const std::vector<Record>& records, ByteWriter& out)
{
    MsChunkBegin(MsMode::BLOATED, id, static_cast<uint32_t>(records.size() * sizeof(Record)), out);
    out.WriteList(records);
}
}

bool PathBuild::Write(std::span<const PathBuildPoint> points, ByteWriter& out)
{
    std::vector<PathTrapezoid> trapezoids;
    uint32_t count = 0;
    for (PathBuildTrapezoid& trapezoid : m_trapezoids)
        trapezoid.index = count++;
    for (const PathBuildTrapezoid& trapezoid : m_trapezoids)
    {
        if (!IsBounded(trapezoid))
        {
            LogPrint(LOG_FAILURE, "Failure: Infinite trapezoid bounds");
            return false;
        }
        trapezoids.push_back(Store(trapezoid));
    }

    // Numbers of nodes count by kind, those to the right and below first.
    std::vector<const PathBuildNode*> nodes[3];
    ForEachNode(
        [&](PathBuildNode& node)
        {
            std::vector<const PathBuildNode*>& alike = nodes[static_cast<size_t>(node.kind)];
            node.id = static_cast<uint32_t>(alike.size());
            alike.push_back(&node);
        });
    std::vector<PathStoredLine> lines;
    for (const PathBuildNode* node : nodes[static_cast<size_t>(PathNodeKind::LINE)])
        lines.push_back({AddVertex(node->wall.upper),
                         AddVertex(node->wall.lower),
                         {NameOf(node->children[0]), NameOf(node->children[1])}});
    std::vector<PathStoredSplit> splits;
    for (const PathBuildNode* node : nodes[static_cast<size_t>(PathNodeKind::SPLIT)])
        splits.push_back({AddVertex(node->wall.upper), {NameOf(node->children[0]), NameOf(node->children[1])}});
    std::vector<uint32_t> leaves;
    for (const PathBuildNode* node : nodes[static_cast<size_t>(PathNodeKind::LEAF)])
        leaves.push_back(node->trapezoid->index);

    std::vector<uint32_t> references;
    for (const PathBuildTrapezoid* trapezoid : m_references)
        references.push_back(trapezoid->index);
    std::vector<PathStoredPortal> portals;
    for (const Portal& portal : m_portals)
    {
        if (portal.first > UINT16_MAX || portal.count > UINT16_MAX)
            return false;
        portals.push_back({static_cast<uint16_t>(portal.count), static_cast<uint16_t>(portal.first),
                           portal.source.otherPlane, portal.source.id, portal.source.sides});
    }

    std::vector<Vec2> places;
    for (const PathBuildPoint& point : points)
        places.push_back({static_cast<float>(point.position.x), static_cast<float>(point.position.y)});
    std::vector<Vec2> vertices;
    for (const Vertex& vertex : m_vertices)
        vertices.push_back(vertex.stored);

    const auto size = [](const auto& list) { return static_cast<uint32_t>(list.size()); };
    WriteChunk<PathStoredCounts>(PATH_MAP_COUNTS,
                                 {{size(places), size(vertices), size(trapezoids), size(lines), size(splits),
                                   size(leaves), size(portals), size(references)}},
                                 out);
    MsChunkBegin(MsMode::BLOATED, PATH_MAP_POINTS, size(places) * PATH_POINT_LENGTH, out);
    out.WriteList(places);
    WriteChunk(PATH_MAP_VERTICES, vertices, out);
    WriteChunk(PATH_MAP_TRAPEZOIDS, trapezoids, out);
    WriteChunk<uint8_t>(PATH_MAP_ROOT, {static_cast<uint8_t>(m_root->kind)}, out);
    WriteChunk(PATH_MAP_LINES, lines, out);
    WriteChunk(PATH_MAP_SPLITS, splits, out);
    WriteChunk(PATH_MAP_LEAVES, leaves, out);
    WriteChunk(PATH_MAP_REFERENCES, references, out);
    WriteChunk(PATH_MAP_PORTALS, portals, out);
    return true;
}
