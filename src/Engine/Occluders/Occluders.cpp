// Not built yet.
#include "Engine/Occluders/Occluders.h"

struct OccluderSet
{
};

void OccludersDestroy(OccluderSet* occluders)
{
    delete occluders;
}

OwnedOccluders OccludersCreate()
{
    return OwnedOccluders(new OccluderSet);
}

OwnedOccluders OccludersImport(std::span<const uint8_t>)
{
    return OccludersCreate();
}

std::span<const GrOccluder> OccludersCollect(OccluderSet&, const Vec3&)
{
    return {};
}
