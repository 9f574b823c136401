#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/MdlInt.h"
#include "Model/ModelArriving.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace
{
constexpr Vec3 FORWARD = {0, 1, 0};
constexpr Vec3 UP = {0, 0, -1};
constexpr float LENGTH_TOLERANCE = 0.01f;     // of squares

constexpr MdlTime CACHE_CHECK = 999999;     // how often unused data is looked for
constexpr MdlTime FADE_IN = 40000;

// Squared distances at which a model as tall as a person gets coarser.
constexpr float PERSON = 72;
constexpr float NEAR_DETAIL = 500 * 500;
constexpr float FAR_DETAIL = 1250 * 1250;

struct Views
{
    std::array<MdlView, 9> views;
    size_t count = 1;

    MdlView& Top() { return views[count - 1]; }
};
constinit Views s_views;

constinit int64_t s_clock = 0;
constinit uint32_t s_arriving = 0;         // models that aren't there yet
constinit uint32_t s_wereArriving = 0;     // in the last frame
constinit bool s_isUnseen = false;
constinit MdlTime s_sinceCacheCheck = 0;
constinit Vec3 s_wind;
constinit int32_t s_impostorsSuspended = 0;
constinit int32_t s_fullDetail = 0;
constinit bool s_drawsDebug = false;

// What one call of ModelAnimate asks of a model and of all that hangs on it.
struct Pass
{
    std::vector<HGrModel>* list;     // null: nothing is drawn
    MdlTime units;
    uint32_t flags;     // ModelAnimateFlags

    Pass ForChild(const MdlInstance& child) const
    {
        Pass pass = *this;
        if (flags & MODEL_ANIMATE_NO_PARTICLES && child.skeleton->content->flags & MODEL_IS_EFFECT)
            pass.flags |= MODEL_ANIMATE_UNSEEN;
        return pass;
    }
};

bool HasLengthOne(const Vec3& v)
{
    return std::abs(Vec3LengthSquared(v) - 1) < LENGTH_TOLERANCE;
}

GrMatrix Scaled(const GrMatrix& m, float scale)
{
    if (scale == 1)
        return m;
    const GrMatrixRows rows = {{scale, 0, 0, 0}, {0, scale, 0, 0}, {0, 0, scale, 0}};
    return GrMatrixMultiplyRows(m, rows, GR_MATRIX_SCALED);
}

void Place(MdlInstance& instance, const Vec3& position, const Vec3& rowY, const Vec3& rowZ, bool isTurned)
{
    instance.position = position;
    instance.rowY = rowY;
    instance.rowZ = rowZ;
    instance.Set(MDL_TURNED, isTurned);
    instance.Set(MDL_DIRTY, true);
    MdlImpostorMove(instance);
}

// Rows y and z of the rotation that has these directions, and what goes to their side, as columns.
void PlaceAlong(MdlInstance& instance, const Vec3& position, const Vec3& forward, const Vec3& up)
{
    const Vec3 side = Vec3Cross(forward, up);
    Place(instance, position, {side.y, forward.y, up.y}, {side.z, forward.z, up.z}, true);
}

// ---- Level of detail ------------------------------------------------------------------------------------------------

uint32_t ChooseLevel(const MdlInstance& instance)
{
    if (s_fullDetail > 0 || instance.Has(MODEL_FULL_DETAIL))
        return MDL_DETAIL_FINE;
    const ModelCylinder& body = instance.skeleton->content->cylinders[MODEL_CYLINDER_BODY];
    const float size = std::max(2 * body.radius, body.top - body.bottom);
    const float distance = Vec3LengthSquared(MdlGetView().eye - instance.position) * PERSON;
    return distance < NEAR_DETAIL * size  ? MDL_DETAIL_FINE
           : distance < FAR_DETAIL * size ? MDL_DETAIL_MIDDLE
                                          : MDL_DETAIL_COARSE;
}

void SelectDetail(MdlInstance& instance, uint32_t animateFlags)
{
    if (!instance.Has(MDL_IS_LOADED))
        return;
    const uint32_t level =
        animateFlags & MODEL_ANIMATE_SAME_DETAIL ? instance.detail & MDL_DETAIL_LEVEL : ChooseLevel(instance);
    const bool onlyParticles = instance.Has(MDL_RETIRING) || animateFlags & MODEL_ANIMATE_ONLY_PARTICLES;
    const uint32_t detail = (instance.detail & ~(MDL_DETAIL_LEVEL | MDL_DETAIL_NO_PARTICLES | MDL_DETAIL_NO_GEOSETS)) |
                            level |
                            (animateFlags & MODEL_ANIMATE_NO_PARTICLES ? uint32_t{MDL_DETAIL_NO_PARTICLES} : 0) |
                            (onlyParticles ? uint32_t{MDL_DETAIL_NO_GEOSETS} : 0);
    const uint32_t changed = std::exchange(instance.detail, detail) ^ detail;
    if (!changed)
        return;
    if (changed & MDL_DETAIL_LEVEL)
    {
        const auto& geosets = instance.geometry->parts->geosets[MathLowestBit(level)];
        for (uint32_t part = 0; part < geosets.size(); ++part)
        {
            GrModelSetGeoset(instance.model.get(), part, geosets[part].get());
            if (instance.depthModel)
                GrModelSetGeoset(instance.depthModel.get(), part, geosets[part].get());
        }
        instance.Set(MDL_DIRTY, true);
    }
    MdlShowParts(instance);
}

// ---- What is drawn --------------------------------------------------------------------------------------------------

bool IsReady(const MdlInstance& instance)
{
    return !instance.Has(MDL_IS_LOADED) || instance.detail & MDL_DETAIL_READY;
}

void List(const MdlInstance& instance, const Pass& pass)
{
    if (!pass.list || !IsReady(instance) || pass.flags & MODEL_ANIMATE_UNSEEN)
        return;
    if (instance.depthModel)
        pass.list->push_back(instance.depthModel.get());
    if (instance.opacity != 0)
        pass.list->push_back(instance.model.get());
    if (instance.secondModel)
        pass.list->push_back(instance.secondModel.get());
}

void ListWithChildren(const MdlInstance& instance, const Pass& pass)
{
    List(instance, pass);
    if (!instance.childCount || !instance.Has(MDL_IS_LOADED))
        return;
    for (const MdlLinkLocation& location : instance.locations)
        if (location.isOn)
            for (const GrRef<MdlInstance>& child : location.children)
                ListWithChildren(*child, pass.ForChild(*child));
}

bool SharesWithImpostor(const MdlInstance& instance)
{
    return instance.Has(MDL_USES_IMPOSTOR) && instance.Has(MDL_IS_LOADED) && MdlImpostorsAreActive() &&
           s_impostorsSuspended <= 0;
}

// Whether its picture is enough.
bool ShowImpostor(MdlInstance& instance, const Pass& pass)
{
    if (SharesWithImpostor(instance))
        return MdlImpostorAnimate(instance, pass.list, pass.flags);
    // The picture may have gone while one gave way to the other.
    if (instance.Has(MDL_USES_IMPOSTOR) && !(instance.detail & MDL_DETAIL_FADES_IN) &&
        instance.opacity != instance.targetOpacity)
        MdlApplyOpacity(instance, instance.targetOpacity);
    return false;
}

// A model waits for its materials, and for whoever holds it. It fades in, unless they were there at once.
void FadeIn(MdlInstance& instance, uint8_t target, const MdlInstance* parent)
{
    uint32_t& detail = instance.detail;
    if (!(detail & MDL_DETAIL_READY))
    {
        if (!ModelMaterialsReady(instance) || (parent && !IsReady(*parent)))
        {
            if (!s_isUnseen)
                detail |= MDL_DETAIL_FADES_IN;
            instance.Set(MDL_DIRTY, true);     // asks again in the next frame
            ++s_arriving;
            return;
        }
        detail |= MDL_DETAIL_READY;
        instance.fadeInStart = s_clock;
    }

    uint8_t opacity = target;
    if (detail & MDL_DETAIL_FADES_IN)
    {
        const int64_t since = s_clock - instance.fadeInStart;
        if (since < FADE_IN)
        {
            opacity = static_cast<uint8_t>(target * since / FADE_IN);
            ++s_arriving;
        }
        else
            detail &= ~uint32_t{MDL_DETAIL_FADES_IN};
        instance.Set(MDL_DIRTY, true);
    }
    else if (SharesWithImpostor(instance))
        return;
    if (opacity != instance.opacity)
        MdlApplyOpacity(instance, opacity);
}

// ---- Where it is seen -----------------------------------------------------------------------------------------------

void FindSurface(MdlInstance& instance, const GrMatrix& place)
{
    constexpr float SLACK = 1.01f;     // the scale comes from an estimate
    instance.surface = {GrMatrixGetTranslation(place), instance.reach * GrMatrixGetMaxScale(place) * SLACK};
}

// ---- The pass -------------------------------------------------------------------------------------------------------

// What hangs on a model moves with it, also when it is still itself.
bool IsDue(const MdlInstance& instance, const MdlInstance* parent)
{
    constexpr uint32_t MOVES =
        MDL_DIRTY | MDL_COLOR_DIRTY | MDL_FULL_PASS | MDL_HAS_MATERIAL_TRACKS | MDL_LEAVES_WHEN_DONE;
    return instance.Has(MDL_IS_LOADED) && (instance.Has(MOVES) || (parent && !instance.locations.empty()));
}

bool Animate(MdlInstance& instance, const GrMatrix& place, const Pass& pass, const MdlInstance* parent);

GrMatrix PlaceChild(const MdlInstance& parent, const GrMatrix& parentPlace, const MdlLinkLocation& location,
                    MdlInstance& child)
{
    const Vec3 position = GrMatrixGetTranslation(location.matrix);
    if (child.Has(MDL_PLACED_BY_LOCATION))
    {
        PlaceAlong(child, position, Vec3NormalizeTo(GrMatrixTransformVector(location.matrix, FORWARD)),
                   Vec3NormalizeTo(GrMatrixTransformVector(location.matrix, UP)));
        return MdlGetPlacement(child);
    }
    child.position = parent.position;
    const uint32_t flags = child.skeleton->content->flags;
    if (flags & MODEL_IN_WORLD)
        return Scaled(GrMatrixTranslateWorld(GR_MATRIX_IDENTITY, parent.position), child.scale);
    return Scaled(flags & MODEL_AT_ROOT ? parentPlace : location.matrix, child.scale);
}

void AnimateChildren(MdlInstance& parent, const GrMatrix& place, const Pass& pass)
{
    if (!parent.childCount)
        return;
    for (size_t i = 0; i < parent.locations.size(); ++i)
    {
        MdlLinkLocation& location = parent.locations[i];
        for (size_t number = location.children.size(); number-- > 0;)
        {
            MdlInstance& child = *location.children[number];
            if (!location.isOn && !child.Has(MDL_ALWAYS_MOVES) &&
                !(child.skeleton->content->flags & MODEL_ALWAYS_ANIMATED))
                continue;
            const GrMatrix childPlace = PlaceChild(parent, place, location, child);
            SelectDetail(child, pass.flags);
            const bool isDone = Animate(child, childPlace, pass.ForChild(child), &parent);
            parent.surface.Add(child.surface);
            if (isDone && child.Has(MDL_LEAVES_WHEN_DONE))
                ModelUnlinkObjects(parent, ModelLocationId{parent.skeleton->content->locations[i].id}, child);
            else if (IsDue(child, nullptr))
                parent.Set(MDL_DIRTY, true);
        }
    }
}

// Answers whether all that it plays has ended, and its last particle has gone.
bool Animate(MdlInstance& instance, const GrMatrix& place, const Pass& pass, const MdlInstance* parent)
{
    if (instance.Has(MDL_HAS_SOUNDS))
        MdlUpdateSounds(instance);
    if (!IsDue(instance, parent))
    {
        // Nothing hangs on it, or all of that stands where it did.
        if (parent || !instance.Has(MDL_IS_LOADED))
            FindSurface(instance, place);
        if (pass.list)
        {
            GrModelSetTransform(instance.model.get(), 0, place);
            for (const Owned<HGrModel>* other : {&instance.secondModel, &instance.depthModel})
                if (*other)
                    GrModelSetTransform(other->get(), 0, place);
            ListWithChildren(instance, pass);
        }
        return false;
    }

    if (pass.list)
        instance.Set(MDL_DIRTY, false);
    const MdlStep step = MdlStepSequences(instance, pass.units);
    if (step.hasChanged)
        instance.Set(MDL_DIRTY, true);
    if (instance.Has(MDL_LEAVES_WHEN_DONE) && !step.hasChanged)
    {
        if (MdlRetire(instance, true) <= 0)
            return true;
        instance.Set(MDL_DIRTY, true);
    }
    if (pass.list)
    {
        FadeIn(instance, parent && instance.Has(MDL_FADES_WITH_PARENT) ? parent->opacity : instance.targetOpacity,
               parent);
        List(instance, pass);
    }

    FindSurface(instance, place);
    MdlPoseBones(instance, place, step.partnerWeight);
    if (instance.secondModel && !instance.Has(MDL_SECOND_FOLLOWS))
        GrModelSetTransform(instance.secondModel.get(), 0, place);
    instance.Set(MDL_POSED, true);
    MdlUpdateColors(instance);
    MdlUpdateMaterialTracks(instance);
    MdlUpdateVisibility(instance);
    MdlUpdateEmitters(instance, pass.units);
    MdlUpdateCloth(instance, pass.units, !(pass.flags & MODEL_ANIMATE_SAME_DETAIL));
    MdlUpdateLightning(instance, place, pass.units);
    MdlUpdateStreaks(instance, pass.units);
    MdlUpdateLights(instance);
    AnimateChildren(instance, place, pass);
    return false;
}
}

