#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlInt.h"
#include "Model/MdlMatBuild.h"
#include "Model/ModelWork.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace
{
// What stands for a model that can't be shown.
constexpr GrBuildCylinder WHITE_PRISM = {.centre = {}, .z0 = -72, .z1 = 0, .radius = 36, .segments = 4};

constexpr GrVector4 FIRST_COLOR = {0.4f, 0.4f, 0.5f, 1};

// Reports name graphics models by their files.
constexpr uint32_t ID_MODEL = 0xF0000000;
constexpr uint32_t ID_COMBINED = 0xE0000000;

constexpr uint32_t CATEGORY_COMBINED = 1;

uint32_t s_instances = 0;
uint32_t s_attached = 0;     // of them, by movements

// Bones, places for others, all that is drawn or draws, and what that is told in each frame. Maps have up to 65,535 things,
// and movements bring others anew in each frame.
constexpr uint32_t MOST_PIECES = 1 << 20, MOST_ATTACHED_PIECES = 1 << 18;
uint32_t s_pieces = 0;
uint32_t s_attachedPieces = 0;
bool s_holdsCache = false;

uint32_t CountPieces(const MdlInstance& instance)
{
    constexpr size_t TABLES = 16;         // of what has particles, which take as much room as so many others
    constexpr size_t CLOTH_WORK = 64;     // constraints and collisions, which take as long as one of the others
    const MdlGeometryContent& geometry = *instance.geometry->content;
    const std::vector<uint32_t>& parts = instance.geometry->parts->materials;
    size_t constants = 0;
    for (const uint32_t material : parts)
        if (material >= geometry.materials.size())
        {
            const MdlBinaryMaterial& own = geometry.binaryMaterials[material - geometry.materials.size()];
            constants += own.endConstant - own.firstConstant;
        }
    size_t clothWork = 0;
    for (const MdlCloth& cloth : geometry.cloth)
    {
        const size_t vertices = cloth.vertices.size() / (3 + 2 * cloth.texCoordSets);
        clothWork += cloth.iterations * (cloth.constraints[0].size() + cloth.shapes.size() * vertices);
    }
    const MdlSkeletonContent& skeleton = *instance.skeleton->content;
    return static_cast<uint32_t>(skeleton.locations.size() + skeleton.motions.front()->bones.size() + parts.size() +
                                 constants + geometry.sources.size() + geometry.lightningSources.size() +
                                 geometry.lightningTargets.size() + geometry.streaks.size() +
                                 TABLES * geometry.emitters.size() + MDL_LIGHT_PIECES * geometry.lights.size() +
                                 clothWork / CLOTH_WORK);
}

// False when there are enough.
bool TakePieces(MdlInstance& instance, uint32_t count)
{
    const bool isAttached = !instance.attachedBy.empty();
    uint32_t& taken = isAttached ? s_attachedPieces : s_pieces;
    taken -= std::exchange(instance.pieces, 0);
    if (count > (isAttached ? MOST_ATTACHED_PIECES : MOST_PIECES) - taken)
        return false;
    taken += instance.pieces = count;
    return true;
}

void ReleaseChildren(MdlInstance& instance, MdlLinkLocation& location)
{
    while (!location.children.empty())
    {
        const GrRef<MdlInstance> child = location.children.back();
        location.children.pop_back();
        --instance.childCount;
        ModelRebindEmitters(*child, nullptr);
        child->Set(MDL_LINKED, false);
    }
}

void ReleaseLocations(MdlInstance& instance)
{
    for (MdlLinkLocation& location : instance.locations)
        ReleaseChildren(instance, location);
    instance.locations = {};
}

// Others can still hang on it, unless there are too many pieces even for that.
void MakePrism(MdlInstance& instance)
{
    const size_t locations = instance.skeleton->content->locations.size();
    if (TakePieces(instance, static_cast<uint32_t>(locations)))
        instance.locations.resize(locations);
    else
        ReleaseLocations(instance);
    const Owned<HGrMaterial> white(GrBuildColorMaterial(0xFFFFFFFF));
    instance.model.reset(GrBuildDiscModel(WHITE_PRISM, white.get()));
    instance.Set(MDL_IS_LOADED, false);
    instance.reach = std::hypot(WHITE_PRISM.radius, WHITE_PRISM.z0);
}

// Everything that MdlBuild makes.
void ClearBuilt(MdlInstance& instance)
{
    instance.model.reset();
    instance.secondModel.reset();
    instance.depthModel.reset();
    instance.emitters.clear();
    instance.emitterIsOn.clear();
    instance.cloth.clear();
    instance.lights.clear();
    instance.lightning.clear();
    instance.streaks.clear();
    TakePieces(instance, 0);
}

void SetContentFlags(MdlInstance& instance)
{
    const MdlGeometryContent& geometry = *instance.geometry->content;
    const MdlSkeletonContent& skeleton = *instance.skeleton->content;
    const MdlMotion& motion = *skeleton.motions.front();
    instance.Set(MDL_FULL_PASS, skeleton.needsFullPass || geometry.options & MDL_GEOMETRY_FULL_PASS ||
                                    !geometry.lights.empty() || !motion.textureTracks.empty() ||
                                    !geometry.streaks.empty());
    instance.Set(MDL_HAS_COLOR_TRACKS, !motion.colorTracks.empty());
    instance.Set(MDL_HAS_MATERIAL_TRACKS, !geometry.constants.empty());
}

// One graphics model with all parts, run by run.
bool MakeModel(MdlInstance& instance, const MdlGeometryParts& parts)
{
    std::vector<HGrGeoset> geosets;
    for (const Owned<HGrGeoset>& geoset : parts.geosets[0])
        geosets.push_back(geoset.get());
    const auto add = [&geosets](const auto& run)
    {
        for (const auto& part : run)
            geosets.push_back(part.get());
    };
    add(instance.emitters);
    add(instance.cloth);
    add(instance.lightning);
    add(instance.streaks);

    std::vector<HGrMaterial> materials;
    for (const uint32_t material : parts.materials)
        materials.push_back(instance.opaqueMaterials->slots[material].material.get());
    const std::vector<uint32_t> colors(geosets.size(), MdlGetColor(instance));
    instance.model.reset(GrModelCreate(geosets, materials, {}, colors));
    return instance.model != nullptr;
}

// Those that nothing changes any more.
void SetLastingTransforms(const MdlInstance& instance, const MdlGeometryParts& parts)
{
    const HGrModel model = instance.model.get();
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    if (parts.identityTransform)
        GrModelSetTextureTransform(model, *parts.identityTransform);
    if (parts.projectedTransform)
        MdlSetProjection(model, *parts.projectedTransform);
    if (parts.worldBone < GrModelGetBoneCount(model))
        GrModelResetTransform(model, parts.worldBone);
}

// Children stay at locations that the new skeleton has too.
void TakeOverLocations(MdlInstance& instance, std::vector<MdlLinkLocation> old, std::span<const MdlLocation> oldRecords)
{
    const std::span<const MdlLocation> records = instance.skeleton->content->locations;
    instance.locations.clear();
    instance.locations.resize(records.size());
    std::vector<bool> isTaken(records.size());
    for (size_t i = 0; i < old.size(); ++i)
    {
        size_t place = 0;
        while (place < records.size() && (isTaken[place] || records[place].id != oldRecords[i].id))
            ++place;
        if (place == records.size())
        {
            ReleaseChildren(instance, old[i]);
            continue;
        }
        isTaken[place] = true;
        instance.locations[place] = std::move(old[i]);
        instance.locations[place].isOn = true;
    }
}

// The new skeleton's table has the same sequences in the same order.
const MdlSequence* SameSequence(const MdlSequence* sequence, const MdlSkeletonContent& from,
                                const MdlSkeletonContent& to)
{
    const size_t index = sequence ? static_cast<size_t>(sequence - from.sequences.data()) : 0;
    return index < to.sequences.size() ? &to.sequences[index] : nullptr;
}

void AddDeformersAgain(MdlInstance& instance, const std::vector<MdlDeformerState>& old, const MdlSkeletonContent& from)
{
    std::vector<const MdlSequence*> done;
    for (const MdlDeformerState& state : old)
    {
        const MdlSequence* sequence = SameSequence(state.sequence, from, *instance.skeleton->content);
        if (!sequence || std::ranges::find(done, sequence) != done.end())
            continue;
        done.push_back(sequence);
        MdlAddDeformer(instance, *sequence, 0, state.weight, state.flags);
    }
}
}

