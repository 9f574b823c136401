// Not built yet.
#include "Model/MdlInt.h"

MdlInstance::MdlInstance(MdlGeometry& theGeometry, MdlSkeleton& theSkeleton, const Vec3& thePosition,
                         uint32_t createFlags)
    : geometry(&theGeometry), skeleton(&theSkeleton), flags(createFlags), position(thePosition)
{
}

MdlInstance::~MdlInstance() = default;

const MdlMotion& MdlInstance::Motion(const MdlSequence* sequence) const
{
    return *skeleton->content->motions[sequence ? sequence->motion : 0];
}

HModel MdlCreate(MdlGeometry&, MdlSkeleton&, const Vec3&, uint32_t, const ModelSlotTextures&)
{
    return nullptr;
}

void MdlBuild(MdlInstance&)
{
}

void MdlBindMaterials(MdlInstance&)
{
}

MdlGeometryParts& MdlGetParts(MdlGeometry& geometry, const MdlSkeletonContent&)
{
    if (!geometry.parts)
        geometry.parts = std::make_unique<MdlGeometryParts>();
    return *geometry.parts;
}