// ---- Clock and views ------------------------------------------------------------------------------------------------

MdlTime MdlUnitsOf(float seconds)
{
    constexpr float MOST = 20000;     // what 32 bits can count; also for what is no number
    return static_cast<MdlTime>(std::max(0.0f, std::min(MOST, seconds)) * static_cast<float>(MDL_SECOND));
}

uint32_t ModelCountArriving()
{
    return s_wereArriving;
}

void ModelSetUnseen(bool isUnseen)
{
    s_isUnseen = isUnseen;
}

bool ModelIsUnseen()
{
    return s_isUnseen;
}

void ModelAdvanceTime(float seconds)
{
    s_wereArriving = std::exchange(s_arriving, 0);
    MdlImpostorUpkeep(s_clock);
    const MdlTime units = MdlUnitsOf(seconds);
    s_clock += units;
    ModelPreloadUpdate();
    s_sinceCacheCheck = std::min(s_sinceCacheCheck, CACHE_CHECK) + units;
    if (s_sinceCacheCheck > CACHE_CHECK)
    {
        s_sinceCacheCheck = 0;
        ModelDataExpire();
    }
    ModelMaterialSetsExpire(units);
}

int64_t MdlGetClock()
{
    return s_clock;
}

MdlTime MdlGetLoopTime(MdlTime length)
{
    return length > 0 ? static_cast<MdlTime>(s_clock % length) : 0;
}