MdlInstance::MdlInstance(MdlGeometry& theGeometry, MdlSkeleton& theSkeleton, const Vec3& thePosition,
                         uint32_t createFlags)
    : geometry(&theGeometry), skeleton(&theSkeleton), flags(createFlags | MDL_DIRTY | MDL_TURNED), position(thePosition)
{
    ++s_instances;
    const MdlSkeletonContent& content = *skeleton->content;
    if (!content.sequences.empty())
        primary = {0, content.sequences.front().start, &content.sequences.front()};
    effectColors[MDL_COLOR_WHOLE] = FIRST_COLOR;

    impostorDistance = std::numeric_limits<float>::infinity();
    if (!Has(MODEL_NO_IMPOSTOR) && content.mayBeImpostor)
    {
        impostor = MdlImpostorRegister(*this);
        impostorDistance = content.impostorDistance * content.impostorDistance;
        Set(MDL_USES_IMPOSTOR, impostor != 0);
    }
}

MdlInstance::~MdlInstance()
{
    ReleaseLocations(*this);
    ModelMaterialSetRelease(opaqueMaterials);
    ModelMaterialSetRelease(fadedMaterials);
    ClearBuilt(*this);
    MdlImpostorUnregister(impostor);

    geometry = {};
    skeleton = {};
    base = {};
    s_attached -= !attachedBy.empty();
    if (--s_instances == 0 && !s_holdsCache)
        ModelDataFlush();
}

