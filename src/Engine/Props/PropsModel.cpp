// How props look: their models, which are made when they are first seen, and how those fade that hide the player.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapRoom.h"
#include "Engine/Props/PropsInt.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/PostProc.h"
#include "Model/ModelWork.h"

#include <cmath>
#include <limits>

namespace
{
// Slots of the models.
constexpr uint32_t PAINTED_SLOTS[] = {2, 1};     // the first that there is
constexpr uint32_t OWN_SLOT = 3;
constexpr uint32_t MAP_SLOT = 4;
constexpr uint32_t SCREEN_SLOT = 5;

constexpr uint32_t RENDER_GROUP = 3;

// Alike props don't move in step.
constexpr float RATES[] = {1, 1.04f, 1.01f, 1.05f, 1.02f, 1.06f, 1.03f};

struct Display
{
    uint32_t leftOut;     // MapPropFlags
    ModelDiagnosticDisplay shown;
    ModelMaterialDisplay materials = ModelMaterialDisplay::NONE;
};
constexpr Display DISPLAYS[] = {
    {MAP_PROP_NO_OBSTACLE, ModelDiagnosticDisplay::WALLS},
    {MAP_PROP_NO_SIGHT_BLOCKER, ModelDiagnosticDisplay::OBSTACLES},
    {MAP_PROP_NO_OBSTACLE | MAP_PROP_NO_SIGHT_BLOCKER, ModelDiagnosticDisplay::WALLS_AND_OBSTACLES},
    {0, ModelDiagnosticDisplay::LIGHTS},
    {0, ModelDiagnosticDisplay::MARKERS},
    {0, ModelDiagnosticDisplay::NONE, ModelMaterialDisplay::COMPLEXITY},
    {0, ModelDiagnosticDisplay::NONE}};
constexpr uint32_t NORMAL_DISPLAY = std::size(DISPLAYS) - 1;

void ShowAs(const Prop& prop, uint32_t mode, uint32_t before)
{
    const Display& display = DISPLAYS[mode];
    if (display.materials != DISPLAYS[before].materials)
        ModelSetMaterialDisplay(prop.model.get(), display.materials);
    ModelSetDiagnosticDisplay(prop.model.get(),
                              prop.flags & display.leftOut ? ModelDiagnosticDisplay::NONE : display.shown);
}

// --- What is painted on them ---

// Gives the texture as its file has it to whoever changes it.
template <typename Change>
void Repaint(const Prop& prop, Change&& change)
{
    for (const uint32_t slot : PAINTED_SLOTS)
        if (const Owned<HGrTexture> texture = ModelGetTexture(prop.model.get(), slot).texture)
        {
            ModelRestoreTexture(prop.model.get(), slot);
            change(texture.get(), slot);
            return;
        }
}

void ApplyTint(const Prop& prop)
{
    const ColorAdjust& tint = *prop.tint;
    Repaint(prop,
            [&](HGrTexture texture, uint32_t) {
                GrTextureAdjustColors(texture, {tint.brightness, tint.contrast, tint.hue, tint.saturation, tint.value});
            });
}

void ApplyPaint(const PropSet& set, const Prop& prop)
{
    Repaint(prop,
            [&](HGrTexture texture, uint32_t slot)
            {
                if (prop.paint)
                    set.paints[*prop.paint].paint(texture, set.paints[*prop.paint].context, slot == PAINTED_SLOTS[0]);
            });
}

// --- Their models ---

Owned<HModel> MakeModel(const Prop& prop)
{
    ModelSlotTextures textures{};
    Owned<HGrTexture> own;
    if (prop.texture)
        own.reset(GrTextureLoad(prop.texture));
    textures[OWN_SLOT] = own.get();
    if (prop.flags & MAP_PROP_MIRRORS_MAP)
        textures[MAP_SLOT] = MapGetNearestCubeTexture(prop.position);
    if (prop.flags & MAP_PROP_MIRRORS_SCREEN)
        textures[SCREEN_SLOT] = PostProcGetTexture(POSTPROC_SCENE);
    return Owned<HModel>(ModelCreate(prop.info->name, prop.position,
                                     prop.flags & MAP_PROP_IS_SCENERY ? uint32_t{MODEL_SCENERY} : 0, textures));
}

void Measure(PropModelInfo& info, HModel model)
{
    info.cylinder = ModelGetBoundingCylinder(model);
    info.staysOpaque = ModelGetFileFlags(model) & MODEL_FILE_STAYS_OPAQUE;
    info.isKnown = true;
}

void BindModel(PropSet& set, Prop& prop)
{
    prop.model = MakeModel(prop);
    const HModel model = prop.model.get();
    prop.work = prop.info->work = ModelGetWork(model);
    set.work += prop.work;
    ModelPlaySequence(model, prop.sequence, prop.sequenceFlags);
    if (prop.paint)
        ApplyPaint(set, prop);
    else if (prop.tint)
        ApplyTint(prop);
    if (prop.flags & (MAP_PROP_ALWAYS_NEAR | MAP_PROP_HAS_ID))
        ModelSetImpostorDistance(model, std::numeric_limits<float>::infinity());
    if (set.displayMode != NORMAL_DISPLAY)
        ShowAs(prop, set.displayMode, NORMAL_DISPLAY);
    if (!prop.info->isKnown)
        Measure(*prop.info, model);
    ModelSetPositionUp(model, prop.position, prop.forward, prop.up);
    if (prop.scale != 1)
        ModelSetScale(model, prop.scale);
    set.Place(prop, prop.info->cylinder.radius * prop.scale);
    ModelSetRenderGroup(model, RENDER_GROUP);
}

// So long has it to move. A prop that two views show moves once.
float StartFrame(PropSet& set, Prop& prop, uint32_t frame, float seconds)
{
    if (!prop.model)
        BindModel(set, prop);
    return std::exchange(prop.frame, frame) == frame ? 0 : seconds;
}

// --- Fading ---

MapCover FindCover(const PropSet& set, const Prop& prop)
{
    const PropModelInfo& info = *prop.info;
    if (!set.fades || info.staysOpaque || !(set.view.length > 0))
        return MapCover::NONE;
    const Vec3 &unit = set.view.direction, &eye = set.view.eye;
    if (const float length = Vec3LengthSquared(unit); !(length >= 0.8f && length <= 1.2f))
    {
        LogPrint(LOG_FAILURE, "Props: uVec=(%g,%g,%g) pos=(%g,%g,%g) dist=%g", unit.x, unit.y, unit.z, eye.x, eye.y,
                 eye.z, set.view.length);
        ED_CHECK(!"a direction has a length of 1");
        return MapCover::NONE;
    }
    const MathCircle around = {{prop.position.x, prop.position.y}, info.cylinder.radius * prop.scale};
    return set.view.FindCover(around, info.cylinder.top, set.DrawnOf(prop));
}

void UpdateOpacity(const PropSet& set, Prop& prop, float seconds)
{
    const float before = prop.fade.opacity;
    prop.fade.Update(FindCover(set, prop), seconds);
    if (prop.fade.opacity != before)
        ModelSetOpacity(prop.model.get(), static_cast<uint8_t>(MathRoundToUint(prop.fade.opacity * 255)));
}

// --- The two views ---

void RenderForEye(PropSet& set, float seconds, uint32_t frame, std::vector<HGrModel>& models,
                  std::vector<HGrModel>* mirrors)
{
    ++set.pass;
    set.drawn.clear();
    MapRoom room;     // what new ones take is only known once they are made
    size_t rate = frame % std::size(RATES);
    for (Prop* prop : set.seen[MAP_VIEW_EYE])
    {
        if (!prop->model && !room.HasFor(prop->info->work))
            continue;
        const float moves = StartFrame(set, *prop, frame, seconds);
        prop->pass = set.pass;
        prop->firstDrawn = set.drawn.size();
        ModelAnimate(prop->model.get(), &set.drawn, moves * RATES[rate]);
        prop->triangles = room.Take(prop->work, set.drawn, prop->firstDrawn);
        prop->drawnCount = set.drawn.size() - prop->firstDrawn;
        UpdateOpacity(set, *prop, seconds);

        const std::span<const HGrModel> drawn = set.DrawnOf(*prop);
        models.insert(models.end(), drawn.begin(), drawn.end());
        if (mirrors && prop->flags & MAP_PROP_MIRRORS_SCREEN)
            mirrors->insert(mirrors->end(), drawn.begin(), drawn.end());
        rate = (rate + 1) % std::size(RATES);
    }
}

void RenderForWater(PropSet& set, float seconds, uint32_t frame, std::vector<HGrModel>& models)
{
    MapRoom room;     // what new ones take is only known once they are made
    for (Prop* prop : set.seen[MAP_VIEW_WATER])
    {
        if (!prop->model && !room.HasFor(prop->info->work))
            continue;
        const float moves = StartFrame(set, *prop, frame, seconds);
        const size_t before = models.size();
        ModelAnimate(prop->model.get(), &models, moves, MODEL_ANIMATE_SAME_DETAIL);
        prop->triangles = room.Take(prop->work, models, before);
    }
}

// Whoever walks over a map that is full of large models or lamps would have them all in the end.
void ReleaseUnseen(PropSet& set, uint32_t frame)
{
    if (set.work <= MapRoom::MOST_TRIANGLES && !ModelIsRoomShort())
        return;
    for (Prop& prop : set.props)
        if (prop.model && prop.frame != frame)
        {
            prop.model.reset();
            prop.fade = {};     // its next model isn't faded yet
            set.work -= prop.work;
        }
}

void UpdateScreenTexture(PropSet& set)
{
    const HGrTexture screen = PostProcGetTexture(POSTPROC_SCENE);
    if (std::exchange(set.screen, screen) == screen)
        return;
    for (const Prop& prop : set.props)
        if (prop.flags & MAP_PROP_MIRRORS_SCREEN && prop.model)
            ModelSetTexture(prop.model.get(), SCREEN_SLOT, screen);
}
}

