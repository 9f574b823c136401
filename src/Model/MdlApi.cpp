#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlInt.h"
#include "Model/ModelLocation.h"
#include "Model/ModelWork.h"
#include "Platform/Main/MainCli.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace
{

constexpr float HIGH_ABOVE = 12000;     // any collision mesh; heights are negative
constexpr Vec3 DOWN = {0, 0, 1};
constexpr Vec3 FORWARD = {0, 1, 0};     // of a model

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.keepModelCache = ModelSetCacheHold;
    g_mainServices.suspendImpostors = [](bool on) { ModelSuspendImpostors(on); };
    g_mainServices.forceFullDetail = ModelForceFullDetail;
    g_mainServices.releaseModels = ModelCacheRelease;
    return true;
}();

const MdlSkeletonContent& SkeletonOf(HModel model)
{
    static const MdlSkeletonContent& none = *new MdlSkeletonContent;
    const MdlInstance* instance = MdlGetInstance(model);
    return instance ? *instance->skeleton->content : none;
}

void Combine(HModel model, std::span<const MdlGeometryRef> pieces, std::span<uint32_t> fileFlags)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (instance && ED_CHECK(!pieces.empty()) && ED_CHECK(fileFlags.empty() || fileFlags.size() == pieces.size()))
        MdlCombineParts(*instance, pieces, fileFlags);
}

// A mesh to stand on, seen through the placement of the model, which is on the model stack then.
HGrGeoset PlacedMesh(HModel model, uint32_t mesh)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance || !ED_CHECK(mesh > 0))
        return nullptr;
    // Floors have dozens. All who stand on one look through it in each picture.
    constexpr size_t MOST_INDICES = 3 << 16;
    const std::span<const MdlMesh> meshes = instance->geometry->content->collision;
    if (mesh > meshes.size() || meshes[mesh - 1].indices.size() > MOST_INDICES)
        return nullptr;
    MdlLoadPlacement(*instance);
    return MdlGetCollisionMesh(*instance->geometry, mesh - 1);
}

uint32_t HashOf(std::span<const Vec3> corners)
{
    auto hash = static_cast<uint32_t>(corners.size());
    for (const Vec3& corner : corners)
        hash = std::bit_cast<uint32_t>(corner.z) ^ hash << 4 ^ std::bit_cast<uint32_t>(corner.x) ^
               std::bit_cast<uint32_t>(corner.y);
    return hash;
}
}

MdlInstance* MdlGetInstance(HModel model)
{
    MdlInstance* instance = HandleGetObject(model, MODEL_KEY);
    return ED_CHECK(instance) ? instance : nullptr;
}

// ---- Creation -------------------------------------------------------------------------------------------------------

HModel ModelCreate(const FileRef& file, const Vec3& position, uint32_t flags, const ModelSlotTextures& textures)
{
    const MdlFileRecords records = ModelFileLoad(file);
    return MdlCreate(*records.geometry, *records.skeleton, position, flags, textures);
}

HModel ModelCreateSkeleton(const FileRef& file, const Vec3& position, uint32_t flags, const ModelSlotTextures& textures)
{
    const MdlSkeletonRef base = ModelFileLoad(file, MDL_LOAD_SKELETON).skeleton;
    const MdlSkeletonRef own(new MdlSkeleton(base->File()));
    const MdlGeometryRef geometry(new MdlGeometry(FILE_ID_NONE));
    own->content = base->content;
    const HModel model = MdlCreate(*geometry, *own, position, flags | MODEL_NO_IMPOSTOR, textures);
    MdlGetInstance(model)->base = base;
    return model;
}

void ModelCombineParts(HModel model, std::span<const char16_t* const> pieces, std::span<uint32_t> fileFlags)
{
    std::vector<MdlGeometryRef> geometries;
    for (const char16_t* name : pieces)
        geometries.push_back(ModelFileLoad(name, MDL_LOAD_GEOMETRY).geometry);
    Combine(model, geometries, fileFlags);
}

void ModelCombinePartIds(HModel model, std::span<const FileId> pieces, std::span<uint32_t> fileFlags)
{
    std::vector<MdlGeometryRef> geometries;
    for (const FileId file : pieces)
        geometries.push_back(ModelFileLoad(file, MDL_LOAD_GEOMETRY).geometry);
    Combine(model, geometries, fileFlags);
}

// ---- What it is -----------------------------------------------------------------------------------------------------

bool ModelIsLoaded(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance && instance->Has(MDL_IS_LOADED);
}

bool ModelIsPosed(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance && instance->Has(MDL_POSED);
}

FileRef ModelGetFileName(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance ? instance->skeleton->File() : FileRef(FILE_ID_NONE);
}

