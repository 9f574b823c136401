// Functions whose code is still to come: the module that gets it takes its lines out of here.
#include "Base/Error/Check.h"
#include "Graphics/Core/GrMatInt.h"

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
void DdiTextureReleaseSource(uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void DdiTextureBlt(uint32_t, void*, const DdiLevelTarget&)
{
    ED_NOT_IMPLEMENTED();
}
void DdiTextureBltRect(uint32_t, void* const*, ImgPixelFormat, POINT, const DdiSize&, const uint32_t*, const DdiRect&,
                       uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void DdiTextureCubeBlt(uint32_t, uint32_t, void*, const DdiLevelTarget&)
{
    ED_NOT_IMPLEMENTED();
}
DdiTextureInfo DdiTextureGetInfo(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool DdiTextureGetDeviceFormat(uint32_t, uint32_t, ImgPixelFormat*, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool DdiTextureIsCube(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool DdiTextureExists(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

uint32_t GrTextureGetId(HGrTexture)
{
    ED_NOT_IMPLEMENTED();
    return GR_ID_NONE;
}
void GrTextureFinishPending(HGrTexture)
{
    ED_NOT_IMPLEMENTED();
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
void GrTextureFlushChanges()
{
}
void GrTextureResetWork()
{
}
void GrMaterialFilesUpdate()
{
}
void GrTextureFrameUpdate()
{
}
void GrTextureCubeFrameUpdate()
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
