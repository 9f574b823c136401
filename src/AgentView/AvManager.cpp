#include "AgentView/AvCharInt.h"
#include "AgentView/AvPeople.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapVis.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrModelList.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Model/ModelPick.h"

#include <bit>
#include <cmath>

namespace
{
constexpr uint32_t CELL_FACTOR = 8;
constexpr float CELL_SIZE = CELL_FACTOR * 96;
constexpr uint32_t VIS_LEVEL = 2;     // whose cells are as large
constexpr int32_t VISIBLE_CELLS = static_cast<int32_t>(AV_RANGE / CELL_SIZE);

// Agents in each picture. Large fights have a few hundred; a server may put 4,096 in one place, which take seconds to draw.
constexpr size_t MOST_SEEN = 1024;
constexpr size_t MOST_TRIANGLES = 1 << 21;     // of them together

// --- Picking ---
constexpr float PENALTY = 200;          // units
constexpr float NEAREST_PICK = 500;     // from the eye, when nobody is viewed
constexpr float NEAREST_MODEL = 20;
constexpr float BEFORE_VIEW_AGENT = 0.9f;     // of the way to it nothing is picked
constexpr float CURSOR_ENTERS = 0.025f, CURSOR_LEAVES = 0.125f;
constexpr float MODEL_SPREAD = 0.01f;

struct State
{
    std::vector<std::unique_ptr<IAgentView>> views;     // by agent
    List<IAgentView, &IAgentView::inList> characters, others;
    Partition<IAgentView, &IAgentView::place> partition;
    int32_t pass = 0;                        // of the visibility
    std::vector<Owned<HGrModel>> models;     // of the last frame
    std::vector<Owned<HModel>> released;     // closed with the next update
    std::vector<IAgentView*> seen;           // only while a frame looks for them
    std::vector<AgentId> nearCursor;
    std::vector<AgentId> nearRay;        // whose models the last pick looked at
    std::vector<AgentId> found;          // by the last question
    std::vector<AvMapPerson> people;     // found by the last question of maps, which ask in each frame
    AgentId viewAgent{};
    uint32_t viewMarker = 0;
    Vec3 viewPoint;
    AvCamera camera;
    int32_t hidden = 0;
    uint32_t locks = 0, cameraMode = 0;
    bool hasMap = false, isCinematic = false, isObserving = false;
    uint32_t tagFilter = 0, nearTagFilter = 0;
};
std::optional<State> s_state(std::in_place);

void Link(IAgentView& view)
{
    s_state->partition.UpdateCircle(view, {view.position.x, view.position.y}, view.Radius());
}

void Filter(IAgentView& view, uint32_t flag, uint32_t filter)
{
    view.SetFlag(flag, filter && view.MatchesFilter(filter));
}

void SetFilter(uint32_t& stored, uint32_t flag, uint32_t filter)
{
    if (stored == filter)
        return;
    stored = filter;
    AvManagerForEach([&](IAgentView& view) { Filter(view, flag, filter); });
}

// Stamps all views in cells that can be seen.
void FindVisible()
{
    const int32_t pass = ++s_state->pass;
    const Vec2 eye = {s_state->camera.eye.x, s_state->camera.eye.y};
    PartitionRange range = s_state->partition.RectToCells(RectAround(eye, VISIBLE_CELLS * CELL_SIZE));
    for (int32_t row = range.y0; row < range.y1; ++row)
        for (int32_t column = range.x0; column < range.x1; ++column)
            if (const uint32_t seenBy = MapVisViews(VIS_LEVEL, column, row))
                for (const PartitionCell* cell : s_state->partition.QueryCells({column, row, column + 1, row + 1}))
                    for (const PartitionTag& tag : cell->tags)
                        for (uint32_t view = 0; view < MAP_VIEWS; ++view)
                            if (seenBy >> view & 1)
                                tag.entry->markers[view] = pass;
}

// Whoever stands among more than can be drawn sees those around him.
void KeepNearest()
{
    std::vector<IAgentView*>& seen = s_state->seen;
    seen.clear();
    size_t triangles = 0;
    for (auto* list : {&s_state->characters, &s_state->others})
        for (IAgentView& view : *list)
            if (AvManagerIsVisible(view))
            {
                seen.push_back(&view);
                triangles += view.triangles;
            }
    if (seen.size() <= MOST_SEEN && triangles <= MOST_TRIANGLES)
        return;
    const auto distance = [](const IAgentView* view)
    { return view->agent == s_state->viewAgent ? 0 : Vec3LengthSquared(view->position - s_state->camera.eye); };
    std::ranges::sort(seen, {}, distance);
    size_t left = MOST_SEEN, trianglesLeft = MOST_TRIANGLES;
    for (IAgentView* view : seen)
        if (left > 0 && view->triangles <= trianglesLeft)
        {
            --left;
            trianglesLeft -= view->triangles;
        }
        else
            for (int32_t& marker : view->place.markers)
                marker = s_state->pass - 1;
}

// Until the next frame, which mostly has the same ones, since they are drawn later.
void KeepModels(std::span<const HGrModel> models)
{
    const auto objectOf = [](HGrModel model) { return HandleGetRecObject(HandleToRec(model), HANDLE_ANY_KEY); };
    std::vector<Owned<HGrModel>>& kept = s_state->models;
    kept.resize(models.size());
    for (size_t i = 0; i < models.size(); ++i)
        if (!kept[i] || objectOf(kept[i].get()) != objectOf(models[i]))
            kept[i].reset(HandleDuplicate(models[i]));
}

void Collect(IAgentView& view, std::vector<HGrModel>& models, float seconds)
{
    view.flags &= ~AV_DRAWN;
    const bool isVisible = AvManagerIsVisible(view);
    const size_t before = models.size();
    view.CollectModels(!isVisible, seconds, models);
    if (!isVisible)
        return;
    view.triangles = GrModelsCountTriangles(std::span(models).subspan(before));
    view.NoteReach();
}

CharView* ViewAgentView()
{
    return AvManagerFindCharView(s_state->viewAgent);
}
}