uint32_t ModelGetSkeletonFlags(HModel model)
{
    return SkeletonOf(model).flags;
}

uint32_t ModelGetFileFlags(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance ? instance->geometry->content->fileFlags : 0;
}

float ModelGetDefaultScale(HModel model)
{
    const float scale = SkeletonOf(model).defaultScale;
    return scale > 0 ? scale : 1;
}

ModelLocationId ModelGetLinkLocation(HModel model)
{
    return SkeletonOf(model).ownLocation;
}

ModelCylinder ModelGetBoundingCylinder(HModel model, uint32_t kind)
{
    return ED_CHECK(kind < MDL_CYLINDERS) ? SkeletonOf(model).cylinders[kind] : MODEL_DEFAULT_CYLINDER;
}

std::optional<ModelFocus> ModelGetFocusPoint(HModel model)
{
    std::vector<Vec3> points;
    ModelQueryLinkLocation(model, MODEL_CHEST, points);
    if (points.size() != 1)
        return std::nullopt;
    return ModelFocus{points[0], ModelGetBoundingCylinder(model, MODEL_CYLINDER_FOCUS).radius};
}

// ---- Locations and links --------------------------------------------------------------------------------------------

void ModelEnumLinkLocations(HModel model, std::vector<ModelLocationId>& ids)
{
    for (const MdlLocation& location : SkeletonOf(model).locations)
        ids.push_back(ModelLocationId{location.id});
}

void ModelQueryLinkLocation(HModel model, ModelLocationId id, std::vector<Vec3>& positions,
                            std::vector<Vec3>* directions)
{
    const MdlInstance* instance = MdlGetInstance(model);
    if (!instance || !instance->Has(MDL_IS_LOADED))
        return;
    const std::span<const MdlLocation> records = instance->skeleton->content->locations;
    for (size_t i = 0; i < records.size(); ++i)
    {
        if (records[i].id != IdNumber(id))
            continue;
        // Each bone may be scaled so much that what hangs on the last one is nowhere.
        const Vec3 place = GrMatrixGetTranslation(instance->locations[i].matrix);
        const bool isPosed = instance->Has(MDL_POSED) && MdlIsUsable(place);
        positions.push_back(isPosed ? place : instance->position);
        if (directions)
            directions->push_back(isPosed ? GrMatrixTransformVector(instance->locations[i].matrix, FORWARD)
                                          : instance->rowY);
    }
}

bool ModelLink(HModel parent, ModelLocationId location, HModel child, uint32_t flags)
{
    MdlInstance* parentInstance = MdlGetInstance(parent);
    MdlInstance* childInstance = MdlGetInstance(child);
    return parentInstance && childInstance && ModelLinkObjects(*parentInstance, location, *childInstance, flags);
}

void ModelUnlink(HModel parent, ModelLocationId location, HModel child)
{
    MdlInstance* parentInstance = MdlGetInstance(parent);
    MdlInstance* childInstance = MdlGetInstance(child);
    if (parentInstance && childInstance)
        ModelUnlinkObjects(*parentInstance, location, *childInstance);
}

// ---- Appearance -----------------------------------------------------------------------------------------------------

void ModelSetOpacity(HModel model, uint8_t opacity)
{
    if (MdlInstance* instance = MdlGetInstance(model))
        MdlSetTargetOpacity(*instance, opacity);
}

void ModelSetRenderGroup(HModel model, uint32_t category)
{
    const MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return;
    GrModelSetCategory(instance->model.get(), category);
    if (instance->secondModel)
        GrModelSetCategory(instance->secondModel.get(), category);
}

ModelSlotTexture ModelGetTexture(HModel model, uint32_t slot)
{
    const MdlInstance* instance = MdlGetInstance(model);
    ModelSlotTexture textures;
    if (!instance || !ED_CHECK(slot < MDL_SLOTS))
        return textures;
    if (const HGrTexture texture = instance->slots[slot].get())
        textures.texture.reset(HandleDuplicate(texture));
    if (const MdlGeometryTextures* shared = instance->geometry->textures.get(); shared && shared->masks[slot])
        textures.mask.reset(HandleDuplicate(shared->masks[slot].get()));
    return textures;
}

void ModelSetTexture(HModel model, uint32_t slot, HGrTexture texture)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (instance && ED_CHECK(slot < MDL_SLOTS))
        ModelSlotTextureSet(*instance, slot, texture);
}

void ModelRestoreTexture(HModel model, uint32_t slot)
{
    const MdlInstance* instance = MdlGetInstance(model);
    if (!instance || !ED_CHECK(slot < MDL_SLOTS))
        return;
    const MdlGeometryTextures* shared = instance->geometry->textures.get();
    if (instance->slots[slot] && shared && shared->slots[slot])
        GrTextureBlt(instance->slots[slot].get(), {}, shared->slots[slot].get());
}