void ModelViewChanged(const Vec3& eye, const Vec3& direction)
{
    MdlView& view = s_views.Top();
    view.eye = eye;
    if (direction.x == 0 && direction.y == 0)
        return;     // straight down, models stay turned as they were

    // Billboards turn their y axis to the eye.
    const Vec3 y = Vec3NormalizeTo(-direction);
    const Vec3 x = Vec3NormalizeTo({y.y, -y.x, 0});
    const Vec3 z = Vec3Cross(x, y);
    view.rotation = {{{x.x, y.x, z.x, 0}, {x.y, y.y, z.y, 0}, {x.z, y.z, z.z, 0}}, GR_MATRIX_ROTATED};
    view.upright = {{{x.x, -x.y, 0, 0}, {x.y, x.x, 0, 0}, {0, 0, 1, 0}}, GR_MATRIX_ROTATED};
}

void ModelViewPush()
{
    if (!ED_CHECK(s_views.count < s_views.views.size()))
        return;
    s_views.views[s_views.count] = s_views.Top();
    ++s_views.count;
}

void ModelViewPop()
{
    if (ED_CHECK(s_views.count > 1))
        --s_views.count;
}

const MdlView& MdlGetView()
{
    return s_views.Top();
}

uint32_t ModelSuspendImpostors(bool on)
{
    s_impostorsSuspended += on ? 1 : -1;
    return static_cast<uint32_t>(s_impostorsSuspended);
}

