#include "AgentView/AvGhost.h"

#include "AgentView/AvInt.h"
#include "Base/rtl/Math.h"
#include "Engine/Map/Map.h"
#include "Text/Const/ConstColor.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t RENDER_GROUP = 2;
constexpr float WATER_DEPTH = 0.5f;                  // below which such ghosts would be seen from the side
constexpr uint32_t BEAM_START = 1, BEAM_END = 2;     // effect colours of the model, which are points here

class Ghost final : public AvTriggered
{
public:
    Ghost(AvGhostId id, HModel model, const Vec3& position, uint32_t flags)
        : id(id), model(HandleDuplicate(model)), position(position), flags(flags), needsPlace(Lies())
    {
    }

    void Play(ModelSequenceId sequence, float seconds);
    void Collect(std::vector<HGrModel>& models, float seconds);

    const AvGhostId id;
    const Owned<HModel> model;
    Vec3 position;
    const uint32_t flags;     // AvGhostFlags
    Vec2 direction = {1, 0};
    AgentId owner{}, target{};
    ModelLocationId location = MODEL_LOCATION_NONE;     // of the owner, where it is
    bool isBeam = false, facesTarget = false;
    bool isEnding = false;       // only its particles are left
    bool isFindable = false;     // for its owner
    bool needsPlace;

private:
    void OnTrigger(AvTrigger& trigger) override;
    bool Lies() const { return ModelGetSkeletonFlags(model.get()) & MODEL_PITCHES; }
    Vec3 FindUp() const;
    void Follow(const IAgentView& view);
    void Aim(const IAgentView& from);
    Vec3 PointOf(const IAgentView& view) const;
};

struct State
{
    std::vector<std::unique_ptr<Ghost>> ghosts;
    uint32_t nextId = 1;
};
State s_state;

Ghost* Find(AvGhostId id)
{
    const auto found = std::ranges::find(s_state.ghosts, id, [](const auto& ghost) { return ghost->id; });
    return found == s_state.ghosts.end() ? nullptr : found->get();
}

Vec3 MiddleOf(const IAgentView& view, uint32_t flags)
{
    return flags & GHOST_AT_MIDDLE ? view.Centre() : view.position;
}

// --- One ghost ---

void Ghost::Play(ModelSequenceId sequence, float seconds)
{
    const ModelSequenceRange found = ModelFindSequences(model.get(), sequence);
    const uint32_t index = found.count ? found.first : 0;
    const bool isOnce = seconds == GHOST_SEQUENCE;
    ModelPlaySequenceIndex(model.get(), index, isOnce ? MODEL_PLAY_AT_ONCE | MODEL_PLAY_ONCE : MODEL_PLAY_AT_ONCE);
    const float end = isOnce ? ModelQuerySequence(model.get(), index).seconds : seconds;
    if (std::isfinite(end))
        ScheduleTrigger(end, AtGhostEnd{});
}

void Ghost::OnTrigger(AvTrigger& trigger)
{
    const float left = std::holds_alternative<AtGhostEnd>(trigger.moment) ? ModelRetire(model.get(), true) : 0;
    if (left > 0)
    {
        isEnding = true;
        ScheduleTrigger(left, AtGhostGone{});
    }
    else
        AvGhostDestroy(id);
}

void Ghost::Collect(std::vector<HGrModel>& models, float seconds)
{
    const IAgentView* const leader = AvManagerFindView(owner);
    const IAgentView* const aim = facesTarget ? AvManagerFindView(target) : nullptr;
    if (leader)
        Follow(*leader);
    if (aim)
        direction = {aim->position.x - position.x, aim->position.y - position.y};
    else if (leader)
        direction = leader->facing;
    needsPlace |= leader || aim;
    if (!Vec2NormalizeInPlace(direction))
        direction = {1, 0};
    if (needsPlace)
        AvUtilPlace(model.get(), position, direction, FindUp());
    needsPlace = false;
    ModelAnimate(model.get(), &models, seconds, isEnding ? MODEL_ANIMATE_ONLY_PARTICLES : 0u);
}

// That of all the ground which it covers: on a hill, one half of a level ring would be under it.
Vec3 Ghost::FindUp() const
{
    constexpr float HIGHEST = 20;     // above that it is on a bridge, or in the air
    const PathPos place = {position.x, position.y};
    if (!Lies() || std::abs(MapGetAltitude(place) - position.z) > HIGHEST)
        return {0, 0, -1};
    return MapQueryTerrainNormal(place, ModelGetBoundingCylinder(model.get(), MODEL_CYLINDER_SELECTION).radius);
}

void Ghost::Follow(const IAgentView& view)
{
    position = MiddleOf(view, flags);
    if (location != MODEL_LOCATION_NONE && view.HasFlag(AV_DRAWN))
    {
        if (isBeam)
            Aim(view);
        else if (const std::optional<Vec3> point = AvUtilGetLinkLocation(view.model.get(), location))
            position = *point;
    }
    if (flags & GHOST_ON_WATER)
        position.z = MapGetWaterLevel() - WATER_DEPTH;
}

