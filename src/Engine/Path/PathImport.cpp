// Reads the full form of path maps. It comes from outside, so this is where each number in it is compared, once for all.
#include "Engine/Path/PathMap.h"

#include <map>

namespace
{
constexpr MsMode MODE = MsMode::BLOATED;
constexpr uint32_t MOST_MAPS = 1 << 16;     // portals name them by 16 bits

// Four words of a record, compared at once.
using Words = uint32_t __attribute__((vector_size(16)));
using Floats = float __attribute__((vector_size(16)));
using Mask = int32_t __attribute__((vector_size(16)));     // -1 where it holds
using Halves = uint16_t __attribute__((vector_size(16)));
using HalfMask = int16_t __attribute__((vector_size(16)));

template <typename Vector>
Vector Load(const void* at)
{
    Vector four;
    std::memcpy(&four, at, sizeof four);
    return four;
}

bool HoldsForAll(const Mask& mask)
{
    return (mask[0] & mask[1] & mask[2] & mask[3]) == -1;
}

// Where the lists of a path map lie in the stream. They may begin at any address.
struct StoredMap
{
    std::span<const MsStored<Vec2>> points, vertices;
    std::span<const MsStored<PathTrapezoid>> trapezoids;
    std::span<const uint8_t> root;
    std::span<const PathStoredLine> lines;
    std::span<const PathStoredSplit> splits;
    std::span<const MsStored<uint32_t>> leaves, references;
    std::span<const PathStoredPortal> portals;
};

template <typename Record>
void FindList(ByteReader& in, PathMapChunkId id, uint64_t count, std::span<const Record>& list)
{
    static_assert(alignof(Record) == 1);
    // Its length doesn't matter: that of the points may reach behind the end.
    uint8_t found = MS_CHUNK_END;
    MsChunkReadHeader(MODE, in, found);
    if (found != id)
        in.Fail();
    const std::span<const uint8_t> bytes = in.Bytes(count * sizeof(Record));
    list = {reinterpret_cast<const Record*>(bytes.data()), bytes.size() / sizeof(Record)};
}

// What doesn't lie wholly in the stream marks the reader.
StoredMap FindMap(ByteReader& in)
{
    StoredMap map;
    std::span<const MsStored<PathStoredCounts>> header;
    FindList(in, PATH_MAP_COUNTS, 1, header);
    if (in.HasFailed())
        return map;
    const PathStoredCounts counts = header[0];
    FindList(in, PATH_MAP_POINTS, counts.points, map.points);
    FindList(in, PATH_MAP_VERTICES, counts.vertices, map.vertices);
    FindList(in, PATH_MAP_TRAPEZOIDS, counts.trapezoids, map.trapezoids);
    FindList(in, PATH_MAP_ROOT, 1, map.root);
    FindList(in, PATH_MAP_LINES, counts.lines, map.lines);
    FindList(in, PATH_MAP_SPLITS, counts.splits, map.splits);
    FindList(in, PATH_MAP_LEAVES, counts.leaves, map.leaves);
    FindList(in, PATH_MAP_REFERENCES, counts.references, map.references);
    FindList(in, PATH_MAP_PORTALS, counts.portals, map.portals);
    return map;
}

// Makes the path maps one after the other, each behind those before it.
class Reader
{
public:
    explicit Reader(PathMapSet& set) : m_set(set) {}

    // All arrays get their size at once: the maps point into them.
    void Reserve(std::span<const StoredMap> stored)
    {
        size_t trapezoids = 0, nodes = 0, references = 0, portals = 0;
        for (const StoredMap& map : stored)
        {
            trapezoids += map.trapezoids.size();
            nodes +=
                map.vertices.size_bytes() + map.lines.size_bytes() + map.splits.size_bytes() + map.leaves.size_bytes();
            references += map.references.size();
            portals += map.portals.size();
        }
        m_set.maps.reserve(stored.size());
        m_set.trapezoids.resize(trapezoids);
        m_set.nodes.reserve(nodes);
        m_set.references.reserve(references);
        m_set.portals.reserve(portals);
    }