void AvManagerStart()
{
    s_state.emplace();
    const Rect map = MapGetRect();
    s_state->hasMap = map != Rect();
    if (s_state->hasMap)
        s_state->partition.Init(map, CELL_FACTOR);
}

void AvManagerStop()
{
    AvManagerForEach(AvManagerRemoveView);
    s_state.emplace();
}

bool AvManagerTakes(AgentId agent)
{
    return s_state->hasMap && agent != AgentId{} && IdNumber(agent) < AGENT_IDS_END;
}

IAgentView& AvManagerAddView(std::unique_ptr<IAgentView> added)
{
    IAgentView& view = *added;
    const size_t id = IdNumber(view.agent);
    // Its agent's id was used again before the former view went.
    if (IAgentView* former = AvManagerFindView(view.agent))
        AvManagerRemoveView(*former);
    if (s_state->views.size() <= id)
        s_state->views.resize(id + 1);
    s_state->views[id] = std::move(added);
    (view.kind == AV_KIND_CHARACTER ? s_state->characters : s_state->others).Append(view);
    if (view.kind == AV_KIND_CHARACTER)
        AvCharSetView(view.agent, static_cast<CharView*>(&view));
    Link(view);
    view.Refilter();
    return view;
}

void AvManagerRemoveView(IAgentView& view)
{
    const size_t id = IdNumber(view.agent);
    AvCycleForget(view);
    std::erase(s_state->nearCursor, view.agent);
    AvSelectOnViewRemoved(view.agent, view.kind == AV_KIND_CHARACTER);
    view.Reset();
    view.inList.Unlink();
    s_state->partition.Remove(view);
    if (view.kind == AV_KIND_CHARACTER)
        AvCharSetView(view.agent, nullptr);
    const std::unique_ptr<IAgentView> ended = std::move(s_state->views[id]);
    while (!s_state->views.empty() && !s_state->views.back())
        s_state->views.pop_back();
}

