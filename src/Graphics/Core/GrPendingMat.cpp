// Functions whose code is still to come: the module that gets it takes its lines out of here.
#include "Base/Error/Check.h"
#include "Graphics/Core/GrMatInt.h"
#include "Graphics/Core/GrTexCube.h"

const uint32_t* DdiMaterialGetTextures(uint32_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool DdiMaterialGetPass(uint32_t, uint32_t, uint32_t*, GrMatStage*, uint32_t*, bool*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
DdiMaterialChunk DdiMaterialGetChunk(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
DdiProgram DdiMaterialGetProgram(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
DdiProgram DdiMaterialGetProgram2(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool DdiMaterialIsDataBased(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t GrMaterialPrepare(HGrMaterial)
{
    ED_NOT_IMPLEMENTED();
    return GR_ID_NONE;
}
HandleObject* GrDebugCreate(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDebugClearHook(HandleObject&, uint32_t&, uint32_t&)
{
    ED_NOT_IMPLEMENTED();
}

// As long as there are no textures and materials, they need no upkeep.
void GrMaterialFilesUpdate()
{
}
// Enough to test with.
GrMaterialDrawInfo GrMaterialGetDrawInfo(CIGrMaterial& material)
{
    return material.drawInfo;
}
uint32_t GrMaterialGetTexArrayCount(CIGrMaterial& material)
{
    return material.texArrayCount;
}
uint32_t GrMaterialGetTransformCount(CIGrMaterial& material)
{
    return material.transformCount;
}
bool GrMaterialIsUsable(CIGrMaterial& material)
{
    return material.isEnabled;
}
void GrMaterialTouchTextures(CIGrMaterial&, uint32_t, uint32_t, float)
{
}
HGrMaterial GrMaterialCreate(std::span<const GrMatLayer>, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrMaterial GrMaterialCreateEx(std::span<const GrMatPass>, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrMaterial GrMaterialCreateFromPrograms(std::span<const GrMatProgramPass>, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrMaterialIsReady(HGrMaterial)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrRef<CIGrMaterial> GrMaterialCreateObject(std::span<const GrMatObjectLayer>, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrMaterialProgram GrMaterialProgramCreate(GrProgramKind, std::span<const uint8_t>, std::span<const char* const>)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrMaterial GrMaterialCreateFromData(std::span<const uint8_t>, std::span<const HGrTexture>, std::span<const uint32_t>,
                                     uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrMaterial GrMaterialCreateFromFile(const char16_t*, std::span<const HGrTexture>, std::span<const uint32_t>, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