    bool Read(const StoredMap& stored)
    {
        PathMap& map = m_set.maps.emplace_back();
        map.firstTrapezoid = m_trapezoidCount;
        map.firstPortal = static_cast<uint32_t>(m_set.portals.size());
        map.trapezoids = ReadTrapezoids(stored);
        map.vertices = Keep(stored.vertices);
        map.lines = Keep(stored.lines);
        map.splits = Keep(stored.splits);
        map.leaves = Keep(stored.leaves);
        CheckNodes(map);
        ReadPortals(stored, ReadReferences(stored));

        // The root is the first of its kind.
        constexpr uint32_t roots[] = {0, PATH_SPLIT_NODE, PATH_LEAF_NODE};
        const size_t counts[] = {map.lines.size(), map.splits.size(), map.leaves.size()};
        const uint8_t kind = stored.root[0];
        map.root = kind < std::size(roots) && counts[kind] ? roots[kind] : PATH_NONE;
        m_isGood = m_isGood && map.root != PATH_NONE;
        return m_isGood;
    }

private:
    template <typename Record>
    std::span<const Record> Keep(std::span<const Record> list)
    {
        const size_t first = m_set.nodes.size();
        const auto* bytes = reinterpret_cast<const uint8_t*>(list.data());
        m_set.nodes.insert(m_set.nodes.end(), bytes, bytes + list.size_bytes());
        return {reinterpret_cast<const Record*>(m_set.nodes.data() + first), list.size()};
    }

    std::span<const PathTrapezoid> ReadTrapezoids(const StoredMap& stored)
    {
        const uint32_t offset = m_trapezoidCount;
        m_trapezoidCount += static_cast<uint32_t>(stored.trapezoids.size());
        const std::span<PathTrapezoid> added = std::span(m_set.trapezoids).subspan(offset, stored.trapezoids.size());
        if (!added.empty())
            std::memcpy(added.data(), stored.trapezoids.data(), added.size_bytes());

        // 0 stands for no neighbour and no portal here. The records have no gaps: each place is compared with the next one,
        // where their order counts, and none of it holds for what isn't a number.
        const Words mostNeighbour = Words{} + static_cast<uint32_t>(stored.trapezoids.size());
        const Words noSign = Words{} + 0x7FFFFFFF;
        const Floats farthest = Floats{} + PATH_FARTHEST;
        Mask isGood = Mask{} - 1;
        const Halves mostPortal =
            Halves{} + static_cast<uint16_t>(std::min<size_t>(stored.portals.size(), PATH_NO_PORTAL));
        HalfMask isPortalGood = HalfMask{} - 1;     // in the first two
        for (const PathTrapezoid& trapezoid : added)
        {
            isGood &= Load<Words>(trapezoid.neighbours) + 1 <= mostNeighbour;
            isPortalGood &= Load<Halves>(trapezoid.portals) + 1 <= mostPortal;

            const auto upper = Load<Floats>(trapezoid.y);     // top, bottom, top left and top right
            const auto sides = Load<Floats>(trapezoid.x);     // top left and right, bottom left and right
            const auto before = Load<Floats>(&trapezoid.y[PATH_BOTTOM]);     // of each side the place before it
            isGood &= (Floats)((Words)upper & noSign) <= farthest;
            isGood &= (Floats)((Words)sides & noSign) <= farthest;
            isGood &= (sides >= before) | Mask{-1, 0, -1, 0};
            isGood &= (upper >= before) | Mask{0, -1, -1, -1};
        }
        m_isGood &= HoldsForAll(isGood) && (isPortalGood[0] & isPortalGood[1]);

        if (offset)
            for (PathTrapezoid& trapezoid : added)
                for (auto& end : trapezoid.neighbours)
                    for (uint32_t& neighbour : end)
                        neighbour += neighbour == PATH_NONE ? 0 : offset;
        return added;
    }

