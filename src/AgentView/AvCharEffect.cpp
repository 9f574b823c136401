#include "AgentView/AvCharInt.h"

#include "AgentView/AvGhost.h"
#include "AgentView/AvPerSecond.h"
#include "Model/ModelLocation.h"
#include "Model/ModelMaterial.h"
#include "Net/Client/GcApi.h"
#include "Text/Const/ConstEffect.h"
#include "Text/Rules/GmRegion.h"

namespace
{
constexpr uint32_t RENDER_GROUP = 2;
constexpr ModelLocationId BOTH_HANDS{0x1D0CF4FE};
constexpr float USUAL_RADIUS = 14;     // of whom effects are made for

// A model that shows itself on somebody, or at a place, as soon as its file is there.
struct Effect
{
    enum Flags : uint32_t
    {
        ON_BODY = 0x1,     // at the location that it names, if it does
        SCALED = 0x2,      // by the size of whom it is for
        FOLLOWS = 0x4,
        AT_POINT = 0x8
    };

    FileId file;
    uint32_t flags = 0;
    AgentId agent{};     // or nobody
    AgentId aim{};       // whom it points to, if anybody
    Vec3 point;
    ModelSequenceId sequence{};
    float seconds = 0;     // GHOST_SEQUENCE: as long as it has something to play
    uint32_t ghostFlags = 0;
    uint32_t color = 0;     // of the constant colours; 0: its own
    float scale = 0;        // 0: its own
};
std::vector<Effect> s_waiting;

constinit AvPerSecond s_started(500);

bool LinkToBody(const CharView& view, HModel effect, FileId file, uint32_t createFlags)
{
    constexpr uint32_t ONCE = MODEL_LINK_ONCE | MODEL_LINK_OWN_OPACITY;
    const ModelLocationId location = ModelGetLinkLocation(effect);
    if (location == MODEL_LOCATION_NONE || ModelGetFileFlags(effect) & MODEL_FILE_IS_BEAM)
        return false;
    if (location != BOTH_HANDS)
        return ModelLink(view.model.get(), location, effect, ONCE);
    const Owned<HModel> other(ModelCreate(file, {}, createFlags));
    ModelSetRenderGroup(other.get(), RENDER_GROUP);
    ModelLink(view.model.get(), MODEL_RIGHT_HAND, other.get(), ONCE);
    return ModelLink(view.model.get(), MODEL_LEFT_HAND, effect, ONCE);
}

AvGhostId MakeGhost(const Effect& effect, HModel model)
{
    const uint32_t ghostFlags = effect.ghostFlags | GHOST_IS_THERE;
    if (effect.flags & Effect::AT_POINT)
        return AvGhostCreate(model, effect.point, effect.sequence, effect.seconds, ghostFlags);
    const AvGhostId ghost = AvGhostCreateAtAgent(model, effect.agent, effect.sequence, effect.seconds, ghostFlags);
    const uint32_t does = ModelGetSkeletonFlags(model);
    const bool isBeam = ModelGetFileFlags(model) & MODEL_FILE_IS_BEAM;
    if (effect.flags & Effect::FOLLOWS || does & MODEL_FOLLOWS || ghostFlags & GHOST_ON_WATER || isBeam)
        AvGhostAttach(ghost, effect.agent);
    if (effect.aim != AgentId{} && AvAgentIsValid(effect.aim))
    {
        if (isBeam)
            AvGhostSetTarget(ghost, effect.aim);
        else if (does & MODEL_FACES_TARGET)
            AvGhostFaceTarget(ghost, effect.aim);
    }
    return ghost;
}

void Make(const Effect& effect)
{
    const CharView* view = AvManagerFindCharView(effect.agent);
    const bool isOwn = effect.ghostFlags & GHOST_INTERFACE_SOUNDS || (view && view->isViewAgent);
    // Some are over before they would have faded in.
    const uint32_t createFlags =
        MODEL_NO_IMPOSTOR | MODEL_READY_AT_ONCE | (isOwn ? uint32_t{MODEL_INTERFACE_SOUNDS} : 0u);
    const Owned<HModel> model(ModelCreate(effect.file, effect.point, createFlags));
    ModelSetRenderGroup(model.get(), RENDER_GROUP);
    if (view && effect.flags & Effect::ON_BODY && LinkToBody(*view, model.get(), effect.file, createFlags))
        return;
    const AvGhostId ghost = MakeGhost(effect, model.get());
    if (effect.color)
        AvGhostSetColor(ghost, effect.color);
    const float scale = view && effect.flags & Effect::SCALED ? view->Radius() / USUAL_RADIUS : effect.scale;
    if (scale > 0)
        AvGhostSetScale(ghost, scale);
}

void Start(const Effect& effect)
{
    if (effect.file == FILE_ID_NONE || !s_started.Take())
        return;
    if (ModelPreload(effect.file))
        Make(effect);
    else
        s_waiting.push_back(effect);
}
}

void CharView::SpawnEffect(FileId file, AgentId aim)
{
    Start({.file = file, .flags = Effect::ON_BODY, .agent = agent, .aim = aim});
}

void CharView::SpawnEffectAt(FileId file, AgentId aim, uint32_t id, float seconds, uint32_t ghostFlags)
{
    Start({.file = file,
           .agent = agent,
           .aim = aim,
           .sequence = ModelSequenceId{id},
           .seconds = seconds,
           .ghostFlags = ghostFlags});
}

void CharView::SpawnFollowing(FileId file, uint32_t ghostFlags)
{
    Start({.file = file, .flags = Effect::SCALED | Effect::FOLLOWS, .agent = agent, .ghostFlags = ghostFlags});
}

void AvCharSpawnAtPoint(FileId file, const Vec3& point, uint32_t ghostFlags, uint32_t color, float scale)
{
    Start({.file = file,
           .flags = Effect::AT_POINT,
           .point = point,
           .ghostFlags = ghostFlags,
           .color = color,
           .scale = scale});
}

FileId AvCharEffectFile(EffectId effect)
{
    if (effect >= EFFECT_NONE)
        return FILE_ID_NONE;
    const ConstEffect& is = ConstEffectGet(effect);
    const bool usesOther = is.file2 != FILE_ID_NONE && GmRegionIsChina(GcGetAccountRegion());
    return usesOther ? is.file2 : is.file;
}

void AvCharProcessPendingGhosts()
{
    // Making one may ask for another.
    for (size_t i = 0; i < s_waiting.size();)
    {
        if (!ModelPreload(s_waiting[i].file))
        {
            ++i;
            continue;
        }
        const Effect ready = s_waiting[i];
        s_waiting.erase(s_waiting.begin() + static_cast<ptrdiff_t>(i));
        Make(ready);
    }
}

void AvCharForgetEffects(AgentId agent)
{
    std::erase_if(s_waiting, [agent](const Effect& effect) { return effect.agent == agent; });
}

void AvCharEffectShutdown()
{
    s_waiting.clear();
}