size_t AvManagerCount()
{
    return s_state->views.size();
}

IAgentView* AvManagerFindView(AgentId agent)
{
    return IdNumber(agent) < s_state->views.size() ? s_state->views[IdNumber(agent)].get() : nullptr;
}

IAgentView* AvManagerFindKind(AgentId agent, AvKind kind)
{
    IAgentView* view = AvManagerFindView(agent);
    return view && view->kind == kind ? view : nullptr;
}

CharView* AvManagerFindCharView(AgentId agent)
{
    return static_cast<CharView*>(AvManagerFindKind(agent, AV_KIND_CHARACTER));
}

void AvManagerUpdate(float seconds)
{
    s_state->released.clear();
    AvCharTickRecords(seconds);
    if (AvCharQueueCongested())
    {
        LogPrint(LOG_FAILURE, "Sequence queue congestion");
        AvCharResetGlobalView();
        AvManagerForEach(
            [](IAgentView& view)
            {
                if (view.kind == AV_KIND_CHARACTER)
                    view.Reset();
            });
    }
    AvManagerForEach(
        [seconds](IAgentView& view)
        {
            view.Update(seconds);
            Link(view);
        });
}

AvCollected AvManagerCollectModels(std::vector<HGrModel>& models, float seconds)
{
    AvCharAdvanceBob(seconds);
    const size_t first = models.size();
    FindVisible();
    KeepNearest();
    if (!s_state->characters.IsEmpty())
    {
        // Their pieces and shadows may be drawn on the way, which changes what is set here.
        GrTransPush(GR_TRANS_VIEW);
        GrTransPush(GR_TRANS_PROJECTION);
        for (IAgentView& view : s_state->characters)
            Collect(view, models, seconds);
        constexpr uint32_t BACK_BUFFER = 1;
        GrDeviceSetRenderTarget(nullptr, nullptr, BACK_BUFFER);
        GrTransPop(GR_TRANS_PROJECTION);
        GrTransPop(GR_TRANS_VIEW);
    }
    for (IAgentView& view : s_state->others)
        Collect(view, models, seconds);
    AvMannequinCollect(models, seconds);
    KeepModels(std::span(models).subspan(first));
    return {first, models.size() - first};
}

void AvManagerReleaseLater(Owned<HModel> model)
{
    s_state->released.push_back(std::move(model));
}

bool AvManagerIsVisible(const IAgentView& view)
{
    return view.place.markers[MAP_VIEW_EYE] == s_state->pass || view.place.markers[MAP_VIEW_WATER] == s_state->pass;
}

// --- Who is looked for ---

std::vector<AgentId> AvEnumAgents(uint32_t filter)
{
    std::vector<AgentId> agents;
    AvManagerForEach(
        [&](const IAgentView& view)
        {
            if (view.MatchesFilter(filter))
                agents.push_back(view.agent);
        });
    return agents;
}

std::span<const AgentId> AvQueryRect(const Rect& area, uint32_t filter)
{
    std::vector<AgentId>& agents = s_state->found;
    agents.clear();
    s_state->partition.QueryObjects(s_state->partition.RectToCells(area),
                                    [&](const IAgentView& view)
                                    {
                                        if (view.MatchesFilter(filter))
                                            agents.push_back(view.agent);
                                    });
    return agents;
}