    void CheckNodes(const PathMap& map)
    {
        const auto vertices = static_cast<uint32_t>(map.vertices.size()),
                   lines = static_cast<uint32_t>(map.lines.size()), splits = static_cast<uint32_t>(map.splits.size()),
                   leaves = static_cast<uint32_t>(map.leaves.size());
        // Nodes are named by their number among those of their kind, which the two highest bits tell.
        Mask isGood = Mask{} - 1;
        const auto checkNodes = [&](const Words& named)
        {
            const Words kinds = named & PATH_NODE_KINDS;
            const Words counts = ((Words)(kinds == 0) & lines) | ((Words)(kinds == PATH_SPLIT_NODE) & splits) |
                                 ((Words)(kinds == PATH_LEAF_NODE) & leaves);
            isGood &= ((Mask)(named & ~PATH_NODE_KINDS) < (Mask)counts) | (named == PATH_NONE);
        };
        const auto checkVertices = [&](const Words& named) { isGood &= named < vertices; };

        const auto checkLines = [&](const PathStoredLine& first, const PathStoredLine& second)
        {
            const auto a = Load<Words>(&first), b = Load<Words>(&second);
            checkVertices(__builtin_shufflevector(a, b, 0, 1, 4, 5));
            checkNodes(__builtin_shufflevector(a, b, 2, 3, 6, 7));
        };
        for (size_t i = 1; i < map.lines.size(); i += 2)
            checkLines(map.lines[i - 1], map.lines[i]);
        if (lines)
            checkLines(map.lines.back(), map.lines.back());

        const auto checkSplits = [&](const PathStoredSplit& first, const PathStoredSplit& second)
        {
            checkVertices(Words{first.vertex, first.vertex, second.vertex, second.vertex});
            checkNodes(Words{first.children[0], first.children[1], second.children[0], second.children[1]});
        };
        for (size_t i = 1; i < map.splits.size(); i += 2)
            checkSplits(map.splits[i - 1], map.splits[i]);
        if (splits)
            checkSplits(map.splits.back(), map.splits.back());

        uint32_t wrong = 0;     // its highest bit, since there are fewer trapezoids than that
        for (const uint32_t trapezoid : map.leaves)
            wrong |= trapezoid | (static_cast<uint32_t>(map.trapezoids.size()) - 1 - trapezoid);
        m_isGood &= HoldsForAll(isGood) && !(wrong >> 31);
    }

    std::span<const uint32_t> ReadReferences(const StoredMap& stored)
    {
        const PathMap& map = m_set.maps.back();
        const size_t first = m_set.references.size();
        m_sorted.clear();
        const PathTrapezoid* above = nullptr;
        for (const uint32_t reference : stored.references)
        {
            const PathTrapezoid* trapezoid = reference < map.trapezoids.size() ? &map.trapezoids[reference] : nullptr;
            m_isGood &= trapezoid != nullptr;
            const auto number = static_cast<uint32_t>(m_sorted.size());
            m_sorted.push_back(above && trapezoid && LiesBelow(*trapezoid, *above) ? m_sorted.back() : number);
            m_set.references.push_back(map.firstTrapezoid + reference);
            above = trapezoid;
        }
        return std::span(m_set.references).subspan(first);
    }

    // As those along a door follow each other. Where walls nearly meet on it, flat ones may be out of order, within the margin.
    static bool LiesBelow(const PathTrapezoid& trapezoid, const PathTrapezoid& above)
    {
        return trapezoid.y[PATH_TOP] <= above.y[PATH_BOTTOM] + PATH_DOOR_MARGIN;
    }

    void ReadPortals(const StoredMap& stored, std::span<const uint32_t> references)
    {
        const auto plane = static_cast<uint32_t>(m_set.maps.size() - 1);
        for (const PathStoredPortal& from : stored.portals)
        {
            const size_t first = from.first, count = from.count;
            const auto number = static_cast<uint32_t>(m_set.portals.size());
            PathPortal& portal = m_set.portals.emplace_back();
            portal.otherPlane = from.otherPlane;
            portal.sides = from.sides;
            if (first + count <= references.size() && (!count || m_sorted[first + count - 1] <= first))
                portal.trapezoids = references.subspan(first, count);
            else
                m_isGood = false;
            Pair(number, Key(from.id, portal.otherPlane, plane));
            m_doors.try_emplace(Key(from.id, plane, portal.otherPlane), number);
        }
    }