void ModelForceFullDetail(bool on)
{
    s_fullDetail += on ? 1 : -1;
}

void ModelToggleDebugDraw()
{
    s_drawsDebug = !s_drawsDebug;
}

bool MdlDrawsDebug()
{
    return s_drawsDebug;
}

void ModelSetWind(const Vec3& wind)
{
    s_wind = wind;
}

const Vec3& MdlGetWind()
{
    return s_wind;
}

// ---- Placement ------------------------------------------------------------------------------------------------------

void ModelSetPosition(HModel model, const Vec3& position, const Vec3& forward)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return;
    if (!HasLengthOne(forward))
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "ModelSetPosition: Invalid forward(%f,%f,%f)", forward.x,
                     forward.y, forward.z);
    Place(*instance, position, forward, UP, true);
}

void ModelSetPositionUp(HModel model, const Vec3& position, const Vec3& rowY, const Vec3& rowZ)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance)
        return;
    if (HasLengthOne(rowY) && HasLengthOne(rowZ))
        return Place(*instance, position, rowY, rowZ, true);
    LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__,
                 "ModelSetPosition: Invalid forward(%f,%f,%f) mag %f or up(%f,%f,%f) mag %f", rowY.x, rowY.y, rowY.z,
                 Vec3LengthSquared(rowY), rowZ.x, rowZ.y, rowZ.z, Vec3LengthSquared(rowZ));
    Place(*instance, position, FORWARD, UP, true);
}

