#include "Graphics/Core/GrModel.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrFill.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Core/GrTrans.h"

#include <cmath>

namespace
{
constexpr uint32_t STAGES = 256;                // a stage chooses its transform by a byte
constexpr float FARTHEST = 1000000;             // of a bone from the origin
constexpr uint32_t REPORTED_TRANSFORMS = 8;     // bad ones, in the life of the process
constexpr float UNIT_TOLERANCE = 0.02f;         // of a squared length
constexpr uint32_t MOST_INDEXED_VERTICES = 0x10000;

// How often the models of a call may cover the whole screen: fifteen times as often as our fullest pictures.
constexpr float MOST_SCREENS = 512;

// The models that each device's open batch draws.
Array<Array<GrModel*>>& Queues()
{
    static auto& queues = *new Array<Array<GrModel*>>;
    return queues;
}

GrModel* ModelOf(HGrModel handle)
{
    return GrIdFromHandle(GR_ID_MODEL, handle);
}

// For changes of what the packets tell.
GrModel* ChangedModelOf(HGrModel handle)
{
    GrModel* model = ModelOf(handle);
    if (model)
        ++model->changes;
    return model;
}

// For changes that the packets in the queue would not bear.
GrModel* IdleModelOf(HGrModel handle)
{
    GrModel* model = ModelOf(handle);
    return model && ED_CHECK(model->queuedCount == 0) ? model : nullptr;
}

GrModelPart* PartOf(GrModel* model, uint32_t part)
{
    return model && ED_CHECK(part < model->parts.size()) ? &model->parts[part] : nullptr;
}

GrGeometry* GeometryOf(HGrGeoset handle)
{
    GrGeometry* geometry = HandleGetObject(handle, GR_KEY_GEOSET);
    return ED_CHECK(geometry) ? geometry : nullptr;
}

CIGrMaterial* MaterialOf(HGrMaterial handle)
{
    CIGrMaterial* material = HandleGetObject(handle, GR_KEY_MATERIAL);
    return ED_CHECK(material) ? material : nullptr;
}

// The new object first: it may be the old one.
template <typename Object>
void Swap(Object*& held, Object* wanted)
{
    if (wanted)
        wanted->AddRef();
    if (Object* old = std::exchange(held, wanted))
        old->Release();
}

// The handle takes the place of the one reference.
HGrModel HandleOf(GrModel* model)
{
    if (!model)
        return nullptr;
    HGrModel handle = HandleCreate(model, "HGrModel", GR_KEY_MODEL);
    model->Release();
    return handle;
}

bool IsUsable(const GrMatrix& m)
{
    for (const auto& row : m.rows)
        if (!std::isfinite(row[0] * row[0] + row[1] * row[1] + row[2] * row[2]) || !(std::abs(row[3]) < FARTHEST))
            return false;
    return true;
}

void ReportTransform(const GrModel& model, uint32_t bone, const GrMatrix& m)
{
    static constinit uint32_t s_reported = 0;
    if (s_reported == REPORTED_TRANSFORMS)
        return;
    ++s_reported;
    const auto squared = [&](size_t row) {
        return double(m.rows[row][0] * m.rows[row][0] + m.rows[row][1] * m.rows[row][1] +
                      m.rows[row][2] * m.rows[row][2]);
    };
    LogPrint(LOG_FAILURE, "Bad transform (index %d) set on model 0x%x. (%f, %f, %f)", static_cast<int>(bone), model.id,
             squared(0), squared(1), squared(2));
    for (const auto& row : m.rows)
        LogPrint(LOG_FAILURE, "(%f, %f, %f, %f)", double(row[0]), double(row[1]), double(row[2]), double(row[3]));
}

void SetStage(Array<GrMatrix>& transforms, uint32_t stage, GrTransStack stack)
{
    if (!ED_CHECK(stage < STAGES))
        return;
    if (stage >= transforms.Count())
        transforms.Resize(stage + size_t(1), GrMatrix{});
    transforms[stage] = GrTransGetMatrix(stack);
}

constexpr uint32_t COLOR_MASK = 0x00FFFFFF;

uint32_t Faded(uint32_t argb, uint32_t fade)
{
    return fade == 255 ? argb : (argb & COLOR_MASK) | ((argb >> 24) * fade + 127) / 255 << 24;
}

// In place: these are thousands a frame.
void FillPacket(DdiDrawPart& packet, const GrModel& model, const GrModelPart& part, uint32_t index, uint32_t view)
{
    packet.size = DdiPacketSize(sizeof packet + part.constants.Count() * sizeof(DdiConstant));
    packet.op = part.IsDynamic() ? DdiOp::DRAW_DYNASET : DdiOp::DRAW_GEOSET;
    packet.model = model.Id();
    packet.part = index;
    packet.geometry = part.geometry->Id();
    packet.vertices = part.IsDynamic() ? GR_ID_NONE : GrGeosetGetVertexId(part.Static());
    packet.view = view;
    packet.flags = part.drawInfo.creationFlags;
    packet.color = GrMaterialPartColor(Faded(part.color, model.fade), part.drawInfo.creationFlags);
    packet.group = 0;
    packet.lights = 0;
    packet.constantCount = static_cast<uint32_t>(part.constants.Count());
}

struct Amount
{
    uint32_t triangles;
    uint32_t vertices;
};

Amount AmountOf(const GrModelPart& part)
{
    if (!part.IsDynamic())
        return {GrGeosetGetIndexCount(part.Static()) / 3, GrGeosetGetVertexCount(part.Static())};
    const uint32_t indices = part.Dynamic().GetIndexCount(), vertices = part.Dynamic().GetVertexCount();
    return {(indices ? indices : vertices) / 3, vertices};
}
}