    static uint64_t Key(uint16_t id, uint32_t plane, uint32_t otherPlane)
    {
        return uint64_t{id} << 32 | uint64_t{plane} << 16 | otherPlane;
    }

    // With the other side of the same door, if that was read already.
    void Pair(uint32_t number, uint64_t partnerKey)
    {
        const auto partner = m_doors.find(partnerKey);
        if (partner == m_doors.end())
            return;
        PathPortal& other = m_set.portals[partner->second];
        m_isGood &= other.pair == PATH_NONE;
        other.pair = number;
        m_set.portals[number].pair = partner->second;
    }

    PathMapSet& m_set;
    uint32_t m_trapezoidCount = 0;            // so far
    std::vector<uint32_t> m_sorted;           // from where on each reference of the map lies below the one before it
    std::map<uint64_t, uint32_t> m_doors;     // the first of each side
    bool m_isGood = true;
};

bool ReadHeader(ByteReader& in)
{
    const auto header = in.Read<PathFullHeader>();
    return !in.HasFailed() && header.magic == PATH_MAGIC && header.version == PATH_VERSION &&
           header.changed != PATH_NONE;
}

bool ReadMaps(ByteReader& in, MsProgress& progress, PathMapSet& set)
{
    if (!MsChunkExpect(MODE, in, PATH_CHUNK_MAPS))
        return false;
    const uint32_t count = in.U32();
    if (count > MOST_MAPS)
        return false;
    std::vector<StoredMap> stored;
    for (uint32_t i = 0; i < count && !in.HasFailed(); ++i)
        stored.push_back(FindMap(in));
    if (in.HasFailed())
        return false;

    Reader reader(set);
    reader.Reserve(stored);
    for (const StoredMap& map : stored)
    {
        if (!reader.Read(map))
            return false;
        progress.MoveTo(static_cast<float>(set.maps.size()) / static_cast<float>(count));
    }
    return true;
}

// The parts of a prop follow each other. A map without parts names none.
bool ReadProps(ByteReader& in, PathMapSet& set)
{
    if (!MsChunkExpect(MODE, in, PATH_CHUNK_PROPS))
        return false;
    const std::vector<uint16_t> props = in.ReadList<uint16_t>(in.U16());
    if (in.HasFailed() || props.size() > set.maps.size())
        return false;
    for (size_t plane = 1; plane < props.size(); ++plane)
    {
        const std::optional<PathPart>& before = set.maps[plane - 1].part;
        const bool goesOn = before && before->prop == props[plane];
        set.maps[plane].part = {props[plane], goesOn ? before->part + 1 : 0};
    }
    return true;
}

bool ReadObstacles(ByteReader& in, PathMapSet& set)
{
    uint32_t length = 0;
    if (!MsChunkExpect(MODE, in, PATH_CHUNK_OBSTACLES, &length))
        return false;
    ByteReader body(in.Bytes(length));
    return PathObstacleRead(body, set.obstacles);
}

bool ReadChecksum(ByteReader& in, PathMapSet& set)
{
    if (!MsChunkExpect(MODE, in, PATH_CHUNK_CHECKSUM))
        return false;
    set.isOutOfSync = in.Read<PathStoredChecksum>().differs;
    return !in.HasFailed();
}
}

bool PathImportRun(std::span<const uint8_t> bytes, MsProgress& progress, PathMapSet& set)
{
    // From where the ground was flooded matters no more.
    ByteReader in(bytes);
    return ReadHeader(in) && MsChunkSkip(MODE, in) && ReadMaps(in, progress, set) && ReadProps(in, set) &&
           ReadObstacles(in, set) && ReadChecksum(in, set) && MsChunkExpect(MODE, in, MS_CHUNK_END);
}