void ModelEffectAdd(HModel model, uint32_t effect)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (instance && ED_CHECK(effect < 256))
        ModelEffectListAdd(*instance, effect);
}

void ModelEffectRemove(HModel model, uint32_t effect)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (instance && ED_CHECK(effect < 256))
        ModelEffectListRemove(*instance, effect);
}

void ModelSetEffectColor(HModel model, uint32_t index, const GrVector4& color)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (instance && ED_CHECK(index < MDL_EFFECT_COLORS))
        ModelEffectColorSet(*instance, index, color);
}

void ModelSetImpostorDistance(HModel model, float distance)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance || !instance->Has(MDL_IS_LOADED) || !instance->skeleton->content->mayBeImpostor)
        return;
    if (distance == 0)
        distance = instance->skeleton->content->impostorDistance;
    instance->impostorDistance = distance * std::abs(distance);
    const bool isNever = instance->impostorDistance == std::numeric_limits<float>::infinity();
    instance->Set(MDL_USES_IMPOSTOR, !isNever && instance->impostor != 0);
    if (isNever)
        instance->Set(MDL_DIRTY, true);
}

void ModelEnumSequenceSounds(HModel model, uint32_t index, std::vector<const char16_t*>& names)
{
    const MdlSkeletonContent& skeleton = SkeletonOf(model);
    for (const MdlSound& sound : skeleton.sounds)
        if (sound.sequence == index)
            names.push_back(skeleton.soundNames[sound.name]);
}

// ---- Collision ------------------------------------------------------------------------------------------------------

std::optional<float> ModelQueryCollisionHeight(HModel model, const Vec3& point, uint32_t mesh, float radius)
{
    const HGrGeoset geoset = PlacedMesh(model, mesh);
    const float top = point.z - HIGH_ABOVE;
    float distance = std::numeric_limits<float>::max();
    if (!geoset || !GrGeosetCastCylinder(geoset, {point.x, point.y, top}, DOWN, radius, distance))
        return std::nullopt;
    return top + distance;
}

bool ModelBuildCollisionPatch(HModel model, const Vec3& point, uint32_t mesh, float radius, ModelCollisionPatch& patch)
{
    constexpr size_t MOST_CORNERS = 0x10000 / 3 * 3;     // that 16-bit indices can name
    static Array<Vec3>& corners = *new Array<Vec3>;      // keeps its storage
    static std::vector<uint16_t>& indices = *new std::vector<uint16_t>;

    corners.Clear();
    if (const HGrGeoset geoset = PlacedMesh(model, mesh))
        GrGeosetCollectTriangles(geoset, {point.x, point.y, point.z - HIGH_ABOVE}, DOWN, radius, corners);
    if (corners.Count() > MOST_CORNERS)
        corners.Truncate(MOST_CORNERS);
    if (corners.IsEmpty())
    {
        patch = {};
        return true;
    }
    GrTransTransformPoints(GR_TRANS_MODEL, false, corners);
    const uint32_t hash = HashOf(corners);
    if (hash == patch.hash)
        return false;

    while (indices.size() < corners.Count())
        indices.push_back(static_cast<uint16_t>(indices.size()));
    const auto count = static_cast<uint32_t>(corners.Count());
    patch.geoset.reset(GrGeosetCreate(count, GR_FVF_POSITION, corners.Data(), count, indices.data()));
    patch.hash = hash;
    return true;
}

uint32_t ModelIntersectRay(HModel model, const Vec3& origin, const Vec3& direction, float slope, float& distance)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return 0;
    MdlLoadPlacement(*instance);
    for (uint32_t mesh = 0; const HGrGeoset geoset = MdlGetCollisionMesh(*instance->geometry, mesh); ++mesh)
        if (GrGeosetCastCone(geoset, origin, direction, slope, distance))
            return mesh + 1;
    return 0;
}

uint32_t ModelGetWork(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return 0;
    constexpr size_t PIECE = 8, PART = 32, LIGHT = 64;
    const MdlGeometryContent& geometry = *instance->geometry->content;
    const size_t pieces = instance->pieces - MDL_LIGHT_PIECES * instance->lights.size();
    size_t work = PIECE * pieces + PART * geometry.geosets.size() + LIGHT * geometry.lights.size();
    for (const std::span<const MdlVisibilityAction> actions : geometry.visibilityActions)
        work += actions.size();
    for (const MdlMesh& mesh : geometry.collision)
        work += mesh.vertices.size() + mesh.indices.size() / 3;
    return static_cast<uint32_t>(work);     // their file limits all of them
}