// --- The model object ---

GrModel::~GrModel()
{
    if (queuedCount)
    {
        LogPrint(LOG_FAILURE, "Model 0x%x closed while queued for render.\n", id);
        ED_FAIL("Model closed while in render queue");
        for (Array<GrModel*>& queue : Queues())
            queue.Truncate(static_cast<size_t>(std::remove(queue.begin(), queue.end(), this) - queue.begin()));
        RetireId();
    }
    if (cacheCount)
    {
        LogPrint(LOG_FAILURE, "Model 0x%x closed while cached.\n", id);
        ED_FAIL("Model closed while cached");
    }
    for (GrModelPart& part : parts)
    {
        Swap<CIGrMaterial>(part.material, nullptr);
        Swap<GrGeometry>(part.geometry, nullptr);
    }
    SetView(nullptr);
    SetZone(nullptr);
    Swap<GrLightZone>(secondZone, nullptr);
}

void GrModel::SetMaterial(GrModelPart& part, CIGrMaterial& material)
{
    ++changes;
    Swap(part.material, &material);
    part.drawInfo = GrMaterialGetDrawInfo(material);
    const uint32_t count = GrMaterialGetTransformCount(material);
    if (count > textureTransforms.Count())
        textureTransforms.Resize(count, GrMatrix{});
    if (part.drawInfo.materialFlags & GR_MAT_BUMP && count > bumpTransforms.Count())
        bumpTransforms.Resize(count, GrMatrix{});
}

void GrModel::SetGeometry(GrModelPart& part, GrGeometry& geometry)
{
    ++changes;
    Swap(part.geometry, &geometry);
}

void GrModel::SetView(GrView* newView)
{
    ++changes;
    if (newView)
        GrViewAddRef(newView);
    if (GrView* old = std::exchange(view, newView))
        GrViewRelease(old);
}

void GrModel::SetZone(GrLightZone* newZone)
{
    ++changes;
    Swap(zone, newZone);
}

// --- Creation ---

