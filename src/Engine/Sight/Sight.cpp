// Finds the first hull that a line meets. Blockers are listed in the halves of the map that they reach into: the nodes
// divide it by x and by y in turn.
#include "Engine/Sight/Sight.h"

#include "Engine/Map/MapFormat.h"
#include "Model/ModelApi.h"

#include <cmath>
#include <unordered_map>
#include <utility>

namespace
{
// Of hulls, that one query passes. A line meets hundreds; but a file may have all of a hundred million in one place.
constexpr uint32_t MOST_SIDES = 100'000;

// A part of an array.
struct Range
{
    uint32_t first = 0, count = 0;

    template <typename T>
    std::span<T> Of(std::vector<T>& all) const
    {
        return std::span(all).subspan(first, count);
    }
};

struct Hull
{
    uint32_t flags;     // ModelObstacleFlags
    Range planes;
};

struct Blocker
{
    Range hulls;
    float toModel[3][4];
    uint32_t state = 0;         // 0: not told yet
    uint32_t lastQuery = 0;     // that has tried it
};

struct Node
{
    uint32_t children[2];     // below and above the split; 0 for none, since the root is no child
    float split;
    Range blockers;
};

// What is still to be looked at: a node, and the part of the line that runs through it.
struct Step
{
    uint32_t node;
    bool splitsY;
    float start, end;
};
}

struct SightSet
{
    std::vector<Node> nodes;     // none: nothing blocks
    std::vector<uint32_t> listed;
    std::vector<Blocker> blockers;
    std::vector<Hull> hulls;
    std::vector<GrPlane> planes;
    std::unordered_map<uint32_t, uint32_t> byId;

    uint32_t query = 0;
    uint32_t looked = 0;     // how many sides of hulls the query has passed
    std::vector<Step> steps;
};

namespace
{
// --- Reading ---

template <typename Record>
uint32_t CountOf(const std::vector<Record>& records)
{
    return static_cast<uint32_t>(records.size());
}

template <typename Numbers>
bool AreFinite(const Numbers& numbers)
{
    return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); });
}

// Reads what lies at places that the file names. Each byte belongs to one thing: what needs more than there are names many
// things twice, and would grow beyond all bounds.
class Area
{
public:
    explicit Area(std::span<const uint8_t> bytes) : m_in(bytes), m_left(bytes.size()) {}

    void MoveTo(uint32_t place) { m_in.MoveTo(place); }
    template <typename Record>
    Record Read()
    {
        const auto list = ReadList<Record>(1);
        return list.empty() ? Record() : list[0];
    }
    template <typename Record>
    std::vector<Record> ReadList(uint64_t count)
    {
        if (count > m_left / sizeof(Record))
            m_in.Fail();
        else
            m_left -= count * sizeof(Record);
        return m_in.ReadList<Record>(count);
    }
    bool HasFailed() const { return m_in.HasFailed(); }

private:
    ByteReader m_in;
    size_t m_left;
};

bool ReadNodes(SightSet& set, std::span<const uint8_t> bytes)
{
    struct Place
    {
        uint32_t offset, parent, side;
    };
    Area area(bytes);
    std::vector<Place> places;
    if (!bytes.empty())
        places.push_back({});
    while (!places.empty())
    {
        const Place place = places.back();
        places.pop_back();
        area.MoveTo(place.offset);
        const auto stored = area.Read<SightNode>();
        const std::vector<uint32_t> listed = area.ReadList<uint32_t>(stored.blockers);
        if (area.HasFailed() || !std::isfinite(stored.split) ||
            std::ranges::any_of(listed, [&](uint32_t blocker) { return blocker >= set.blockers.size(); }))
            return false;

        const uint32_t number = CountOf(set.nodes);
        set.nodes.push_back({.split = stored.split, .blockers = {CountOf(set.listed), stored.blockers}});
        set.listed.insert(set.listed.end(), listed.begin(), listed.end());
        if (number)
            set.nodes[place.parent].children[place.side] = number;
        for (uint32_t side = 0; side < 2; ++side)
            if (const uint32_t child = stored.children[side])
            {
                if (child <= place.offset)     // children lie behind their parents
                    return false;
                places.push_back({child, number, side});
            }
    }
    return true;
}

