// Functions whose code is still to come: the module that gets it takes its lines out of here.
#include "Base/Error/Check.h"
#include "Graphics/Core/GrGeoInt.h"

// As long as there are no fonts, they need no upkeep.
void GrFontFrameUpdate()
{
}

bool GrGeosetCastConeRanges(const CIGrGeoset&, std::span<const GrMatrix>, const Vec3&, const Vec3&, float, float&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrGeosetCastCone(HGrGeoset, const Vec3&, const Vec3&, float, float&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrGeosetCastCylinder(HGrGeoset, const Vec3&, const Vec3&, float, float&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrGeosetCollectTriangles(HGrGeoset, const Vec3&, const Vec3&, float, Array<Vec3>&)
{
    ED_NOT_IMPLEMENTED();
}