std::span<const AvMapPerson> AvQueryPeople(const Rect& area, uint32_t filter)
{
    std::vector<AvMapPerson>& people = s_state->people;
    people.clear();
    s_state->partition.QueryObjects(
        s_state->partition.RectToCells(area),
        [&](const IAgentView& view)
        {
            const Vec2 place = {view.position.x, view.position.y};
            const bool isThere = place.x >= area.x0 && place.x < area.x1 && place.y >= area.y0 && place.y < area.y1;
            if (!isThere || view.kind != AV_KIND_CHARACTER)
                return;
            const auto& person = static_cast<const CharView&>(view);
            if (person.IsChosenBy(filter))
                people.push_back({person.agent, person.player, place, person.GetNameColour(false),
                                  (person.data.stateFlags & CHAR_DEAD) != 0});
        });
    return people;
}

// A picture that stands for a far model lies within the body's cylinder.
void IAgentView::NoteReach()
{
    const Vec2& body = cylinders[MODEL_CYLINDER_BODY];
    GrSphere all = {position, std::max(Radius(), body.x + body.y)};
    if (HasFlag(AV_DRAWN) && model)
        all.Add(ModelGetSurfaceSphere(model.get()));
    constexpr float SLACK = 1.02f, ROUNDINGS = 1;
    reach = all.radius * SLACK + ROUNDINGS;
}

// Not aside of the ray, nor behind who was met before. The ray widens by twice as much as where it meets models, since a
// cylinder becomes larger in two directions.
bool IAgentView::MayHitModels(const Vec3& origin, const Vec3& direction, float distance) const
{
    const Vec3 offset = position - origin;
    const float along = Vec3Dot(offset, direction);
    const float most = reach + 2 * MODEL_SPREAD * std::max(along + reach, 0.0f);
    return along - most <= distance && Vec3LengthSquared(offset - direction * along) <= most * most &&
           HasFlag(AV_DRAWN) && model;
}

AgentId AvPickAgent(uint32_t filter, const Vec2& screen)
{
    const Vec3 origin = GrTransUnproject(false, screen.x, screen.y);
    const Vec3 direction = Vec3NormalizeTo(GrTransUnproject(true, screen.x, screen.y) - origin);
    float range = AV_RANGE;
    MapIntersectTerrain(origin, direction, range);
    const IAgentView* viewAgent = AvManagerFindView(s_state->viewAgent);
    const float nearest =
        viewAgent ? BEFORE_VIEW_AGENT * std::sqrt(Vec3LengthSquared(viewAgent->position - origin)) : NEAREST_PICK;

    for (size_t i = s_state->nearCursor.size(); i-- > 0;)
    {
        IAgentView* view = AvManagerFindView(s_state->nearCursor[i]);
        const bool isNear = view && AvManagerIsVisible(*view) && view->MatchesFilter(filter) &&
                            AvManagerAgentsShown() && view->IsNearRay(origin, direction, range, CURSOR_LEAVES);
        if (isNear)
            continue;
        s_state->nearCursor.erase(s_state->nearCursor.begin() + static_cast<ptrdiff_t>(i));
        if (view)
            view->SetFlag(AV_NEAR_CURSOR, false);
    }

    AgentId best{};
    float bestDistance = range;
    const auto note = [&](const IAgentView& view, float penalty, float distance, float least)
    {
        const float score = std::min(range, penalty * PENALTY + distance);
        if (score <= least || score > bestDistance)
            return;
        best = view.agent;
        bestDistance = score;
    };

    // Most views lie aside with all that they have, which is found out at once.
    const Vec2 flat = {direction.x, direction.y};
    const float squared = Vec2LengthSquared(flat), slope = std::sqrt(squared);
    std::vector<AgentId>& nearRay = s_state->nearRay;
    nearRay.clear();
    AvManagerForEach(
        [&](IAgentView& view)
        {
            const Vec2 offset = Vec2{view.position.x, view.position.y} - Vec2{origin.x, origin.y};
            const float beside = std::abs(Vec2Cross(flat, offset)) * slope;
            const float spread = std::max(Vec2Dot(offset, flat), 0.0f) * CURSOR_ENTERS;
            if (beside > view.reach * squared + spread || !AvManagerIsVisible(view))
                return;
            if (view.MayHitModels(origin, direction, range))
                nearRay.push_back(view.agent);
            if (beside > view.Radius() * squared + spread * slope)
                return;
            const std::optional<float> penalty = view.MatchesFilter(filter);
            if (!penalty)
                return;
            if (AvManagerAgentsShown() && !view.HasFlag(AV_NEAR_CURSOR) &&
                view.IsNearRay(origin, direction, range, CURSOR_ENTERS))
            {
                s_state->nearCursor.push_back(view.agent);
                view.SetFlag(AV_NEAR_CURSOR, true);
            }
            if (float distance = bestDistance; view.HitTest(origin, direction, distance))
                note(view, *penalty, distance, nearest);
        });

    // Models are larger at places than their cylinders. Besides these only those count that stand before them: somebody's
    // feet aren't the wolf behind. But one looks past one's own cape, and far models are met by more than one sees.
    const bool isMet = best != AgentId{};
    for (const AgentId agent : nearRay)
    {
        const IAgentView* view = AvManagerFindView(agent);
        if (!view || !view->MayHitModels(origin, direction, bestDistance) ||
            (isMet && (view == viewAgent || ModelIsFar(view->model.get()))))
            continue;
        const std::optional<float> penalty = view->MatchesFilter(filter);
        if (float distance = bestDistance; penalty && view->HitModels(origin, direction, distance))
            note(*view, *penalty, distance, isMet ? nearest : NEAREST_MODEL);
    }
    return best;
}

