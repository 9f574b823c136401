// Functions whose code is still to come: the module that gets it takes its lines out of here.
#include "Base/Error/Check.h"
#include "Graphics/Core/grint.h"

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
