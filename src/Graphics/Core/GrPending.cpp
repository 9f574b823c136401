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
void GrDeviceRenderModels(HGrDevice, std::span<const HGrModel>, uint32_t)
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
}
void GrLightEndBatch()
{
}
void GrLightEndFrame()
{
}
uint32_t DdiModelGetId(uint32_t)
{
    ED_NOT_IMPLEMENTED();
    return {};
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
