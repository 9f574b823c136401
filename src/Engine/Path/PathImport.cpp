// Reads the full form of path maps. It comes from outside, so this is where each number in it is compared, once for all.
#include "Engine/Path/PathMap.h"

#include <cmath>
#include <unordered_map>

namespace
{
constexpr MsMode MODE = MsMode::BLOATED;
constexpr float FARTHEST = 1 << 20;         // no map reaches so far
constexpr uint32_t MOST_MAPS = 1 << 16;     // portals name them by 16 bits

// Records of a stream, which may lie at any address.
template <ByteRecord Record>
class StoredList
{
public:
    StoredList() = default;
    explicit StoredList(std::span<const uint8_t> bytes) : m_bytes(bytes) {}

    size_t Count() const { return m_bytes.size() / sizeof(Record); }
    Record At(size_t index) const
    {
        Record record;
        std::memcpy(&record, m_bytes.data() + index * sizeof(Record), sizeof record);
        return record;
    }

private:
    std::span<const uint8_t> m_bytes;
};

struct StoredMap
{
    StoredList<Vec2> vertices;
    StoredList<PathTrapezoid> trapezoids;
    StoredList<uint8_t> root;
    StoredList<PathStoredLine> lines;
    StoredList<PathStoredSplit> splits;
    StoredList<uint32_t> leaves;
    StoredList<uint32_t> references;
    StoredList<PathStoredPortal> portals;
};

template <ByteRecord Record>
void FindList(ByteReader& in, PathMapChunkId id, uint64_t count, StoredList<Record>& list)
{
    if (MsChunkExpect(MODE, in, id))
        list = StoredList<Record>(in.Bytes(count * sizeof(Record)));
    else
        in.Fail();
}

// What doesn't lie wholly in the stream marks the reader.
StoredMap FindMap(ByteReader& in)
{
    StoredMap map;
    StoredList<PathStoredCounts> header;
    FindList(in, PATH_MAP_COUNTS, 1, header);
    if (in.HasFailed())
        return map;
    const PathStoredCounts counts = header.At(0);
    StoredList<Vec2> points;
    FindList(in, PATH_MAP_POINTS, counts.points, points);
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
        size_t trapezoids = 0, lines = 0, splits = 0, leaves = 0, references = 0, portals = 0;
        for (const StoredMap& map : stored)
        {
            trapezoids += map.trapezoids.Count();
            lines += map.lines.Count();
            splits += map.splits.Count();
            leaves += map.leaves.Count();
            references += map.references.Count();
            portals += map.portals.Count();
        }
        m_set.maps.reserve(stored.size());
        m_set.trapezoids.reserve(trapezoids);
        m_set.lines.reserve(lines);
        m_set.splits.reserve(splits);
        m_set.leaves.reserve(leaves);
        m_set.references.reserve(references);
        m_set.portals.reserve(portals);
    }

    bool Read(const StoredMap& stored)
    {
        PathMap& map = m_set.maps.emplace_back();
        map.firstTrapezoid = static_cast<uint32_t>(m_set.trapezoids.size());
        map.firstPortal = static_cast<uint32_t>(m_set.portals.size());
        map.trapezoids = ReadTrapezoids(stored);
        map.lines = ReadLines(stored);
        map.splits = ReadSplits(stored);
        map.leaves = ReadTrapezoidNumbers(stored, stored.leaves, m_set.leaves);
        ReadPortals(stored, ReadTrapezoidNumbers(stored, stored.references, m_set.references));

        constexpr uint32_t roots[] = {0, PATH_SPLIT_NODE, PATH_LEAF_NODE};
        const uint8_t root = stored.root.At(0);
        Expect(root < std::size(roots));
        map.root = m_isGood ? roots[root] : PATH_NONE;
        Expect(IsNode(stored, map.root));
        return m_isGood;
    }

private:
    void Expect(bool condition) { m_isGood &= condition; }

    static bool IsNode(const StoredMap& stored, uint32_t node)
    {
        constexpr uint32_t kindShift = 30, numberMask = PATH_SPLIT_NODE - 1;
        const size_t counts[] = {stored.lines.Count(), stored.splits.Count(), stored.leaves.Count(), 0};
        return (node & numberMask) < counts[node >> kindShift];
    }
    void ExpectChildren(const StoredMap& stored, const uint32_t (&children)[2])
    {
        for (const uint32_t child : children)
            Expect(child == PATH_NONE || IsNode(stored, child));
    }