const MdlMotion& MdlInstance::Motion(const MdlSequence* sequence) const
{
    return *skeleton->content->motions[sequence ? sequence->motion : 0];
}

HModel MdlCreate(MdlGeometry& geometry, MdlSkeleton& skeleton, const Vec3& position, uint32_t flags,
                 const ModelSlotTextures& textures, std::vector<MdlSkeletonRef> attachedBy)
{
    auto* instance = new MdlInstance(geometry, skeleton, position, flags);
    instance->attachedBy = std::move(attachedBy);
    s_attached += !instance->attachedBy.empty();
    const HModel model = HandleCreate(instance, "HModel", MODEL_KEY);
    for (size_t slot = 0; slot < textures.size(); ++slot)
        if (textures[slot])
            instance->slots[slot].reset(HandleDuplicate(textures[slot]));
    MdlBuild(*instance);
    return model;
}

uint32_t MdlCountAttached()
{
    return s_attached;
}

bool ModelIsRoomShort()
{
    return s_pieces > MOST_PIECES / 4 * 3;
}

void MdlBuild(MdlInstance& instance)
{
    if (!ED_CHECK(!instance.model))
        return;
    MdlGeometry& geometry = *instance.geometry;
    const MdlSkeletonContent& skeleton = *instance.skeleton->content;
    if (geometry.content->IsEmpty() || skeleton.sequences.empty())
        return MakePrism(instance);
    const MdlGeometryParts& parts = MdlGetParts(geometry, *instance.skeleton);
    if (!parts.fits)
    {
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Model: the parts of '%S' don't fit together",
                     FileShownName(instance.skeleton->File()).Text());
        return MakePrism(instance);
    }
    if (!TakePieces(instance, CountPieces(instance)))
        return MakePrism(instance);
    instance.locations.resize(skeleton.locations.size());

    instance.Set(MDL_IS_LOADED, true);
    instance.reach = parts.reach;
    SetContentFlags(instance);
    ModelLoadSlotTextures(instance);
    ModelAcquireMaterials(instance);
    if (!MdlCreateEffects(instance) || !MakeModel(instance, parts))
    {
        ClearBuilt(instance);
        return MakePrism(instance);
    }
    if (instance.opacity != 255)
        MdlBindMaterials(instance);
    MdlUpdateDepthModel(instance);
    instance.detail |= 1 | (instance.Has(MODEL_READY_AT_ONCE) ? uint32_t{MDL_DETAIL_READY} : 0);

    GrModelSetId(instance.model.get(),
                 IdNumber(instance.skeleton->File().id) | (instance.base ? ID_COMBINED : ID_MODEL));
    SetLastingTransforms(instance, parts);
    ModelShowEffects(instance);

    if (!instance.Has(MODEL_NO_AMBIENT_SOUNDS))
        MdlPlayAmbientSounds(instance);
    ModelDiagnosticDisplayRebuild(instance);
    for (const MdlLinkLocation& location : instance.locations)
        for (const GrRef<MdlInstance>& child : location.children)
            ModelRebindEmitters(*child, &instance);
    MdlAttachFirstModel(instance);
}

