// Functions whose code is still to come: the module that gets it takes its lines out of here.
#include "Base/Error/Check.h"
#include "Graphics/Core/EvtGr.h"
#include "Graphics/Core/GrBound.h"
#include "Graphics/Core/GrCull.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrLight.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrMatrix.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Core/grint.h"

uint32_t GrPerfAddCounter(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrPerfGetCounter(uint32_t, GrPerfForm)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrPerfGraph GrPerfGraphCreate(const GrPerfGraphSetup&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrPerfGraphShow(HGrPerfGraph, std::span<const float>)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrMatConstDefine(const char*, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrMatConstDefineVector(const char*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const char* GrMatConstGetName(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrBound GrBoundFromBox(const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrBound GrBoundFromPoints(size_t, const void*, size_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrBound GrBoundFromSpheres(std::span<const GrSphere>)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrBoundBoxOverlap(const GrBound&, const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
float GrBoundRaySphere(const GrSphere&, const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrBoundConeSphere(const GrSphere&, const Vec3&, const Vec3&, float)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrBoundVisibility GrBoundCull(const GrBound&, const GrCullData&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrFvfLayout GrFvfMake(bool, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void ConvertFvf(void*, uint32_t, GrFvf, const void*, GrFvf, uint32_t, const GrMatrix*, bool)
{
    ED_NOT_IMPLEMENTED();
}
void DdiConvertFvf(void*, GrFvf, const void*, GrFvf, uint32_t, const GrMatrix*)
{
    ED_NOT_IMPLEMENTED();
}
void DdiFvfPlaneDistances(float*, const void*, GrFvf, uint32_t, const GrPlane*)
{
    ED_NOT_IMPLEMENTED();
}
void GrFvfTransformTexCoords(void*, uint32_t, GrFvf, uint32_t, uint32_t, const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrFvfPackVector(const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrMatrixSetIdentity(GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
}
GrMatrix GrMatrixMultiply(const GrMatrix&, const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix GrMatrixMultiplyRows(const GrMatrix&, const GrMatrixRows&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix GrMatrixPreMultiplyRows(const GrMatrixRows&, uint32_t, const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrMatrixInvertRigid(GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
}
void GrMatrixInvert(GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
}
float GrMatrixGetMaxScale(const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix GrMatrixFromRows(const GrVector4&, const GrVector4&, const GrVector4&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix GrMatrixFromAxes2d(const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix GrMatrixLookTowards(const Vec3&, const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrMatrixStrip(GrMatrix&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
GrMatrix GrMatrixTranslateLocal(const GrMatrix&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix GrMatrixTranslateWorld(const GrMatrix&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
Vec3 GrMatrixInverseTransformPoint(const GrMatrix&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
Vec3 GrMatrixInverseTransformVector(const GrMatrix&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix4x4 GrMatrixToDeviceAffine(const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix4x4 GrMatrixToDeviceProjection(const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrMatrix4x4 GrMatrixToDeviceTexture2d(const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
Vec3 Vec3TriangleNormal(const Vec3&, const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrTransLoadIdentity(GrTransStack)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransLoadMatrix(GrTransStack, const GrMatrix&)
{
    ED_NOT_IMPLEMENTED();
}
const GrMatrix& GrTransGetMatrix(GrTransStack)
{
    ED_NOT_IMPLEMENTED();
    return GR_MATRIX_IDENTITY;
}
void GrTransPush(GrTransStack)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransPop(GrTransStack, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransPopPush(GrTransStack, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransPopRelative(GrTransStack)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransTranslate(GrTransStack, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransRotate(GrTransStack, const Vec3&, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransScale(GrTransStack, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransScaleXyz(GrTransStack, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransScaleTranslate(GrTransStack, const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransMultiplyAxes(GrTransStack, const GrMatrixRows&)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransLookAt(GrTransStack, const Vec3&, const Vec3&, const Vec3&)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransFrustum(GrTransStack, const Rect&, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransPerspective(GrTransStack, float, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransOrtho(GrTransStack, const Rect&, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransMultiplyScreenRect(GrTransStack, const Rect&, const Rect&, const Vec2&, const Vec2&, bool)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransMultiplyInverse(GrTransStack)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransStrip(GrTransStack, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransTransformPoints(GrTransStack, bool, std::span<Vec3>)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransTransformVectors(GrTransStack, bool, std::span<Vec3>)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransTransformPlanes(std::span<GrPlane>)
{
    ED_NOT_IMPLEMENTED();
}
Vec3 GrTransUnproject(bool, float, float)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
Vec3 GrTransScreenRay(float, float)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
Vec2 GrTransGetProjectionSlopes()
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrView* GrTransGetCurrentView()
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrViewAddRef(GrView*)
{
    ED_NOT_IMPLEMENTED();
}
void GrViewRelease(GrView*)
{
    ED_NOT_IMPLEMENTED();
}
void GrTransSetOccluders(std::span<const GrOccluder>)
{
    ED_NOT_IMPLEMENTED();
}
const GrMatrix& GrViewGetViewMatrix(const GrView*)
{
    ED_NOT_IMPLEMENTED();
    return GR_MATRIX_IDENTITY;
}
HGrLight GrLightCreate(GrLightKind, uint32_t, float)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrLight GrLightCreateInZone(HGrLightZone, GrLightKind, uint32_t, float)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrLightEnable(HGrLight)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightDisable(HGrLight)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightSetColor(HGrLight, uint32_t, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightSetSecondColor(HGrLight, uint32_t, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightSetRange(HGrLight, float, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightSetDirection(HGrLight, const Vec3&, bool)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightSetPosition(HGrLight, const Vec3&, bool)
{
    ED_NOT_IMPLEMENTED();
}
HGrLightZone GrLightZoneCreate(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrLightZoneSetCurrent(HGrLightZone)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightZoneResetCurrent()
{
    ED_NOT_IMPLEMENTED();
}
void GrLightZoneSetPartition(HGrLightZone, const Rect&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
HGrModel GrModelCreateMerged(std::span<const HGrGeoset>, HGrMaterial, std::span<const GrMergePlace>, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
HGrModel GrModelClone(HGrModel)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrModelSetColor(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetPartColor(HGrModel, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetAlpha(HGrModel, uint8_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelShow(HGrModel, bool)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelShowPart(HGrModel, uint32_t, bool)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetCategory(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetId(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetPartConstant(HGrModel, uint32_t, uint32_t, const GrVector4&)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetGeoset(HGrModel, uint32_t, HGrGeoset)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetGeosets(HGrModel, std::span<const HGrGeoset>)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetMaterial(HGrModel, uint32_t, HGrMaterial)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetMaterialAll(HGrModel, HGrMaterial)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetLightZone(std::span<const HGrModel>, HGrLightZone)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelResetLightZone(std::span<const HGrModel>)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetTransform(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelResetTransform(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelLoadTransform(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetTextureTransform(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetBumpTransform(HGrModel, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelBindCurrentView(HGrModel)
{
    ED_NOT_IMPLEMENTED();
}
bool GrModelIntersectRay(HGrModel, const Vec3&, const Vec3&, float, float&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrModelCacheAddRef(std::span<const HGrModel>)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelCacheRelease(std::span<const HGrModel>)
{
    ED_NOT_IMPLEMENTED();
}
HGrDevice GrDeviceCreate(GrApi, uint32_t, HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceSetDefault(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
}
bool GrDeviceExists()
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrDeviceGetDefaultId()
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrApi GrDeviceGetApi(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrApi GrDeviceChooseApi()
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrDeviceQueryApi(GrApi, uint32_t, std::span<char16_t>, GrAdapterInfo*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrDeviceEnumMode(GrApi, uint32_t, uint32_t, GrDisplayMode&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceClear(HGrDevice, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceRenderModels(HGrDevice, std::span<const HGrModel>, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
bool GrDeviceFlush(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceEndFrame(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceReset(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrDeviceGetResetCount(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceSetSetting(HGrDevice, GrBank, GrSetting, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSelectSettingBank(HGrDevice, GrBank)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrDeviceGetSetting(HGrDevice, GrSetting)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrDeviceGetBankSetting(HGrDevice, GrBank, GrSetting)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrBank GrDeviceGetSettingBank(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrDeviceApplySettings(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceDisableCaps(HGrDevice, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSetDebugMode(HGrDevice, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrDeviceGetDebugMode(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceSetFog(HGrDevice, uint32_t, float, float)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSetHaze(HGrDevice, float, float)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t GrDevicePushFog(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDevicePopFog(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSetClipPlanes(HGrDevice, std::span<const GrPlane>)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSetViewport(HGrDevice, const Rect&)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSetRenderTarget(HGrDevice, HGrTexture, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSetConstant(HGrDevice, uint32_t, const GrVector4&)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceTouchTextures(HGrDevice, std::span<const HGrTexture>)
{
    ED_NOT_IMPLEMENTED();
}
bool GrDevicePrepareMaterial(HGrDevice, HGrMaterial)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceSetCursor(HGrDevice, HGrTexture, POINT)
{
    ED_NOT_IMPLEMENTED();
}
void GrDeviceSetWindowTitle(HGrDevice, const char16_t*)
{
    ED_NOT_IMPLEMENTED();
}
HWND GrDeviceGetWindow(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceImeCommand(HGrDevice, uint32_t, uintptr_t, uintptr_t)
{
    ED_NOT_IMPLEMENTED();
}
bool GrDeviceCopyBackBuffer(HGrDevice, HGrTexture)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceCaptureBackBuffer(HGrDevice, ImgPixelFormat, const DdiSize&, void*)
{
    ED_NOT_IMPLEMENTED();
}
void EvtGrValidateDevice(EvtContext*, HGrDevice)
{
    ED_NOT_IMPLEMENTED();
}
void EvtGrReleaseDevice()
{
    ED_NOT_IMPLEMENTED();
}
DdiPacket* GrDeviceAllocPacket(uint32_t, uint32_t, size_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrDevice* GrDeviceGet(HGrDevice)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrDeviceBeginBatch(GrDevice&)
{
    ED_NOT_IMPLEMENTED();
}
bool GrDeviceEndBatch(GrDevice&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrDeviceSubmit(GrDevice&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool GrDeviceSendSettings(GrDevice&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrDeviceGetShaderQuality(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
float GrDeviceSmoothFrameTime(float)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrPerfEndFrame()
{
    ED_NOT_IMPLEMENTED();
}
void GrPerfCount(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrViewPurge()
{
    ED_NOT_IMPLEMENTED();
}
void GrModelSetCategory(GrModel&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrModelResetTransform(GrModel&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
std::span<const GrMatrix> GrModelGetTransformSet(GrModel&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const GrMatrix* GrModelGetBoneMatrix(GrModel&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
std::span<const GrSphere> GrModelGetSpheres(GrModel&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
std::span<const GrMatrix> GrModelGetTextureTransforms(GrModel&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
std::span<const GrMatrix> GrModelGetBumpTransforms(GrModel&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
GrGeometry* GrModelGetPartGeoset(GrModel&, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t GrModelGetId(GrModel&)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void GrModelQueueRelease(uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
void GrLightEndBatch()
{
    ED_NOT_IMPLEMENTED();
}
void GrLightEndFrame()
{
    ED_NOT_IMPLEMENTED();
}
const GrVector4* DdiDeviceGetConstants(uint32_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool DdiDeviceGetSetting(uint32_t, uint32_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
bool DdiDeviceGetBank(uint32_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
uint32_t DdiDeviceGetWindowMode(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const char* DdiDeviceGetWindowTitle(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void DdiDeviceSetSetting(uint32_t, uint32_t, uint32_t, uint32_t, bool)
{
    ED_NOT_IMPLEMENTED();
}
void DdiDeviceSelectBank(uint32_t, uint32_t, bool)
{
    ED_NOT_IMPLEMENTED();
}
void DdiDeviceNotifyReset(uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
uint32_t DdiModelGetId(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void DdiViewGetMatrices(uint32_t, DdiViewMatrices&)
{
    ED_NOT_IMPLEMENTED();
}
const GrPlane* DdiModelGetDepthPlanes(uint32_t, uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const GrMatrix* DdiModelGetTransforms(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const GrMatrix4x4* DdiModelGetTransforms4x4(uint32_t, uint32_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const GrVector4* DdiModelGetTransforms3x4(uint32_t, uint32_t, uint32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const GrVector4* DdiModelGetBumpMatrices(uint32_t, uint32_t, const int32_t*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
const GrMatrix4x4* DdiModelGetTextureTransforms(uint32_t, uint32_t, const int32_t*, const bool*)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
DdiPerfGraphData DdiPerfGraphGetData(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
void DdiPerfGraphSetToggles(uint32_t, uint32_t)
{
    ED_NOT_IMPLEMENTED();
}