void PropsRender(PropSet& set, uint32_t view, float seconds, uint32_t frame, std::vector<HGrModel>& models,
                 std::vector<HGrModel>* mirrors)
{
    if (!ED_CHECK(view < MAP_VIEWS))
        return;
    UpdateScreenTexture(set);
    if (view == MAP_VIEW_EYE)
    {
        RenderForEye(set, seconds, frame, models, mirrors);
        ReleaseUnseen(set, frame);     // the water's view comes first
    }
    else
        RenderForWater(set, seconds, frame, models);
}

void PropsCycleDisplayMode(PropSet& set)
{
    const uint32_t before = std::exchange(set.displayMode, (set.displayMode + 1) % std::size(DISPLAYS));
    for (const Prop& prop : set.props)
        if (prop.model)
            ShowAs(prop, set.displayMode, before);
}

void PropsSetColorAdjust(PropSet& set, uint32_t prop, const ColorAdjust& adjust)
{
    if (!ED_CHECK(prop < set.props.size()))
        return;
    Prop& changed = set.props[prop];
    if (std::exchange(changed.tint, adjust) != adjust && changed.model)
        ApplyTint(changed);
}

void PropsSetTextureCallback(PropSet& set, uint32_t prop, uint32_t context, PropTextureProc paint)
{
    if (!ED_CHECK(prop < set.props.size()) || !ED_CHECK(!context || paint))
        return;
    Prop& changed = set.props[prop];
    changed.paint.reset();
    if (context)
    {
        const auto found = std::ranges::find(set.paints, context, &PropPaint::context);
        changed.paint = static_cast<uint32_t>(found - set.paints.begin());
        if (found == set.paints.end())
            set.paints.push_back({context, paint});
    }
    if (changed.model)
        ApplyPaint(set, changed);
}