const ModelMaterialSet& MdlGetMaterials(const MdlInstance& instance)
{
    const bool isFaded = !instance.Has(MDL_OPAQUE_ONLY) && instance.opacity < 255;
    return isFaded ? *instance.fadedMaterials : *instance.opaqueMaterials;
}

void MdlBindMaterials(MdlInstance& instance)
{
    const MdlGeometryParts& parts = *instance.geometry->parts;
    const ModelMaterialSet& set = MdlGetMaterials(instance);
    for (const uint32_t run : {MDL_RUN_GEOSETS, MDL_RUN_CLOTH})
        for (uint32_t part = parts.firstPart[run]; part < parts.firstPart[run + 1]; ++part)
            GrModelSetMaterial(instance.model.get(), part, set.slots[parts.materials[part]].material.get());
}

namespace
{
bool IsSolid(const MdlGeometryContent& geometry)
{
    const auto isSolid = [&](const MdlGeoset& geoset)
    {
        constexpr uint32_t OPAQUE = 2;
        return geoset.material < geometry.materials.size() && geometry.materials[geoset.material].sortOrder <= OPAQUE &&
               geometry.materials[geoset.material].stages.front().operation == GR_OP_REPLACE;
    };
    return std::ranges::all_of(geometry.geosets, isSolid);
}
}

void MdlUpdateDepthModel(MdlInstance& instance)
{
    const bool isFaded = instance.opacity > 0 && instance.opacity < 255 && !instance.Has(MDL_OPAQUE_ONLY) &&
                         IsSolid(*instance.geometry->content);
    if (isFaded == (instance.depthModel != nullptr))
        return;
    instance.depthModel.reset();
    if (!isFaded)
        return;
    // Each side is drawn as the colours are: else the depths would differ by the least bit.
    std::vector<HGrGeoset> geosets;
    std::vector<HGrMaterial> materials;
    const auto add = [&](HGrGeoset geoset, uint32_t material)
    {
        const ModelMaterialDefaults& defaults = ModelMaterialDefaultsGet();
        const auto all = instance.geometry->content->materials;
        const bool isTwoSided = material < all.size() && all[material].flags & GR_MATERIAL_TWO_SIDED;
        geosets.push_back(geoset);
        materials.push_back((isTwoSided ? defaults.depthTwoSided : defaults.depth).get());
    };
    const MdlGeometryParts& parts = *instance.geometry->parts;
    const uint32_t level = instance.detail & MDL_DETAIL_LEVEL;
    uint32_t part = parts.firstPart[MDL_RUN_GEOSETS];
    for (const Owned<HGrGeoset>& geoset : parts.geosets[level ? MathLowestBit(level) : 0])
        add(geoset.get(), parts.materials[part++]);
    part = parts.firstPart[MDL_RUN_CLOTH];
    for (const Owned<HGrCloth>& cloth : instance.cloth)
        add(cloth.get(), parts.materials[part++]);
    if (geosets.empty())
        return;
    instance.depthModel.reset(GrModelCreate(geosets, materials));
    MdlShowParts(instance);
    instance.Set(MDL_DIRTY, true);
}

