#include "Engine/Occluders/Occluders.h"

#include "Base/rtl/Math.h"
#include "Engine/Map/MapFormat.h"

#include <cmath>

namespace
{
constexpr float REACH = 20000;
constexpr size_t CORNERS = std::size(GrOccluder().corners);
constexpr int32_t NONE = -1;

// Holds two occluders. Others stand below the nearer of them, so whoever is too far from one, and from all below it,
// skips them together.
struct Node
{
    struct Side
    {
        int32_t occluder = NONE;
        int32_t child = NONE;
        float radius = 0;       // around the occluder: of all below
        uint32_t below = 0;     // how many these are
    };
    Side sides[2];
};

Vec3 CentreOf(const GrOccluder& occluder)
{
    Vec3 sum;
    for (const Vec3& corner : occluder.corners)
        sum += corner;
    return sum / CORNERS;
}
}

struct OccluderSet
{
    std::vector<GrOccluder> occluders;
    std::vector<Vec3> centres;
    std::vector<Node> nodes = std::vector<Node>(1);

    // What one collection works with.
    std::vector<GrOccluder> found;
    std::vector<int32_t> open;

    void Add(const GrOccluder& occluder);

private:
    float DistanceSquared(const Node::Side& side, const Vec3& point) const
    {
        return Vec3LengthSquared(centres[static_cast<size_t>(side.occluder)] - point);
    }
};

void OccluderSet::Add(const GrOccluder& occluder)
{
    const auto index = static_cast<int32_t>(occluders.size());
    const Vec3 centre = CentreOf(occluder);
    occluders.push_back(occluder);
    centres.push_back(centre);
    for (size_t at = 0;;)
    {
        for (Node::Side& side : nodes[at].sides)
            if (side.occluder == NONE)
            {
                side.occluder = index;
                return;
            }
        const float a = DistanceSquared(nodes[at].sides[0], centre), b = DistanceSquared(nodes[at].sides[1], centre);
        // Many may lie in one place: they share both sides, or they would hang below each other in a chain.
        const bool isSecond = a == b ? nodes[at].sides[0].below >= nodes[at].sides[1].below : a > b;
        Node::Side& nearer = nodes[at].sides[isSecond];
        nearer.radius = std::max(nearer.radius, std::sqrt(std::min(a, b)));
        ++nearer.below;
        if (nearer.child == NONE)
        {
            nearer.child = static_cast<int32_t>(nodes.size());
            at = nodes.size();
            nodes.emplace_back();
        }
        else
            at = static_cast<size_t>(nearer.child);
    }
}

void OccludersDestroy(OccluderSet* set)
{
    delete set;
}

OwnedOccluders OccludersCreate()
{
    return OwnedOccluders(new OccluderSet);
}

OwnedOccluders OccludersImport(std::span<const uint8_t> bytes)
{
    OwnedOccluders set = OccludersCreate();
    ByteReader in(bytes);
    const auto header = in.Read<MapLayerHeader>();
    if (header.magic != OCCLUDERS_HEADER.magic || header.version != OCCLUDERS_HEADER.version ||
        !MsChunkExpect(MsMode::STRIPPED, in, 0))
        return nullptr;
    for (uint32_t count = in.U16(); count && !in.HasFailed(); --count)
    {
        const std::vector<Vec3> points = in.ReadList<Vec3>(in.Read<OccluderStored>().points);
        if (!std::ranges::all_of(points, [](const Vec3& p) { return std::isfinite(p.x + p.y + p.z); }))
            return nullptr;
        if (points.size() != CORNERS)
            continue;     // only quads can hide something
        GrOccluder occluder;
        std::ranges::copy(points, occluder.corners);
        set->Add(occluder);
    }
    return MsChunkExpect(MsMode::STRIPPED, in, MS_CHUNK_END) ? std::move(set) : nullptr;
}

std::span<const GrOccluder> OccludersCollect(OccluderSet& set, const Vec3& eye)
{
    set.found.clear();
    set.open.assign(1, 0);
    while (!set.open.empty())
    {
        const Node node = set.nodes[static_cast<size_t>(set.open.back())];
        set.open.pop_back();
        for (const Node::Side& side : node.sides)
        {
            if (side.occluder == NONE)
                break;
            const auto index = static_cast<size_t>(side.occluder);
            const float distance = Vec3LengthSquared(set.centres[index] - eye);
            if (distance <= REACH * REACH)
                set.found.push_back(set.occluders[index]);
            const float reach = REACH + side.radius;
            if (side.child != NONE && distance <= reach * reach)
                set.open.push_back(side.child);
        }
    }
    return set.found;
}
