// Makes the full form of a map's path chunk: gathers all walls, doors and points, and builds the path map of each plane.
#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Path/PathBuild.h"
#include "Engine/Path/PathFlood.h"
#include "Engine/Path/PathObstacle.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>

namespace
{
constexpr MsMode FULL = MsMode::BLOATED, COMPACT = MsMode::STRIPPED;
constexpr float GATHER_SHARE = 0.2f;     // of the progress
constexpr float FARTHEST_SEED = 131071;
constexpr int32_t SEED_STEP = 4;

// --- Gathering ---

// A line of source vertices, or a lone point.
using Polyline = std::span<const PathSourceVertex>;

uint16_t PlaneOf(const PathSourceVertex& vertex)
{
    return static_cast<uint16_t>(vertex.plane);
}

// By rising plane; those of one plane stay in their order.
std::vector<Polyline> SortByPlane(std::span<const PathSourceVertex> vertices)
{
    constexpr uint32_t ends = PATH_SOURCE_POINT | PATH_SOURCE_LAST;
    std::vector<Polyline> lines;
    size_t first = 0;
    for (size_t i = 0; i < vertices.size(); ++i)
        if (vertices[i].flags & ends || i + 1 == vertices.size())
        {
            lines.push_back(vertices.subspan(first, i + 1 - first));
            first = i + 1;
        }
    std::ranges::stable_sort(lines, {}, [](Polyline line) { return PlaneOf(line.front()); });
    return lines;
}

class Gatherer
{
public:
    explicit Gatherer(PathBuildSources& sources) : m_sources(sources) {}

    void AddSeed(const Vec2& seed)
    {
        const auto onStep = [](float value)
        { return static_cast<double>(MathRoundToInt(value) / SEED_STEP * SEED_STEP); };
        m_sources.points.push_back({{onStep(seed.x), onStep(seed.y)}, 0});
    }

    void Add(Polyline line)
    {
        const uint16_t plane = PlaneOf(line.front());
        if (plane != m_plane)
        {
            m_plane = plane;
            m_firstPortal = m_sources.portals.size();
        }
        for (size_t i = 0; i < line.size(); ++i)
            if (line[i].flags & PATH_SOURCE_POINT)
                m_sources.points.push_back({PlaceOf(line[i]), plane});
            else if (i + 1 < line.size())
                AddWall(line[i], line[i + 1]);
    }

private:
    static PathVertex PlaceOf(const PathSourceVertex& vertex) { return {vertex.position.x, vertex.position.y}; }

    void AddWall(const PathSourceVertex& from, const PathSourceVertex& to)
    {
        const PathVertex start = PlaceOf(from);
        PathBuildSegment wall = PathBuildSegment::Between(start, PlaceOf(to), m_plane);
        if (wall.upper == wall.lower)
        {
            LogPrintW(LOG_DETAIL, u"Degenerate pathing segment at (%g, %g)", wall.upper.x, wall.upper.y);
            return;
        }
        if (from.flags & PATH_SOURCE_PORTAL && IsNewDoor(from))
        {
            // The sides are those of the line; walls run downward.
            const bool isReversed = wall.upper != start;
            const uint8_t a = isReversed ? PATH_PORTAL_SIDE_B : PATH_PORTAL_SIDE_A,
                          b = isReversed ? PATH_PORTAL_SIDE_A : PATH_PORTAL_SIDE_B;
            const auto sides = static_cast<uint8_t>((from.flags & PATH_SOURCE_SIDE_A ? a : 0) |
                                                    (from.flags & PATH_SOURCE_SIDE_B ? b : 0));
            wall.portal = static_cast<uint16_t>(m_sources.portals.size() - m_firstPortal);
            m_sources.portals.push_back({m_plane, from.otherPlane, from.portal, sides});
        }
        m_sources.segments.push_back(wall);
    }

    // A door leads to its other side, so there can't be a second one with the same number: that stays a wall.
    bool IsNewDoor(const PathSourceVertex& vertex)
    {
        const bool isNew = m_doors.emplace(m_plane, vertex.otherPlane, vertex.portal).second;
        if (!isNew)
            LogPrint(LOG_INFO, "The door %u of path map %u stands there twice", vertex.portal, m_plane);
        return isNew;
    }