void MdlSetProjection(HGrModel model, uint32_t transform)
{
    // From the screen's -1 to 1, y upwards, to the texture's 0 to 1.
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransTranslate(GR_TRANS_TEXTURE, {0.5f, 0.5f, 0});
    GrTransScaleXyz(GR_TRANS_TEXTURE, {0.5f, -0.5f, 1});
    GrModelSetTextureTransform(model, transform);
}

void MdlCombineParts(MdlInstance& instance, std::span<const MdlGeometryRef> pieces, std::span<uint32_t> fileFlags)
{
    if (!instance.base || !instance.base->content->isCompositeBase)
    {
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Model: nothing can be combined on '%S'",
                     FileShownName(instance.skeleton->File()).Text());
        return;
    }
    // As long as it holds its materials, the new ones needn't wait for their textures: who changes clothes stays in sight.
    const Owned<HGrModel> former = std::move(instance.model);
    if (instance.opaqueMaterials)
        instance.Set(instance.opaqueMaterials->instanceFlags, false);
    ModelMaterialSetRelease(instance.opaqueMaterials);
    ModelMaterialSetRelease(instance.fadedMaterials);
    ClearBuilt(instance);
    if (instance.detail & MDL_DETAIL_FADES_IN)
        instance.Set(MODEL_READY_AT_ONCE, false);
    instance.detail &= 1;

    // States point into the old content, so it stays until they have moved.
    const std::shared_ptr<const MdlSkeletonContent> old = instance.skeleton->content;
    const std::vector<MdlDeformerState> deformers = std::exchange(instance.deformers, {});
    const bool isWhole =
        std::ranges::none_of(pieces, [](const MdlGeometryRef& piece) { return piece->content->IsEmpty(); });
    MdlCombined combined = {std::make_shared<MdlGeometryContent>(), instance.base->content};
    if (isWhole && !combined.skeleton->sequences.empty())
        combined = ModelCombineGeometries(*instance.base, pieces, instance.slots, instance.Has(MODEL_ONLY_OWN_TEXTURES),
                                          fileFlags);
    instance.geometry->SetContent(std::move(combined.geometry));
    instance.skeleton->content = std::move(combined.skeleton);

    instance.primary.sequence = SameSequence(instance.primary.sequence, *old, *instance.skeleton->content);
    if (instance.blend.partner.sequence)
        instance.blend.partner.sequence =
            SameSequence(instance.blend.partner.sequence, *old, *instance.skeleton->content);
    TakeOverLocations(instance, std::move(instance.locations), old->locations);
    MdlBuild(instance);
    for (const HGrModel model : {instance.model.get(), instance.secondModel.get()})
        if (model)
            GrModelSetCategory(model, CATEGORY_COMBINED);
    AddDeformersAgain(instance, deformers, *old);
    instance.visibilityGroups = ~0u;
    instance.Set(MDL_DIRTY, true);
    if (instance.opacity != 255)
        instance.Set(MDL_COLOR_DIRTY, true);
}

void ModelSetCacheHold(bool on)
{
    s_holdsCache = on;
}

void ModelCacheRelease()
{
    ModelPreloadRelease();
    ModelDataFlush();
}
