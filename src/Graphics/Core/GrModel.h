// Models: what a device draws. A model is a list of parts, each a geoset with a material, and the matrices of its bones.
//
// Each frame the owner sets the transforms, binds the model to the current view and hands it to GrDeviceRenderModels.
// From then until the batch is submitted, its geosets, materials, lights and view must stay as they are.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrBound.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrMath.h"

#include <span>

constexpr uint32_t GR_MODEL_CATEGORIES = 9;

// --- Creation; null when a handle is dead ---

// One part for each geoset. Parts are visible and white, unless the optional lists say otherwise.
HGrModel GrModelCreate(std::span<const HGrGeoset> geosets, std::span<const HGrMaterial> materials,
                       std::span<const uint32_t> visible = {}, std::span<const uint32_t> colors = {});

// Where a geoset goes when several are merged, and how its texture coordinates move.
struct GrMergePlace
{
    GrVector4 x, y, z;           // rows of the matrix
    Vec3 textureX, textureY;     // each (x, y, translation)
};

// What a merged geoset gets in a texture-coordinate set that it lacks: four bits a set, set 0 in the lowest.
enum GrMergeFill : uint32_t
{
    GR_MERGE_AS_MOVED = 0,
    GR_MERGE_POSITION = 1,     // its place in x and y
    GR_MERGE_ZERO = 2
};

// A model of one part that holds all the geosets, which keep their indices from now on. Null too when they have more vertices
// than 16-bit indices can name, or several ranges.
HGrModel GrModelCreateMerged(std::span<const HGrGeoset> geosets, HGrMaterial material,
                             std::span<const GrMergePlace> places, uint32_t fills);

// The copy shares geosets and materials. It is in category 0, and its id is 0.
HGrModel GrModelClone(HGrModel model);

// --- Appearance ---

void GrModelSetColor(HGrModel model, uint32_t argb);
void GrModelSetPartColor(HGrModel model, uint32_t part, uint32_t argb);
void GrModelSetAlpha(HGrModel model, uint8_t alpha);
void GrModelSetFade(HGrModel model, uint8_t alpha);     // besides its own alpha, which stays: for whoever shows it
void GrModelShow(HGrModel model, bool visible);
void GrModelShowPart(HGrModel model, uint32_t part, bool visible);
void GrModelSetCategory(HGrModel model, uint32_t category);     // below GR_MODEL_CATEGORIES
void GrModelSetId(HGrModel model, uint32_t id);                 // any number of the owner's; reports name it
void GrModelSetPartConstant(HGrModel model, uint32_t part, GrMatConst constant, const GrVector4& value);

// --- Geometry and materials ---

// Bones keep their matrices.
void GrModelSetGeoset(HGrModel model, uint32_t part, HGrGeoset geoset);
void GrModelSetGeosets(HGrModel model, std::span<const HGrGeoset> geosets);
void GrModelSetMaterial(HGrModel model, uint32_t part, HGrMaterial material);
void GrModelSetMaterialAll(HGrModel model, HGrMaterial material);

void GrModelSetLightZone(std::span<const HGrModel> models, HGrLightZone zone);     // null: none
void GrModelResetLightZone(std::span<const HGrModel> models);                      // to the default zone

// --- Transforms ---

// Copies the current matrix of the model stack. One that is not finite, or too far away, becomes the identity.
void GrModelSetTransform(HGrModel model, uint32_t bone);
void GrModelSetTransform(HGrModel model, uint32_t bone, const GrMatrix& matrix);     // past the stack
uint32_t GrModelGetBoneCount(HGrModel model);     // up to the last that a part follows; no other has a matrix
void GrModelResetTransform(HGrModel model, uint32_t bone);
void GrModelLoadTransform(HGrModel model, uint32_t bone);     // back onto the model stack
void GrModelSetTextureTransform(HGrModel model, uint32_t stage);
void GrModelSetBumpTransform(HGrModel model, uint32_t stage);

void GrModelBindCurrentView(HGrModel model);
class GrView* GrModelBindCurrentViewMany(std::span<const HGrModel> models);

// --- Queries ---

enum GrModelRayFlags : uint32_t
{
    GR_RAY_SKIP_TRANSLUCENT = 1
};

// Lowers the distance to the nearest hit before it and answers true, or false without one. The direction has length 1;
// with a spread, the ray widens by it for each unit of length.
bool GrModelIntersectRay(HGrModel model, const Vec3& origin, const Vec3& direction, float spread, float& distance,
                         uint32_t flags);

// While a cache holds a model, its end is a failed check.
void GrModelCacheAddRef(std::span<const HGrModel> models);
void GrModelCacheRelease(std::span<const HGrModel> models);