bool ReadHulls(SightSet& set, Area& area, uint32_t list, Range& hulls)
{
    area.MoveTo(list);
    const std::vector<uint32_t> places = area.ReadList<uint32_t>(area.Read<uint32_t>());
    hulls = {CountOf(set.hulls), CountOf(places)};
    for (const uint32_t place : places)
    {
        area.MoveTo(place);
        const auto stored = area.Read<SightHull>();
        const std::vector<GrPlane> planes = area.ReadList<GrPlane>(stored.planes);
        set.hulls.push_back({stored.flags, {CountOf(set.planes), CountOf(planes)}});
        for (const GrPlane& plane : planes)
        {
            if (!AreFinite(std::array{plane.a, plane.b, plane.c, plane.d}))
                return false;
            set.planes.push_back(plane);
        }
    }
    return !area.HasFailed();
}

bool ReadBlockers(SightSet& set, std::span<const SightBlocker> stored, std::span<const uint8_t> hullBytes)
{
    Area area(hullBytes);
    std::unordered_map<uint32_t, Range> lists;     // those of a model are shared
    for (const SightBlocker& from : stored)
    {
        const auto [list, isNew] = lists.try_emplace(from.hulls);
        if (isNew && !ReadHulls(set, area, from.hulls, list->second))
            return false;
        if (from.id != SightBlocker().id)
            set.byId.try_emplace(from.id, CountOf(set.blockers));
        Blocker& blocker = set.blockers.emplace_back(Blocker{.hulls = list->second});
        for (size_t row = 0; row < std::size(from.toModel); ++row)
        {
            if (!AreFinite(from.toModel[row]))
                return false;
            std::ranges::copy(from.toModel[row], blocker.toModel[row]);
        }
    }
    return true;
}

bool ReadChunk(ByteReader& in, SightChunk id, std::span<const uint8_t>& body)
{
    uint32_t length;
    if (!MsChunkExpect(MsMode::BLOATED, in, id, &length))
        return false;
    body = in.Bytes(length);
    return true;
}

bool Read(SightSet& set, std::span<const uint8_t> bytes)
{
    ByteReader in(bytes);
    const auto header = in.Read<MapLayerHeader>();
    std::span<const uint8_t> nodes, blockers, hulls;
    if (header.magic != SIGHT_HEADER.magic || header.version != SIGHT_HEADER.version ||
        !ReadChunk(in, SIGHT_CHUNK_NODES, nodes) || !ReadChunk(in, SIGHT_CHUNK_BLOCKERS, blockers) ||
        !ReadChunk(in, SIGHT_CHUNK_HULLS, hulls) || !MsChunkExpect(MsMode::BLOATED, in, MS_CHUNK_END) ||
        blockers.size() % sizeof(SightBlocker))
        return false;
    const auto records = ByteReader(blockers).ReadList<SightBlocker>(blockers.size() / sizeof(SightBlocker));
    return ReadBlockers(set, records, hulls) && ReadNodes(set, nodes);
}

// --- Queries ---

struct Query
{
    Vec3 from, to;
    uint32_t kinds;
    float radius;
};

Vec3 ToModel(const Blocker& blocker, const Vec3& point)
{
    const auto along = [&](const float(&row)[4])
    { return row[0] * point.x + row[1] * point.y + row[2] * point.z + row[3]; };
    return {along(blocker.toModel[0]), along(blocker.toModel[1]), along(blocker.toModel[2])};
}

// Where a line enters what lies behind all planes; 1 when it doesn't. One can look out of a hull, unless the line is thick.
float EnterHull(std::span<const GrPlane> planes, const Vec3& from, const Vec3& to, float radius)
{
    constexpr float HAIR = 1e-8f;
    float enters = -1, leaves = 1;
    bool startsOutside = false, endsOutside = false;
    for (const GrPlane& plane : planes)
    {
        const float start = GrPlaneDistance(plane, from) - radius, end = GrPlaneDistance(plane, to) - radius;
        if (start > 0 && end > 0)
            return 1;
        startsOutside |= start > 0;
        endsOutside |= end > 0;
        if (start < 0 && end < 0)
            continue;
        if (start < end)
            leaves = std::min(leaves, (start + HAIR) / (start - end));
        else if (start > end)
            enters = std::max(enters, (start - HAIR) / (start - end));
    }
    if (!startsOutside)
        return radius > 0 ? 0.0f : 1.0f;
    if (enters <= -1 || (endsOutside && enters >= leaves))
        return 1;
    return std::max(enters, 0.0f);
}