void Ghost::Aim(const IAgentView& from)
{
    const IAgentView* const to = AvManagerFindView(target);
    if (!to || !to->HasFlag(AV_DRAWN))
        return;     // it stays where it was
    position = from.position;
    const Vec3 start = PointOf(from), end = PointOf(*to);
    ModelSetEffectColor(model.get(), BEAM_START, {start.x, start.y, start.z, 0});
    ModelSetEffectColor(model.get(), BEAM_END, {end.x, end.y, end.z, 0});
}

Vec3 Ghost::PointOf(const IAgentView& view) const
{
    return AvUtilGetLinkLocation(view.model.get(), location).value_or(view.Centre());
}

template <typename Change>
void With(AvGhostId id, Change&& change)
{
    if (Ghost* ghost = Find(id))
        change(*ghost);
}
}

// --- Creation ---

AvGhostId AvGhostCreate(HModel model, const Vec3& position, ModelSequenceId sequence, float seconds, uint32_t flags)
{
    if (!ED_CHECK(model))
        return {};
    const AvGhostId id{s_state.nextId++};
    s_state.ghosts.emplace_back(std::make_unique<Ghost>(id, model, position, flags))->Play(sequence, seconds);
    return id;
}

AvGhostId AvGhostCreateAtAgent(HModel model, AgentId agent, ModelSequenceId sequence, float seconds, uint32_t flags)
{
    const IAgentView* const view = AvManagerFindView(agent);
    const Vec3 position = view ? MiddleOf(*view, flags) : Vec3();
    if (view)
        ModelSetPosition(model, position, {view->facing.x, view->facing.y, 0});
    const AvGhostId ghost = AvGhostCreate(model, position, sequence, seconds, flags);
    if (view)
        AvGhostSetDirection(ghost, view->facing);
    return ghost;
}

AvGhostId AvGhostCreateFromFile(const FileRef& file, const Vec3& position, ModelSequenceId sequence, float seconds,
                                uint32_t flags)
{
    if (!(flags & GHOST_IS_THERE) && !ModelPreload(file))
        return {};
    const uint32_t modelFlags =
        flags & GHOST_INTERFACE_SOUNDS ? MODEL_NO_IMPOSTOR | MODEL_INTERFACE_SOUNDS : MODEL_NO_IMPOSTOR;
    const Owned<HModel> model(ModelCreate(file, position, modelFlags));
    ModelSetRenderGroup(model.get(), RENDER_GROUP);
    return AvGhostCreate(model.get(), position, sequence, seconds, flags);
}

// --- Changes ---

void AvGhostAttach(AvGhostId id, AgentId owner)
{
    With(id,
         [owner](Ghost& ghost)
         {
             ghost.owner = owner;
             ghost.location = ModelGetLinkLocation(ghost.model.get());
             ghost.isFindable = ghost.flags & GHOST_ON_WATER;
         });
}

void AvGhostSetTarget(AvGhostId id, AgentId target)
{
    With(id,
         [target](Ghost& ghost)
         {
             ghost.target = target;
             ghost.isBeam = true;
         });
}

void AvGhostFaceTarget(AvGhostId id, AgentId target)
{
    With(id,
         [target](Ghost& ghost)
         {
             ghost.target = target;
             ghost.facesTarget = true;
         });
}

void AvGhostSetDirection(AvGhostId id, const Vec2& direction)
{
    With(id,
         [&direction](Ghost& ghost)
         {
             ghost.direction = direction;
             ghost.facesTarget = false;
             ghost.needsPlace = true;
         });
}

void AvGhostSetColor(AvGhostId id, uint32_t colour)
{
    if (colour)
        With(id, [colour](const Ghost& ghost)
             { AvUtilTint(AvUtilRestoreTexture(ghost.model.get(), {0}).get(), ConstColorGetTeamAdjust(colour)); });
}

void AvGhostSetScale(AvGhostId id, float scale)
{
    if (scale > 0 && scale < MODEL_SCALE_END)
        With(id, [scale](const Ghost& ghost) { ModelSetScale(ghost.model.get(), scale); });
}

void AvGhostPlay(AvGhostId id, ModelSequenceId sequence)
{
    With(id, [sequence](const Ghost& ghost) { ModelPlaySequence(ghost.model.get(), sequence, 0); });
}

void AvGhostEnd(AvGhostId id, float seconds)
{
    With(id,
         [seconds](Ghost& ghost)
         {
             ghost.isFindable = false;
             ghost.ScheduleTrigger(seconds, AtGhostEnd{});
         });
}

void AvGhostDestroy(AvGhostId id)
{
    const auto found = std::ranges::find(s_state.ghosts, id, [](const auto& ghost) { return ghost->id; });
    if (found == s_state.ghosts.end())
        return;
    AvManagerReleaseLater(Owned<HModel>(HandleDuplicate((*found)->model.get())));
    s_state.ghosts.erase(found);
}

AvGhostId AvGhostFindForAgent(AgentId agent)
{
    const auto found = std::ranges::find_if(s_state.ghosts, [agent](const auto& ghost)
                                            { return ghost->isFindable && ghost->owner == agent; });
    return found == s_state.ghosts.end() ? AvGhostId{} : (*found)->id;
}

void AvGhostCollect(std::vector<HGrModel>& models, float seconds)
{
    for (const auto& ghost : s_state.ghosts)
        ghost->Collect(models, seconds);
}

void AvGhostShutdown()
{
    s_state = {};
}