GrModel* GrModelCreateFromParts(std::span<GrGeometry* const> geosets, std::span<CIGrMaterial* const> materials,
                                std::span<const uint32_t> visible, std::span<const uint32_t> colors)
{
    const size_t count = geosets.size();
    const auto fits = [count](std::span<const uint32_t> optional)
    { return optional.empty() || optional.size() == count; };
    if (!ED_CHECK(count > 0 && materials.size() == count) || !ED_CHECK(fits(visible) && fits(colors)))
        return nullptr;

    auto* model = new GrModel(count);
    model->AddRef();
    for (size_t i = 0; i < count; ++i)
    {
        GrModelPart& part = model->parts[i];
        model->SetGeometry(part, *geosets[i]);
        model->SetMaterial(part, *materials[i]);
        if (!visible.empty())
            part.isVisible = visible[i];
        if (!colors.empty())
            part.color = colors[i];
    }
    model->transforms.Build(model->parts);
    return model;
}

HGrModel GrModelCreate(std::span<const HGrGeoset> geosets, std::span<const HGrMaterial> materials,
                       std::span<const uint32_t> visible, std::span<const uint32_t> colors)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(geosets.size() == materials.size()))
        return nullptr;
    std::vector<GrGeometry*> geometry;
    std::vector<CIGrMaterial*> material;
    for (size_t i = 0; i < geosets.size(); ++i)
    {
        geometry.push_back(GeometryOf(geosets[i]));
        material.push_back(MaterialOf(materials[i]));
        if (!geometry.back() || !material.back())
            return nullptr;
    }
    return HandleOf(GrModelCreateFromParts(geometry, material, visible, colors));
}

namespace
{
constexpr uint32_t FILL_BITS = 4;     // that each texture-coordinate set has in the word

uint32_t SetsOf(uint32_t fills)
{
    return (static_cast<uint32_t>(std::bit_width(fills)) + FILL_BITS - 1) / FILL_BITS;
}

void Merge(const CIGrGeoset& geoset, const GrMergePlace& place, uint32_t fills, const GrGeosetParts& to,
           GrMergeBase& base)
{
    const GrMatrix matrix = GrMatrixFromRows(place.x, place.y, place.z);
    const size_t first = base.vertex;
    GrGeosetAppendTransformed(geoset, to, base, &matrix, GrMatrixFromAxes2d(place.textureX, place.textureY));
    if (!to.vertices)
        return;
    uint8_t* vertices = to.vertices + first * GrFvfGetSize(to.format);
    for (uint32_t set = 0; fills; ++set, fills >>= FILL_BITS)
        switch (fills & ((1 << FILL_BITS) - 1))
        {
        case GR_MERGE_POSITION:
            GrGeosetFillTexCoords(geoset, vertices, to.format, {place.x.w, place.y.w}, set);
            break;
        case GR_MERGE_ZERO:
            GrGeosetClearTexCoords(geoset, vertices, to.format, set);
            break;
        default:
            break;
        }
}

// What a geoset is merged from: a small part of what it takes itself.
struct MergeSources
{
    std::vector<GrRef<CIGrGeoset>> geosets;
    std::vector<GrMergePlace> places;
    uint32_t fills;

    void Fill(const GrGeosetParts& to) const
    {
        GrMergeBase base;
        for (size_t i = 0; i < geosets.size(); ++i)
            Merge(*geosets[i], places[i], fills, to, base);
    }
};
}

HGrModel GrModelCreateMerged(std::span<const HGrGeoset> geosets, HGrMaterial material,
                             std::span<const GrMergePlace> places, uint32_t fills)
{
    if (!ED_CHECK(PropIsInteractive()) || !ED_CHECK(!geosets.empty() && geosets.size() == places.size()))
        return nullptr;
    CIGrMaterial* materialObject = MaterialOf(material);
    if (!materialObject)
        return nullptr;

    const auto sources = std::make_shared<MergeSources>();
    sources->places.assign(places.begin(), places.end());
    sources->fills = fills;
    uint64_t vertices = 0, indices = 0;
    for (const HGrGeoset handle : geosets)
    {
        auto* geoset = static_cast<CIGrGeoset*>(GrIdFromHandle(GR_ID_GEOSET, handle));
        if (!geoset)
            return nullptr;
        if (GrGeosetGetRangeTables(*geoset).counts.size() > 1)
        {
            LogPrint(LOG_FAILURE, "Geosets not merged: one of them follows several bones.\n");
            return nullptr;
        }
        sources->geosets.emplace_back(geoset);
        vertices += geoset->vertices.count;
        indices += GrGeosetGetIndexCount(*geoset);
    }
    if (vertices > MOST_INDEXED_VERTICES)
    {
        LogPrint(LOG_FAILURE, "Geosets not merged: their %u vertices are more than indices can name.\n",
                 static_cast<uint32_t>(vertices));
        return nullptr;
    }

    const uint32_t sets = std::max(GrMaterialGetTexArrayCount(*materialObject), SetsOf(fills));
    for (const GrRef<CIGrGeoset>& geoset : sources->geosets)
        geoset->isMerged = true;
    GrGeometry* merged = GrGeosetCreateEmpty(static_cast<uint32_t>(vertices), sets, static_cast<uint32_t>(indices),
                                             [sources](const GrGeosetParts& to) { sources->Fill(to); });
    GrModel* model = GrModelCreateFromParts({&merged, 1}, {&materialObject, 1});
    merged->Release();
    return HandleOf(model);
}

