#include "AgentView/AvCharInt.h"
#include "AgentView/AvFiles.h"
#include "AgentView/AvGhost.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/GrTex.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{
constexpr uint32_t CHOSEN_EVERY = 2;     // frames
constexpr float STICKS = 0.2f;           // seconds, in which another has to be clearly better
constexpr float STICKINESS = 0.5f;       // a second that is left of them

// --- Whom the player faces: living enemies ---
constexpr float ENEMY_RANGE = 1250;
constexpr float NEAR_RANGE = 168;     // within which it doesn't matter where one looks
constexpr float FAR_RANGE = 12500;
constexpr float FRONT = 0.5f;     // cosine of the widest angle that counts

// --- Whom the player stands beside: gadgets, items and those who talk ---
constexpr uint32_t NEARBY = FILTER_NPCS | FILTER_THINGS | FILTER_NO_DEAD | FILTER_NOT_RESERVED | FILTER_NOT_VIEW_AGENT;
constexpr float NEARBY_RANGE = 200;

struct Selected
{
    AgentId target{}, secondary{};
    AgentId Active() const { return target != AgentId{} ? target : secondary; }
    bool operator==(const Selected&) const = default;
};

struct State
{
    Selected selected;
    AgentId hover{};
    AgentId marked{};      // the secondary, while the target is another
    AgentId pending{};     // the target, until it is seen again
    AgentId savedTarget{}, savedHover{};
    bool autoTargets = false, takesNearby = false;
    float sticky = 0;
    uint32_t countdown = 0;
    AvGhostId groundMarker{};
    Owned<HGrTexture> enemyRing, ring;
};
State s_state;

bool IsSeen(AgentId agent)
{
    return AvManagerFindView(agent);
}

bool IsSelectable(AgentId agent)
{
    const IAgentView* view = AvManagerFindView(agent);
    if (!view || AvMapGetInstanceKind() == AvInstanceKind::TOWN)
        return false;
    const CharView* character = AvManagerFindCharView(agent);
    return !character || !(character->Definition().flags & CHAR_NEVER_SELECTABLE);
}

template <typename Change>
void Move(AgentId& holder, AgentId now, Change change)
{
    if (holder == now)
        return;
    const AgentId former = std::exchange(holder, now);
    if (IAgentView* view = AvManagerFindView(former))
        (view->*change)(false);
    if (IAgentView* view = AvManagerFindView(now))
        (view->*change)(true);
}

// It would only distract from an enemy.
AgentId MarkedOf(const Selected& selected)
{
    const bool isMarked = selected.target != AgentId{} && selected.target != selected.secondary &&
                          AvCharGetAllegiance(selected.target) != Allegiance::ENEMY;
    return isMarked ? selected.secondary : AgentId{};
}

void Apply(const Selected& now)
{
    const Selected former = s_state.selected;
    if (now == former)
        return;
    s_state.selected = now;
    AgentId active = former.Active();
    Move(active, now.Active(), &IAgentView::SetSelected);
    Move(s_state.marked, MarkedOf(now), &IAgentView::SetSecondaryMark);
    GameShow(TargetChanged{.active = now.Active(),
                           .activeChanged = now.Active() != former.Active(),
                           .secondary = now.secondary,
                           .secondaryChanged = now.secondary != former.secondary,
                           .target = now.target,
                           .targetChanged = now.target != former.target});
}

// --- What is chosen by itself ---

float ScoreEnemy(const IAgentView& view)
{
    const Vec3& from = AvManagerGetViewPoint();
    const Vec2 way = {view.position.x - from.x, view.position.y - from.y};
    const float distance = std::sqrt(Vec2LengthSquared(way));
    if (distance > ENEMY_RANGE)
        return 0;
    const float near = std::max(0.0f, 1 - distance / NEAR_RANGE), far = 1 - distance / FAR_RANGE;
    const float cosine = distance > 0 ? Vec2Dot(way, AvManagerGetCamera().heading) / distance : 0;
    const float ahead = cosine > FRONT ? 2 * (cosine - FRONT) : 0, front = ahead * ahead * ahead;
    return (near + (far - near) * front + 0.2f * (1 - (1 - near) * (1 - near))) / 1.2f;
}