void ModelSetDirections(HModel model, const Vec3& position, const Vec3& forward, const Vec3& up)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance || !ED_CHECK(HasLengthOne(forward) && HasLengthOne(up)))
        return;
    PlaceAlong(*instance, position, forward, up);
}

void ModelSetLocation(HModel model, const Vec3& position)
{
    if (MdlInstance* instance = MdlGetInstance(model))
        Place(*instance, position, FORWARD, UP, false);
}

float ModelGetScale(HModel model)
{
    const MdlInstance* instance = MdlGetInstance(model);
    return instance ? instance->scale : 1;
}

void ModelSetScale(HModel model, float scale)
{
    MdlInstance* instance = MdlGetInstance(model);
    if (!instance || !ED_CHECK(scale > 0 && scale < MODEL_SCALE_END))
        return;
    instance->scale = scale;
    instance->Set(MDL_DIRTY, true);
}

GrMatrix ModelBuildPlacementMatrix(const Vec3& position, const Vec3& rowY, const Vec3& rowZ, float scale)
{
    const Vec3 rowX = Vec3Cross(rowY, rowZ);

    // A model's x and z point away from its side and up.
    const GrMatrix m = {{{-rowX.x, rowX.y, -rowX.z, position.x},
                         {-rowY.x, rowY.y, -rowY.z, position.y},
                         {-rowZ.x, rowZ.y, -rowZ.z, position.z}},
                        GR_MATRIX_ROTATED};
    return Scaled(m, scale);
}

GrMatrix MdlGetPlacement(const MdlInstance& instance)
{
    if (instance.Has(MDL_TURNED))
        return ModelBuildPlacementMatrix(instance.position, instance.rowY, instance.rowZ, instance.scale);
    return Scaled(GrMatrixTranslateWorld(GR_MATRIX_IDENTITY, instance.position), instance.scale);
}

void MdlLoadPlacement(const MdlInstance& instance)
{
    GrTransLoadMatrix(GR_TRANS_MODEL, MdlGetPlacement(instance));
}

// ---- Frames ---------------------------------------------------------------------------------------------------------

void ModelAnimate(HModel model, std::vector<HGrModel>* list, float seconds, uint32_t flags)
{
    MdlInstance* instance = MdlGetInstance(model);
    const Pass pass = {list, MdlUnitsOf(seconds), flags};
    if (!instance)
        return;
    if (ShowImpostor(*instance, pass))
    {
        instance->surface.centre = instance->position;
        return;
    }
    SelectDetail(*instance, flags);
    if (instance->Has(MDL_NEEDS_PASS))
        Animate(*instance, MdlGetPlacement(*instance), pass, nullptr);
    else
        ListWithChildren(*instance, pass);
}