HGrModel GrModelClone(HGrModel model)
{
    GrModel* source = ModelOf(model);
    if (!source || !ED_CHECK(PropIsInteractive()))
        return nullptr;
    std::vector<GrGeometry*> geosets;
    std::vector<CIGrMaterial*> materials;
    for (const GrModelPart& part : source->parts)
    {
        geosets.push_back(part.geometry);
        materials.push_back(part.material);
    }
    GrModel* clone = GrModelCreateFromParts(geosets, materials);
    for (size_t i = 0; i < clone->parts.size(); ++i)
    {
        clone->parts[i].color = source->parts[i].color;
        clone->parts[i].isVisible = source->parts[i].isVisible;
        clone->parts[i].constants = source->parts[i].constants;
        clone->parts[i].bound = source->parts[i].bound;
    }
    clone->fade = source->fade;
    clone->transforms = source->transforms;
    clone->textureTransforms = source->textureTransforms;
    clone->bumpTransforms = source->bumpTransforms;
    clone->SetView(source->view);
    clone->SetZone(source->zone);
    if (source->secondZone)
        clone->secondZone = GrLightZoneClone(*source->secondZone);
    return HandleOf(clone);
}

// --- Appearance ---

void GrModelSetColor(HGrModel model, uint32_t argb)
{
    if (GrModel* object = ModelOf(model))
        for (GrModelPart& part : object->parts)
            if (std::exchange(part.color, argb) != argb)
                ++object->changes;
}

void GrModelSetPartColor(HGrModel model, uint32_t part, uint32_t argb)
{
    if (GrModelPart* object = PartOf(ChangedModelOf(model), part))
        object->color = argb;
}

void GrModelSetAlpha(HGrModel model, uint8_t alpha)
{
    if (GrModel* object = ChangedModelOf(model))
        for (GrModelPart& part : object->parts)
            part.color = (part.color & COLOR_MASK) | uint32_t(alpha) << 24;
}

void GrModelSetFade(HGrModel model, uint8_t alpha)
{
    if (GrModel* object = ChangedModelOf(model))
        object->fade = alpha;
}

void GrModelShow(HGrModel model, bool visible)
{
    if (GrModel* object = ChangedModelOf(model))
        for (GrModelPart& part : object->parts)
            part.isVisible = visible;
}

void GrModelShowPart(HGrModel model, uint32_t part, bool visible)
{
    if (GrModelPart* object = PartOf(ChangedModelOf(model), part))
        object->isVisible = visible;
}

void GrModelSetCategory(GrModel& model, uint32_t category)
{
    if (!ED_CHECK(category < GR_MODEL_CATEGORIES))
        return;
    ++model.changes;
    model.category = category;
}

void GrModelSetCategory(HGrModel model, uint32_t category)
{
    if (GrModel* object = ModelOf(model))
        GrModelSetCategory(*object, category);
}

void GrModelSetId(HGrModel model, uint32_t id)
{
    if (GrModel* object = ModelOf(model))
        object->id = id;
}