    // What was added to an array since it had that size.
    template <typename T>
    static std::span<const T> Since(const std::vector<T>& all, size_t size)
    {
        return std::span(all).subspan(size);
    }

    std::span<const PathTrapezoid> ReadTrapezoids(const StoredMap& stored)
    {
        std::vector<PathTrapezoid>& trapezoids = m_set.trapezoids;
        const size_t first = trapezoids.size(), count = stored.trapezoids.Count();
        const auto offset = static_cast<uint32_t>(first);
        const size_t portals = stored.portals.Count();
        for (size_t i = 0; i < count; ++i)
        {
            PathTrapezoid& trapezoid = trapezoids.emplace_back(stored.trapezoids.At(i));
            for (auto& end : trapezoid.neighbours)
                for (uint32_t& neighbour : end)
                {
                    Expect(neighbour < count || neighbour == PATH_NONE);
                    neighbour += neighbour == PATH_NONE ? 0 : offset;
                }
            for (const uint16_t portal : trapezoid.portals)
                Expect(portal < portals || portal == PATH_NO_PORTAL);
            // What isn't a number fails these, too.
            Expect(trapezoid.y[PATH_TOP] >= trapezoid.y[PATH_BOTTOM]);
            Expect(trapezoid.y[PATH_TOP] <= FARTHEST && trapezoid.y[PATH_BOTTOM] >= -FARTHEST);
            for (const auto& x : trapezoid.x)
                Expect(x[PATH_LEFT] <= x[PATH_RIGHT] && x[PATH_LEFT] >= -FARTHEST && x[PATH_RIGHT] <= FARTHEST);
        }
        return Since(trapezoids, first);
    }

    Vec2 VertexAt(const StoredMap& stored, uint32_t vertex)
    {
        const bool exists = vertex < stored.vertices.Count();
        Expect(exists);
        const Vec2 point = exists ? stored.vertices.At(vertex) : Vec2();
        Expect(std::abs(point.x) <= FARTHEST && std::abs(point.y) <= FARTHEST);
        return point;
    }

    std::span<const PathLine> ReadLines(const StoredMap& stored)
    {
        const size_t first = m_set.lines.size();
        for (size_t i = 0; i < stored.lines.Count(); ++i)
        {
            const PathStoredLine line = stored.lines.At(i);
            ExpectChildren(stored, line.children);
            const Vec2 upper = VertexAt(stored, line.upper), along = VertexAt(stored, line.lower) - upper;
            m_set.lines.push_back({upper, along, {line.children[0], line.children[1]}});
        }
        return Since(m_set.lines, first);
    }

    std::span<const PathSplit> ReadSplits(const StoredMap& stored)
    {
        const size_t first = m_set.splits.size();
        for (size_t i = 0; i < stored.splits.Count(); ++i)
        {
            const PathStoredSplit split = stored.splits.At(i);
            ExpectChildren(stored, split.children);
            m_set.splits.push_back({VertexAt(stored, split.vertex), {split.children[0], split.children[1]}});
        }
        return Since(m_set.splits, first);
    }

    std::span<const uint32_t> ReadTrapezoidNumbers(const StoredMap& stored, const StoredList<uint32_t>& from,
                                                   std::vector<uint32_t>& to)
    {
        const size_t first = to.size();
        const uint32_t offset = m_set.maps.back().firstTrapezoid;
        for (size_t i = 0; i < from.Count(); ++i)
        {
            const uint32_t number = from.At(i);
            Expect(number < stored.trapezoids.Count());
            to.push_back(number + offset);
        }
        return Since(to, first);
    }

    void ReadPortals(const StoredMap& stored, std::span<const uint32_t> references)
    {
        const auto plane = static_cast<uint32_t>(m_set.maps.size() - 1);
        for (size_t i = 0; i < stored.portals.Count(); ++i)
        {
            const PathStoredPortal from = stored.portals.At(i);
            const size_t first = from.first, count = from.count;
            const bool hasAll = first + count <= references.size();
            Expect(hasAll);

            const auto number = static_cast<uint32_t>(m_set.portals.size());
            PathPortal& portal = m_set.portals.emplace_back();
            portal.otherPlane = from.otherPlane;
            portal.sides = from.sides;
            if (hasAll)
                portal.trapezoids = references.subspan(first, count);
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
        Expect(other.pair == PATH_NONE);
        other.pair = number;
        m_set.portals[number].pair = partner->second;
    }

    PathMapSet& m_set;
    std::unordered_map<uint64_t, uint32_t> m_doors;     // the first of each side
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