    PathBuildSources& m_sources;
    std::set<std::tuple<uint16_t, uint16_t, uint16_t>> m_doors;
    uint16_t m_plane = 0;
    size_t m_firstPortal = 0;     // of the plane
};

// Nothing at all where no seed lies on ground: then nobody can walk on the map.
PathBuildSources PathDataGather(const PathBuildInput& input, std::vector<Vec2> seeds, PathBuildEffort& effort)
{
    PathBuildSources sources;
    std::erase_if(seeds, [](const Vec2& seed)
                  { return !(std::abs(seed.x) < FARTHEST_SEED && std::abs(seed.y) < FARTHEST_SEED); });
    const std::span<const Vec2> pairs = input.connections.first(input.connections.size() / 2 * 2);
    if (!PathFloodTerrain(input, seeds, pairs, effort, sources.segments))
    {
        LogPrint(LOG_INFO, "Nobody can walk on the map: no seed lies on ground");
        return {};
    }
    Gatherer gatherer(sources);
    for (const Vec2& seed : seeds)
        gatherer.AddSeed(seed);
    for (const Polyline line : SortByPlane(input.vertices))
        gatherer.Add(line);
    return sources;
}

// --- Building ---

// The part of a list that belongs to a plane. It begins where the last one ended.
template <typename T>
std::span<const T> TakePlane(std::span<const T>& rest, uint16_t plane)
{
    const auto end = std::ranges::find_if(rest, [plane](const T& entry) { return entry.plane != plane; });
    const std::span<const T> own = rest.first(static_cast<size_t>(end - rest.begin()));
    rest = rest.subspan(own.size());
    return own;
}

bool PathDataBuildMaps(const PathBuildSources& sources, size_t expected, PathBuildEffort& effort, MsProgress& progress,
                       ByteWriter& out)
{
    const size_t countPosition = out.Position();
    out.U32(0);
    std::span<const PathBuildSegment> segments = sources.segments;
    std::span<const PathPortalSource> portals = sources.portals;
    std::span<const PathBuildPoint> points = sources.points;
    PathPortalLinks links;
    uint32_t built = 0;
    bool isGood = true;
    for (; isGood && !segments.empty(); ++built)
    {
        const auto plane = static_cast<uint16_t>(built);
        const PathBuildPlane own = {plane, TakePlane(segments, plane), TakePlane(portals, plane),
                                    TakePlane(points, plane)};
        if (own.segments.empty())
        {
            LogPrint(LOG_FAILURE, "Path map %u has no walls, but a later one has", plane);
            break;
        }
        progress.Push(plane ? 0.0f : 1.0f);     // the ground takes nearly all of the time
        isGood = PathBuildMap(own, links, effort, progress, out);
        progress.Pop();
        if (!isGood)
        {
            LogPrint(LOG_FAILURE, "Failed to build path map for map index %d", plane);
            break;
        }
    }
    out.Put(countPosition, built);
    if (built >= expected)
        return isGood && segments.empty();

    LogPrint(
        LOG_FAILURE,
        "This map has %u pathable props but only %u pathing maps were built. This can happen when there are props "
        "that have nothing but degenerate pathing segments. Check for props that have been placed in ways that would "
        "invalidate their pathing.  For example a horizontal walkable plane that has been rotated making it vertical "
        "would cause this error.Check Tessivor.log for the locations of the degenerate pathing data.",
        static_cast<uint32_t>(expected), built);
    return false;
}

void WriteChunk(PathChunkId id, std::span<const uint8_t> content, ByteWriter& out)
{
    MsChunkBegin(FULL, id, static_cast<uint32_t>(content.size()), out);
    out.Bytes(content);
}

// What a function writes.
template <typename Write>
std::vector<uint8_t> Collect(Write&& write)
{
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    write(out);
    return bytes;
}

template <typename T>
std::vector<uint8_t> CollectList(std::span<const T> list)
{
    return Collect(
        [list](ByteWriter& out)
        {
            out.U16(static_cast<uint16_t>(list.size()));
            out.WriteList(list);
        });
}

// Of the planes and of the obstacles.
uint32_t ChecksumOf(std::span<const uint8_t> planes, std::span<const uint8_t> obstacles)
{
    return CrcCompute(0, planes.data(), planes.size()) ^ CrcCompute(0, obstacles.data(), obstacles.size());
}

// Of all that decides whether the full form can be made.
uint32_t ChecksumOf(const PathBuildInput& input, std::span<const uint8_t> compact)
{
    uint32_t checksum = CrcCompute(0, compact.data(), compact.size());
    const auto add = [&checksum](auto list) { checksum = CrcCompute(checksum, list.data(), list.size_bytes()); };
    const uint32_t numbers[] = {input.version, input.flags, input.columns, input.rows};
    add(std::span(numbers));
    add(std::span(&input.rect, 1));
    add(input.heights);
    add(input.vertices);
    add(input.connections);
    add(input.partProps);
    return checksum;
}

bool Expand(const PathBuildInput& input, std::span<const uint8_t> bytes, MsProgress& progress, ByteWriter& out)
{
    ByteReader in(bytes);
    const auto header = in.Read<PathCompactHeader>();
    if (in.HasFailed() || header.magic != PATH_MAGIC || header.version != PATH_VERSION || header.changed == PATH_NONE)
        return false;
    const bool hasSeeds = MsChunkExpect(COMPACT, in, PATH_CHUNK_SEEDS);
    const std::vector<Vec2> seeds = in.ReadList<Vec2>(in.U16());
    const bool hasChecksum = MsChunkExpect(COMPACT, in, PATH_CHUNK_CHECKSUM);
    const auto stored = in.Read<PathStoredChecksum>();
    if (!hasSeeds || !hasChecksum || in.HasFailed() || !MsChunkExpect(COMPACT, in, MS_CHUNK_END))
        return false;

    // The ground is traced for each seed that reaches more of it; so many cells take a few seconds.
    constexpr uint64_t MOST_TRACED = 500'000'000;
    if (uint64_t{input.columns} * input.rows * seeds.size() > MOST_TRACED)
        return false;

    progress.Push(GATHER_SHARE);
    PathBuildEffort effort;
    const PathBuildSources sources = PathDataGather(input, seeds, effort);
    progress.Pop();
    if (sources.segments.size() > PATH_MOST_WALLS)
        return false;
    bool isBuilt = false;
    progress.Push(1 - GATHER_SHARE);
    const std::vector<uint8_t> planes = Collect(
        [&](ByteWriter& to) { isBuilt = PathDataBuildMaps(sources, input.partProps.size(), effort, progress, to); });
    progress.Pop();
    if (!isBuilt)
        return false;
    const std::vector<uint8_t> obstacles =
        Collect([&](ByteWriter& to) { PathObstacleWrite(PathObstacleBuild(input.rect, input.obstacles), to); });

    out.Write(PathFullHeader{.changed = header.changed});
    WriteChunk(PATH_CHUNK_SEEDS, CollectList(std::span(seeds)), out);
    WriteChunk(PATH_CHUNK_MAPS, planes, out);
    WriteChunk(PATH_CHUNK_PROPS, CollectList(input.partProps), out);
    WriteChunk(PATH_CHUNK_OBSTACLES, obstacles, out);
    const PathStoredChecksum checksum = {stored.checksum, stored.checksum != ChecksumOf(planes, obstacles)};
    WriteChunk(PATH_CHUNK_CHECKSUM, Collect([&](ByteWriter& to) { to.Write(checksum); }), out);
    MsChunkBegin(FULL, MS_CHUNK_END, 0, out);
    return true;
}
}

bool PathBloat(const PathBuildInput& input, std::span<const uint8_t> bytes, MsProgress& progress, ByteWriter& out)
{
    // A damaged map comes again and again: when it is fetched anew, and whenever somebody wants to go there. To find out that it
    // can't be built may take seconds.
    static std::set<uint32_t> s_refused;
    const uint32_t checksum = ChecksumOf(input, bytes);
    if (s_refused.contains(checksum))
        return false;
    if (Expand(input, bytes, progress, out))
        return true;
    s_refused.insert(checksum);
    return false;
}

uint32_t PathComputeChecksum(std::span<const uint8_t> bytes)
{
    ByteReader in(bytes);
    in.Skip(sizeof(PathFullHeader));
    std::span<const uint8_t> planes, obstacles;
    uint8_t id = 0;
    for (uint32_t length = 0; id != MS_CHUNK_END && MsChunkReadHeader(FULL, in, id, &length);)
    {
        const std::span<const uint8_t> content = in.Bytes(length);
        if (id == PATH_CHUNK_MAPS)
            planes = content;
        else if (id == PATH_CHUNK_OBSTACLES)
            obstacles = content;
    }
    return ChecksumOf(planes, obstacles);
}