// What is far may be drawn as a picture or whole, and so its body's cylinder, which holds both, is met in any case.
bool IAgentView::HitModels(const Vec3& origin, const Vec3& direction, float& distance) const
{
    if (!opacity)
        return false;
    if (!ModelIsFar(model.get()))
        return ModelIntersectSurface(model.get(), origin, direction, MODEL_SPREAD, distance);
    const Vec2& body = cylinders[MODEL_CYLINDER_BODY];
    const float slack = MODEL_SPREAD * std::sqrt(Vec3LengthSquared(position - origin));
    return HitCylinder(origin, direction, {body.x + slack, position.z - body.y - slack, position.z + slack}, distance);
}

// --- What one looks at ---

void AvManagerSetViewAgent(AgentId agent)
{
    if (CharView* former = ViewAgentView())
        former->SetViewAgent(false);
    s_state->viewAgent = agent;
    s_state->viewMarker = 0;
    if (CharView* view = ViewAgentView())
        view->SetViewAgent(true);
    const AgentId own = g_avServices.getOwnPlayer && g_avServices.getPlayerAgent
                            ? g_avServices.getPlayerAgent(g_avServices.getOwnPlayer())
                            : agent;
    s_state->isObserving = agent != own;
    AvItemViewAgentChanged();
}

void AvManagerSetViewMarker(uint32_t marker, const PathPos& place)
{
    if (CharView* former = ViewAgentView())
        former->SetViewAgent(false);
    s_state->viewAgent = {};
    s_state->viewMarker = marker;
    s_state->isObserving = true;
    s_state->viewPoint = {place.x, place.y, MapGetAltitude(place)};
    AvItemViewAgentChanged();
}

AgentId AvGetViewAgent()
{
    return AvManagerFindView(s_state->viewAgent) ? s_state->viewAgent : AgentId{};
}

uint32_t AvManagerGetViewMarker()
{
    return s_state->viewMarker;
}

const Vec3& AvManagerGetViewPoint()
{
    return s_state->viewPoint;
}

void AvManagerSetViewPoint(const Vec3& point)
{
    s_state->viewPoint = point;
}

void AvSetCamera(const Vec3& eye, const Vec3& target)
{
    AvCamera& camera = s_state->camera;
    camera.eye = eye;
    camera.target = target;
    if (Vec3 direction = target - eye; Vec3NormalizeInPlace(direction))
        camera.direction = direction;
    if (Vec2 heading = {camera.direction.x, camera.direction.y}; Vec2NormalizeInPlace(heading))
        camera.heading = heading;
}

