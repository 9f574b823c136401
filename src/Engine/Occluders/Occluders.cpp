#include "Engine/Occluders/Occluders.h"

#include "Base/rtl/Math.h"
#include "Engine/Map/MapFormat.h"

#include <cmath>

namespace
{
constexpr float REACH = 20000;
constexpr size_t CORNERS = std::size(GrOccluder().corners);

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
    std::vector<GrOccluder> found;     // by the last collection
};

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
        set->centres.push_back(CentreOf(occluder));
        set->occluders.push_back(occluder);
    }
    return MsChunkExpect(MsMode::STRIPPED, in, MS_CHUNK_END) ? std::move(set) : nullptr;
}

std::span<const GrOccluder> OccludersCollect(OccluderSet& set, const Vec3& eye)
{
    set.found.clear();
    for (size_t i = 0; i < set.centres.size(); ++i)
        if (Vec3LengthSquared(set.centres[i] - eye) <= REACH * REACH)
            set.found.push_back(set.occluders[i]);
    return set.found;
}
