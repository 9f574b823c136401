// Functions whose code is still to come: the module that gets it takes its lines out of here.
#include "Base/Error/Check.h"
#include "Graphics/Core/GrGeoInt.h"

GrFvf DdiDynamicGetVertexFormat(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t DdiDynamicGetIndexCount(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t DdiDynamicGetVertexCount(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void DdiDynasetOutputVertices(uint32_t, uint32_t, DdiDynamicOutput&)
{
    ED_NOT_IMPLEMENTED();
}
DdiGeosetIndices DdiGeosetGetIndices(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
DdiGeosetVertices DdiGeosetGetVertices(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

// As long as there are no fonts, they need no upkeep.
void GrFontFrameUpdate()
{
}

CIGrGeoset* GrGeosetCreateObject(uint32_t, GrFvf, const void*, uint32_t, const uint16_t*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrGeosetParts GrGeosetCreateEmpty(uint32_t, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrGeosetAppendTransformed(const CIGrGeoset&, const GrGeosetParts&, GrMergeBase&, const GrMatrix*, const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
}
void GrGeosetFillTexCoords(const CIGrGeoset&, uint8_t*, GrFvf, const Vec2&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrGeosetClearTexCoords(const CIGrGeoset&, uint8_t*, GrFvf, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrGeosetGetRangeCount(const CIGrGeoset&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrGeosetGetIndexCount(const CIGrGeoset&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrGeosetGetVertexCount(const CIGrGeoset&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrGeosetGetMatrixSlotCount(const CIGrGeoset&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrGeosetGetVertexId(const CIGrGeoset&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrRangeTables GrGeosetGetRangeTables(const CIGrGeoset&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrGeosetGetRangeBounds(const CIGrGeoset&, Array<GrBound>&)
{
    ED_NOT_IMPLEMENTED();
}
bool GrGeosetCastConeRanges(const CIGrGeoset&, std::span<const GrMatrix>, const Vec3&, const Vec3&, float, float&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
