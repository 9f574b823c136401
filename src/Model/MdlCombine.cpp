// Not built yet.
#include "Model/MdlInt.h"

MdlCombined ModelCombineGeometries(const MdlSkeleton& skeleton, std::span<const MdlGeometryRef>,
                                   const std::array<Owned<HGrTexture>, MDL_SLOTS>&, bool, std::span<uint32_t>)
{
    return {std::make_shared<MdlGeometryContent>(), skeleton.content};
}