AgentId FindEnemy()
{
    const float advantage = 1 + s_state.sticky * STICKINESS;
    const AgentId current = s_state.selected.secondary;
    AgentId best{};
    float bestScore = 0;
    AvManagerForEach(
        [&](const IAgentView& view)
        {
            if (!view.MatchesFilter(FILTER_LIVING_ENEMIES))
                return;
            const float score = ScoreEnemy(view);
            const float least = view.agent == current                  ? bestScore / advantage
                                : best == current && best != AgentId{} ? bestScore * advantage
                                                                       : bestScore;
            if (score <= least)
                return;
            best = view.agent;
            bestScore = score;
        });
    return best;
}

AgentId FindNearby()
{
    AgentId best{};
    float nearest = std::nextafter(NEARBY_RANGE * NEARBY_RANGE, INFINITY);
    AvManagerForEach(
        [&](const IAgentView& view)
        {
            const float distance = Vec3LengthSquared(view.position - AvManagerGetViewPoint());
            if (distance >= nearest || !view.MatchesFilter(NEARBY))
                return;
            best = view.agent;
            nearest = distance;
        });
    return best;
}

void Choose()
{
    AgentId chosen{};
    if (AvManagerAgentsShown())
    {
        chosen = s_state.autoTargets ? FindEnemy() : AgentId{};
        if (chosen == AgentId{} && s_state.takesNearby)
            chosen = FindNearby();
    }
    if (chosen == s_state.selected.secondary)
        return;
    s_state.sticky = STICKS;
    AvSelectSet(s_state.selected.target, chosen);
}

bool Switch(bool& option, bool on)
{
    const bool former = std::exchange(option, on);
    if (former != on)
        Choose();
    return former;
}
}

// --- Questions ---

AgentId AvSelectGetTarget()
{
    return s_state.selected.target;
}

AgentId AvSelectGetSecondary()
{
    return s_state.selected.secondary;
}

AgentId AvSelectGetActive()
{
    return s_state.selected.Active();
}

AgentId AvSelectGetHover()
{
    return s_state.hover;
}

// --- Changes ---

void AvSelectSet(AgentId target, AgentId secondary)
{
    const auto isKnown = [](AgentId agent) { return agent == AgentId{} || IsSeen(agent); };
    if (!isKnown(target) || !isKnown(secondary))
        return;     // messages and party windows name those who are out of sight
    if (target != AgentId{})
        s_state.pending = {};
    if (AvManagerAgentsShown())
        Apply({target, secondary});
}

void AvSelectSetTarget(AgentId agent)
{
    AvSelectSet(agent, s_state.selected.secondary);
}

void AvSelectSetHover(AgentId agent)
{
    if (AvManagerAgentsShown() && (agent == AgentId{} || IsSeen(agent)))
        Move(s_state.hover, agent, &IAgentView::SetHighlight);
}

bool AvSelectSetAutoTarget(bool on)
{
    return Switch(s_state.autoTargets, on);
}

bool AvSelectSetNearby(bool on)
{
    return Switch(s_state.takesNearby, on);
}

void AvSelectShowGroundMarker(const PathPos& place)
{
    AvGhostDestroy(std::exchange(s_state.groundMarker, {}));
    if (AvManagerAgentsShown())
        s_state.groundMarker = AvGhostCreateFromFile(FILE_GROUND_MARKER, {place.x, place.y, MapGetAltitude(place)}, {},
                                                     GHOST_SEQUENCE, GHOST_IS_THERE);
}

// --- For the manager ---

void AvSelectStart()
{
    s_state = {};
    s_state.enemyRing.reset(GrTextureLoad(FILE_ENEMY_RING, GR_TEX_ONE_LEVEL));
    s_state.ring.reset(GrTextureLoad(FILE_RING, GR_TEX_ONE_LEVEL));
}