bool IsThere(const Hull& hull, uint32_t state, uint32_t kinds)
{
    return hull.flags & kinds && (!(hull.flags & MODEL_OBSTACLE_IN_STATE_1) || state == 1) &&
           (!(hull.flags & MODEL_OBSTACLE_IN_STATE_2) || state == 2);
}

float EnterBlocker(SightSet& set, const Blocker& blocker, const Query& query)
{
    const Vec3 from = ToModel(blocker, query.from), to = ToModel(blocker, query.to);
    const auto& row = blocker.toModel[0];
    const float radius = query.radius > 0 ? query.radius * std::hypot(row[0], row[1], row[2]) : 0;
    float fraction = 1;
    for (const Hull& hull : blocker.hulls.Of(set.hulls))
    {
        if (set.looked > MOST_SIDES)
            break;
        set.looked += 1 + hull.planes.count;
        if (IsThere(hull, blocker.state, query.kinds))
            fraction = std::min(fraction, EnterHull(hull.planes.Of(set.planes), from, to, radius));
    }
    return fraction;
}

// The nearer side is looked at first, so the other may be spared. A thick line isn't cut.
void Descend(SightSet& set, const Query& query, const Step& step)
{
    const Node& node = set.nodes[step.node];
    const float from = (step.splitsY ? query.from.y : query.from.x) - node.split;
    const float way = (step.splitsY ? query.to.y : query.to.x) - node.split - from;
    const float start = from + way * step.start, end = from + way * step.end;
    const auto enter = [&](bool isAbove, float first, float last)
    {
        if (const uint32_t child = node.children[isAbove])
            set.steps.push_back({child, !step.splitsY, first, last});
    };

    const bool isBelow = std::min(start, end) <= query.radius, isAbove = std::max(start, end) > -query.radius;
    if (isBelow != isAbove)
        enter(isAbove, step.start, step.end);
    else if (query.radius > 0)
    {
        enter(false, step.start, step.end);
        enter(true, step.start, step.end);
    }
    else
    {
        const float cut = std::clamp(-from / way, step.start, step.end);
        const bool startsAbove = start > 0;
        enter(!startsAbove, cut, step.end);
        enter(startsAbove, step.start, cut);
    }
}
}

void StDestroy(SightSet* sight)
{
    delete sight;
}

OwnedSight StCreate()
{
    return OwnedSight(new SightSet);
}

OwnedSight StImport(std::span<const uint8_t> bytes)
{
    OwnedSight set = StCreate();
    return Read(*set, bytes) ? std::move(set) : nullptr;
}

float StQuerySegment(SightSet& set, const Vec3& from, const Vec3& to, uint32_t flags, float radius)
{
    constexpr uint32_t KINDS = ST_BLOCKS_A | ST_BLOCKS_B;
    const Query query = {from, to, flags ? flags & KINDS : uint32_t{ST_BLOCKS_B}, std::max(radius, 0.0f)};
    ++set.query;
    set.looked = 0;
    float fraction = 1;
    if (!set.nodes.empty())
        set.steps.push_back({0, false, 0, 1});
    while (!set.steps.empty())
    {
        const Step step = set.steps.back();
        set.steps.pop_back();
        if (step.start > fraction)
            continue;
        for (const uint32_t number : set.nodes[step.node].blockers.Of(set.listed))
            if (Blocker& blocker = set.blockers[number]; std::exchange(blocker.lastQuery, set.query) != set.query)
                fraction = std::min(fraction, EnterBlocker(set, blocker, query));
        Descend(set, query, step);
    }
    return fraction;
}

void StSetBlockerState(SightSet& set, uint32_t id, uint32_t state)
{
    if (const auto found = set.byId.find(id); found != set.byId.end())
        set.blockers[found->second].state = state;
}