void GrModelSetPartConstant(HGrModel model, uint32_t part, GrMatConst constant, const GrVector4& value)
{
    GrModelPart* object = PartOf(ChangedModelOf(model), part);
    if (!object)
        return;
    const uint32_t id = IdNumber(constant);
    Array<DdiConstant>& constants = object->constants;
    DdiConstant* at = std::lower_bound(constants.begin(), constants.end(), id,
                                       [](const DdiConstant& a, uint32_t wanted) { return a.id < wanted; });
    if (at != constants.end() && at->id == id)
        at->value = value;
    else
        constants.Insert(static_cast<size_t>(at - constants.begin()), {id, value});
}

// --- Geometry and materials ---

void GrModelSetGeosets(HGrModel model, std::span<const HGrGeoset> geosets)
{
    GrModel* object = IdleModelOf(model);
    if (!object || !ED_CHECK(!geosets.empty() && geosets.size() <= object->parts.size()))
        return;
    for (const HGrGeoset geoset : geosets)
        if (!GeometryOf(geoset))
            return;
    for (size_t i = 0; i < geosets.size(); ++i)
        object->SetGeometry(object->parts[i], *GeometryOf(geosets[i]));
    object->transforms.Build(object->parts);
    GrIdReleaseResources(GR_ID_MODEL, object->Id());
}

void GrModelSetGeoset(HGrModel model, uint32_t part, HGrGeoset geoset)
{
    GrModel* object = IdleModelOf(model);
    GrModelPart* changed = PartOf(object, part);
    GrGeometry* geometry = changed ? GeometryOf(geoset) : nullptr;
    if (!geometry)
        return;
    object->SetGeometry(*changed, *geometry);
    object->transforms.Build(object->parts);
    GrIdReleaseResources(GR_ID_MODEL, object->Id());
}

void GrModelSetMaterial(HGrModel model, uint32_t part, HGrMaterial material)
{
    GrModel* object = IdleModelOf(model);
    GrModelPart* changed = PartOf(object, part);
    CIGrMaterial* wanted = changed ? MaterialOf(material) : nullptr;
    if (!wanted || wanted == changed->material)
        return;
    object->SetMaterial(*changed, *wanted);
    GrIdReleaseResources(GR_ID_MODEL, object->Id());
}

void GrModelSetMaterialAll(HGrModel model, HGrMaterial material)
{
    if (const GrModel* object = ModelOf(model))
        for (size_t part = object->parts.size(); part-- > 0;)
            GrModelSetMaterial(model, static_cast<uint32_t>(part), material);
}

void GrModelSetLightZone(std::span<const HGrModel> models, HGrLightZone zone)
{
    GrLightZone* object = zone ? HandleGetObject(zone, GR_KEY_LIGHT_ZONE) : nullptr;
    if (zone && !ED_CHECK(object))
        return;
    for (const HGrModel handle : models)
        if (GrModel* model = IdleModelOf(handle))
            model->SetZone(object);
}

void GrModelResetLightZone(std::span<const HGrModel> models)
{
    for (const HGrModel handle : models)
        if (GrModel* model = IdleModelOf(handle))
            model->SetZone(GrLightZoneGetDefault());
}

// --- Transforms ---

void GrModelSetTransform(HGrModel model, uint32_t bone)
{
    GrModelSetTransform(model, bone, GrTransGetMatrix(GR_TRANS_MODEL));
}

void GrModelSetTransform(HGrModel model, uint32_t bone, const GrMatrix& matrix)
{
    GrModel* object = ModelOf(model);
    if (!object || !ED_CHECK(bone < object->transforms.BoneCount()) || !ED_CHECK(!(matrix.flags & GR_MATRIX_SHEARED)))
        return;
    const bool isUsable = IsUsable(matrix);
    if (!isUsable)
        ReportTransform(*object, bone, matrix);
    ++object->changes;
    object->transforms.SetBone(bone, isUsable ? matrix : GR_MATRIX_IDENTITY);
}

uint32_t GrModelGetBoneCount(HGrModel model)
{
    const GrModel* object = ModelOf(model);
    return object ? object->transforms.BoneCount() : 0;
}