void AvSelectStop()
{
    s_state = {};
}

void AvSelectUpdate(float seconds)
{
    s_state.sticky = std::max(s_state.sticky - seconds, 0.0f);
    if (s_state.countdown && --s_state.countdown)
        return;
    s_state.countdown = CHOSEN_EVERY;
    Choose();
}

void AvSelectRefreshAgent(AgentId agent)
{
    IAgentView* view = AvManagerFindView(agent);
    if (!view)
        return;
    const auto renew = [view](AgentId holder, auto change)
    {
        if (holder != view->agent)
            return;
        (view->*change)(false);
        (view->*change)(true);
    };
    renew(s_state.selected.Active(), &IAgentView::SetSelected);
    renew(s_state.hover, &IAgentView::SetHighlight);
    Move(s_state.marked, MarkedOf(s_state.selected), &IAgentView::SetSecondaryMark);
}

void AvSelectOnViewCreated(AgentId agent)
{
    if (agent != AgentId{} && agent == s_state.pending && IsSelectable(agent))
        AvSelectSetTarget(agent);
}

void AvSelectOnViewRemoved(AgentId agent, bool isCharacter)
{
    Selected left = s_state.selected;
    if (left.secondary == agent)
        left.secondary = {};
    if (left.target == agent)
    {
        left.target = {};
        if (isCharacter)
            s_state.pending = agent;
    }
    Apply(left);
    if (s_state.hover == agent)
        Move(s_state.hover, AgentId{}, &IAgentView::SetHighlight);
}

void AvSelectHideSave(bool hides)
{
    if (hides)
    {
        s_state.savedTarget = s_state.selected.target;
        s_state.savedHover = s_state.hover;
        Apply({});
        Move(s_state.hover, AgentId{}, &IAgentView::SetHighlight);
        return;
    }
    const AgentId target = std::exchange(s_state.savedTarget, {}), hover = std::exchange(s_state.savedHover, {});
    if (IsSelectable(target))
        AvSelectSet(target, {});
    if (IsSelectable(hover))
        AvSelectSetHover(hover);
}

// --- Rings ---

Owned<HMapOverlay> AvSelectRingCreate(AvRingStyle style, float radius)
{
    constexpr uint32_t GROWING = MAP_OVERLAY_TINTED | MAP_OVERLAY_GROWS;
    constexpr MapOverlayChange TURNS[] = {{0, MapOverlayParam::TURN_SPEED, std::numbers::pi_v<float> / 4}};
    constexpr MapOverlayChange GROWS[] = {{0, MapOverlayParam::GROW_AMOUNT, 0.25f},
                                          {0, MapOverlayParam::GROW_FREQUENCY, 1.0f / 3},
                                          {1, MapOverlayParam::GROW_AMOUNT, 0.25f},
                                          {1, MapOverlayParam::GROW_FREQUENCY, 1.0f / 3},
                                          {1, MapOverlayParam::GROW_PHASE, 1.5f}};
    const auto create =
        [radius](std::initializer_list<MapOverlayLayer> layers, std::span<const MapOverlayChange> changes = {})
    {
        Owned<HMapOverlay> overlay(MapOverlayCreate(radius, {layers.begin(), layers.size()}));
        if (overlay && !changes.empty())
            MapOverlaySetLayerParams(overlay.get(), changes);
        return overlay;
    };
    HGrTexture ring = s_state.ring.get();
    switch (style)
    {
    case AvRingStyle::TURNING:
        return create({{s_state.enemyRing.get(), MAP_OVERLAY_TINTED | MAP_OVERLAY_TURNS}}, TURNS);
    case AvRingStyle::DOUBLE:
        return create({{ring, GROWING}, {ring, GROWING}}, GROWS);
    case AvRingStyle::PLAIN:
        break;
    }
    return create({{ring, MAP_OVERLAY_TINTED}});
}