const AvCamera& AvManagerGetCamera()
{
    return s_state->camera;
}

void AvSetCameraMode(uint32_t mode)
{
    s_state->cameraMode = mode;
}

uint32_t AvManagerGetCameraMode()
{
    return s_state->cameraMode;
}

bool AvManagerIsObserving()
{
    return s_state->isObserving || (g_avServices.isObserving && g_avServices.isObserving());
}

void AvManagerSetCinematic(bool on)
{
    s_state->isCinematic = on;
}

bool AvIsCinematic()
{
    return s_state->isCinematic;
}

// --- Who is hidden, or has a tag ---

void AvAgentsHidePush()
{
    if (s_state->hidden++ > 0)
        return;
    AvSelectHideSave(true);
    AvManagerForEach([](IAgentView& view) { view.SetFlag(AV_HIDDEN, true); });
}

void AvAgentsHidePop()
{
    if (!ED_CHECK(s_state->hidden > 0) || --s_state->hidden > 0)
        return;
    AvManagerForEach([](IAgentView& view) { view.SetFlag(AV_HIDDEN, false); });
    AvSelectHideSave(false);
}

void AvTagsTell()
{
    AvManagerForEach([](IAgentView& view) { view.TellTag(); });
}

bool AvManagerAgentsShown()
{
    return s_state->hidden == 0;
}

void AvManagerSetTagFilter(uint32_t filter)
{
    SetFilter(s_state->tagFilter, AV_TAGGED, filter);
}

void AvManagerSetNearTagFilter(uint32_t filter)
{
    SetFilter(s_state->nearTagFilter, AV_TAGGED_NEAR, filter);
}

void IAgentView::Refilter()
{
    Filter(*this, AV_TAGGED, s_state->tagFilter);
    Filter(*this, AV_TAGGED_NEAR, s_state->nearTagFilter);
}

void AvManagerLockPush()
{
    ++s_state->locks;
}

void AvManagerLockPop()
{
    if (ED_CHECK(s_state->locks))
        --s_state->locks;
}

bool AvManagerIsLocked()
{
    return s_state->locks;
}

// --- Locations ---

std::optional<Vec3> AvUtilGetLinkLocation(HModel model, ModelLocationId id)
{
    Vec3 position;
    return AvUtilGetLinkLocations(model, id, {&position, 1}) ? std::optional(position) : std::nullopt;
}

bool AvUtilGetLinkLocations(HModel model, ModelLocationId id, std::span<Vec3> positions)
{
    static std::vector<Vec3> s_found;     // keeps its room
    s_found.clear();
    if (model)
        ModelQueryLinkLocation(model, id, s_found);
    if (s_found.size() < positions.size())
        return false;
    std::copy_n(s_found.begin(), positions.size(), positions.begin());
    return true;
}

void AvUtilPlace(HModel model, const Vec3& position, const Vec2& facing, const Vec3& up)
{
    const Vec3 forward = Vec3NormalizeTo({-facing.x * up.z, -facing.y * up.z, facing.x * up.x + facing.y * up.y});
    ModelSetDirections(model, position, forward, up);
}

Owned<HGrTexture> AvUtilRestoreTexture(HModel model, std::initializer_list<uint32_t> slots)
{
    for (const uint32_t slot : slots)
        if (Owned<HGrTexture> texture = ModelGetTexture(model, slot).texture)
        {
            ModelRestoreTexture(model, slot);
            return texture;
        }
    return {};
}

void AvUtilTint(HGrTexture texture, const ColorAdjust& tint)
{
    if (texture)
        GrTextureAdjustColors(texture, {tint.brightness, tint.contrast, tint.hue, tint.saturation, tint.value});
}