void GrModelResetTransform(GrModel& model, uint32_t bone)
{
    if (!ED_CHECK(bone < model.transforms.BoneCount()))
        return;
    ++model.changes;
    model.transforms.SetBone(bone, GR_MATRIX_IDENTITY);
}

void GrModelResetTransform(HGrModel model, uint32_t bone)
{
    if (GrModel* object = ModelOf(model))
        GrModelResetTransform(*object, bone);
}

void GrModelLoadTransform(HGrModel model, uint32_t bone)
{
    const GrModel* object = ModelOf(model);
    if (object && ED_CHECK(bone < object->transforms.BoneCount()))
        GrTransLoadMatrix(GR_TRANS_MODEL, object->transforms.Bone(bone));
}

void GrModelSetTextureTransform(HGrModel model, uint32_t stage)
{
    if (GrModel* object = ModelOf(model))
        SetStage(object->textureTransforms, stage, GR_TRANS_TEXTURE);
}

void GrModelSetBumpTransform(HGrModel model, uint32_t stage)
{
    if (GrModel* object = ModelOf(model))
        SetStage(object->bumpTransforms, stage, GR_TRANS_BUMP);
}

void GrModelBindCurrentView(HGrModel model)
{
    GrModelBindCurrentViewMany({&model, 1});
}

GrView* GrModelBindCurrentViewMany(std::span<const HGrModel> models)
{
    GrView* view = GrTransGetCurrentView();
    if (view)
        for (const HGrModel handle : models)
            if (GrModel* model = IdleModelOf(handle))
                model->SetView(view);
    return view;
}

// --- Queries ---

bool GrModelIntersectRay(HGrModel model, const Vec3& origin, const Vec3& direction, float spread, float& distance,
                         uint32_t flags)
{
    GrModel* object = ModelOf(model);
    if (!object)
        return false;
    const float squared = Vec3LengthSquared(direction);
    if (!(std::abs(squared - 1) < UNIT_TOLERANCE))
    {
        LogPrint(LOG_FAILURE, "(%g, %g, %g) magnitude %g", double(direction.x), double(direction.y),
                 double(direction.z), double(std::sqrt(squared)));
        ED_FAIL("Invalid unit vector");
        return false;
    }

    object->Combine();
    bool isHit = false;
    for (size_t i = object->parts.size(); i-- > 0;)
    {
        const GrModelPart& part = object->parts[i];
        const bool isExcluded = flags & GR_RAY_SKIP_TRANSLUCENT && part.drawInfo.materialFlags & GR_MAT_TRANSLUCENT;
        if (!part.isVisible || part.IsDynamic() || isExcluded)
            continue;
        constexpr float SLACK = 1;     // for roundings
        const GrSphere sphere = part.bound.Sphere();
        const bool isNear = spread == 0
                                ? GrBoundRaySphere(sphere, origin, direction) < distance
                                : Vec3Dot(sphere.centre - origin, direction) - sphere.radius - SLACK < distance &&
                                      GrBoundConeSphere(sphere, origin, direction, spread);
        if (isNear)
            isHit |= GrGeosetCastConeRanges(part.Static(), object->transforms.RangeMatrices(static_cast<uint32_t>(i)),
                                            origin, direction, spread, distance);
    }
    return isHit;
}

void GrModelCacheAddRef(std::span<const HGrModel> models)
{
    for (const HGrModel handle : models)
        if (GrModel* model = ModelOf(handle))
            ++model->cacheCount;
}

void GrModelCacheRelease(std::span<const HGrModel> models)
{
    for (const HGrModel handle : models)
        if (GrModel* model = ModelOf(handle); model && ED_CHECK(model->cacheCount > 0))
            --model->cacheCount;
}

std::span<const GrMatrix> GrModelGetTransformSet(GrModel& model, uint32_t part)
{
    if (!PartOf(&model, part))
        return {};
    model.Combine();
    return model.transforms.RangeMatrices(part);
}

const GrMatrix* GrModelGetBoneMatrix(GrModel& model, uint32_t bone)
{
    return bone < model.transforms.BoneCount() ? &model.transforms.Bone(bone) : nullptr;
}

