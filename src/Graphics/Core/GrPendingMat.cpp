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
HGrTexture GrTextureCreate(const ImgView&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTexture GrTextureCreateEmpty(ImgPixelFormat, ImgSize, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTexture GrTextureCreateRenderTarget(ImgSize, bool)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTexture GrTextureCreateRenderTargetEx(ImgSize, ImgPixelFormat, bool)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrTextureSetRenderTargetSize(HGrTexture, ImgSize, ImgPixelFormat)
{
    ED_NOT_IMPLEMENTED();
}
HGrTexture GrTextureLoad(const char16_t*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTexture GrTextureDuplicate(HGrTexture)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrTextureBlt(HGrTexture, ImgPoint, HGrTexture, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrTextureBltRect(HGrTexture, ImgPoint, HGrTexture, const ImgRect&, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrTextureAdjustColors(HGrTexture, const GrColorChange&)
{
    ED_NOT_IMPLEMENTED();
}
void GrTextureRemoveLevel(HGrTexture, bool)
{
    ED_NOT_IMPLEMENTED();
}
void GrTextureApplyUnpack(HGrTexture, ImgUnpackHalf)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrTextureSampleAlpha(HGrTexture, float, float, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrTextureSetWorkBudget(bool)
{
    ED_NOT_IMPLEMENTED();
}
HGrTextureCube GrTextureCubeCreate(const ImgCube&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTextureCube GrTextureCubeLoad(const char16_t*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTextureSheet GrTextureSheetCreate(ImgSize)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTexture GrTextureSheetGetTexture(HGrTextureSheet, ImgSize, ImgRect&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrTextureSheetCanFit(HGrTextureSheet, ImgSize)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrTexture GrTextureSheetGetFullTexture(HGrTextureSheet)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrTextureSheetIsFull(HGrTextureSheet)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrTextureGetId(CIGrTexture&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrTextureKind GrTextureGetKind(CIGrTexture&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrTextureIsIdle(CIGrTexture&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrTextureFinishPending(CIGrTexture&)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrTextureGetCloneCount()
{
    ED_NOT_IMPLEMENTED();
    return {};
}
CIGrTexture* GrTextureFromHandle(HGrTexture)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrRef<CIGrTexture> IGrTextureCreate(const ImgView&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
CIGrTextureSheet* GrTextureSheetCreateObject(ImgSize, ImgPixelFormat, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrTextureSheetRelease(CIGrTextureSheet*)
{
    ED_NOT_IMPLEMENTED();
}
GrRef<CIGrTexture> GrTextureSheetUpload(CIGrTextureSheet&, ImgSize, const ImgView&, ImgRect&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrTextureSheetIsFull(CIGrTextureSheet&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrTextureSheetCanFit(CIGrTextureSheet&, ImgSize)
{
    ED_NOT_IMPLEMENTED();
    return {};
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