std::span<const GrSphere> GrModelGetSpheres(GrModel& model)
{
    model.Combine();
    return model.transforms.Spheres();
}

std::span<const GrMatrix> GrModelGetTextureTransforms(GrModel& model)
{
    return model.textureTransforms;
}

std::span<const GrMatrix> GrModelGetBumpTransforms(GrModel& model)
{
    return model.bumpTransforms;
}

GrGeometry* GrModelGetPartGeoset(GrModel& model, uint32_t part)
{
    const GrModelPart* object = PartOf(&model, part);
    return object ? object->geometry : nullptr;
}

uint32_t GrModelGetId(GrModel& model)
{
    return model.id;
}

// --- The render queue ---

void GrModelQueueHold(uint32_t device, std::span<GrModel* const> models)
{
    Array<Array<GrModel*>>& queues = Queues();
    while (queues.Count() <= device)
        queues.Add();
    queues[device].Append(models);
    for (GrModel* model : models)
        ++model->queuedCount;
}

void GrModelQueue(GrQueueCall& call, GrModel& model, Array<GrQueuedPart>& queued)
{
    if (!(call.categoryMask >> (model.category & 31) & 1) || !ED_CHECK(model.view))
        return;
    model.Combine();
    const GrCullData view = GrViewGetCullData(model.view);
    const bool wantsLast = call.flags & GR_RENDER_LAST_BUCKET;
    GrQueueCounts& counts = call.counts;

    const size_t first = queued.Count();
    float farthest = -1;     // of those that prepare the depth for others
    const std::span<GrModelPart> parts(model.parts);
    for (size_t i = 0; i < parts.size(); ++i)
    {
        GrModelPart& part = parts[i];
        if (!part.isVisible)
            continue;
        if (!GrMaterialIsUsable(*part.material))
        {
            call.isSteady = false;
            continue;
        }
        const float nearest = GrBoundCull(part.bound, view);
        if (nearest == GR_CULLED || wantsLast != (part.drawInfo.sortOrder == GR_LAST_BUCKET))
            continue;
        const Amount amount = AmountOf(part);
        if (amount.triangles == 0 || !ED_CHECK(amount.vertices > 0) ||
            !ED_CHECK(part.drawInfo.sortOrder > 0 && part.drawInfo.sortOrder < GR_BUCKETS))
            continue;
        const float screens = GrFillMeasure(part, model.transforms.RangeMatrices(static_cast<uint32_t>(i)),
                                            amount.triangles, model.view, nearest);
        if (call.screens + screens > MOST_SCREENS)
            continue;
        call.screens += screens;

        const float depth = std::max(0.0f, nearest);     // 0 also when a camera that is nowhere gives no number
        GrQueuedPart& place = queued.Add();
        place.model = &model;
        place.part = &part;
        place.depth = depth;
        place.info = part.drawInfo;
        if (place.info.materialFlags & GR_MAT_NO_COLOR)
            farthest = std::max(farthest, depth);
        FillPacket(place.packet, model, part, static_cast<uint32_t>(i), view.view);
        GrMaterialTouchTextures(*part.material, call.device, call.shaderQuality, depth);
        counts.triangles[model.category] += amount.triangles;
        counts.vertices += amount.vertices;
        ++counts.partsQueued;
    }
    // All of them come together, before the first of those others: else one of these would show through another.
    if (farthest >= 0)
        for (GrQueuedPart& place : std::span(queued).subspan(first))
            if (place.info.materialFlags & GR_MAT_NO_COLOR)
                place.depth = farthest;
    call.isSteady = call.isSteady && !model.transforms.HasDynamicParts();
    counts.parts += static_cast<uint32_t>(parts.size());
    counts.transforms += model.transforms.BoneCount() + static_cast<uint32_t>(model.textureTransforms.Count());
}

void GrModelQueueRelease(uint32_t device)
{
    Array<Array<GrModel*>>& queues = Queues();
    if (device >= queues.Count())
        return;
    for (GrModel* model : queues[device])
        if (ED_CHECK(model->queuedCount > 0))
            --model->queuedCount;
    queues[device].Clear();
}
