#include "AgentView/AvInt.h"

#include "Base/rtl/Math.h"
#include "Engine/Map/Map.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrModel.h"
#include "Model/ModelSounds.h"
#include "Text/Const/ConstSkill.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float TURN_SNAP = PI / 180;      // smaller turns are done at once
constexpr float TURN_SPEED = 20 / PI;      // a second, for each radian that is left
constexpr float SLOWEST_TURN = 5;          // radians a second
constexpr float GROUND_RADIUS = 0.25f;     // of the own one
constexpr float MOST_GROUND = 300;         // however wide a file says that a body is
constexpr float GROUND_DEPTH = 1;          // how far feet stand in it
constexpr float NEAR_VIEW_POINT = 1500;
constexpr float FADE_RANGE = 250;        // before it isn't shown any more
constexpr float VERTICAL_SPEED = 10;     // a second, for each unit above the ground
constexpr uint32_t EFFECT_HIGHLIGHT = 5;
constexpr uint32_t SKILL_LABEL_FONT = 7;

constexpr uint32_t SHOWS_TAG = AV_NEAR_CURSOR | AV_HIGHLIGHTED | AV_SELECTED | AV_SECONDARY | AV_TAGGED;

float WrapAngle(float angle)
{
    return angle > PI ? angle - 2 * PI : angle <= -PI ? angle + 2 * PI : angle;
}

// How the tag of a view with these flags looks.
struct TagState
{
    bool isShown = false;
    bool isOnlyNear = false;     // it is shown only since the view is near
    uint32_t order = 0;          // of those that lie over each other

    bool operator==(const TagState&) const = default;
};

TagState TagStateOf(uint32_t flags)
{
    constexpr uint32_t HIGHLIGHTED = static_cast<uint32_t>(-4), SELECTED = static_cast<uint32_t>(-5),
                       OTHER = static_cast<uint32_t>(-6);
    TagState state{.order = flags & AV_HIGHLIGHTED ? HIGHLIGHTED : flags & AV_SELECTED ? SELECTED : OTHER};
    if (flags & AV_HIDDEN)
        return state;
    constexpr uint32_t NEAR_TAG = AV_NEAR | AV_TAGGED_NEAR;
    state.isOnlyNear = !(flags & SHOWS_TAG) && (flags & (NEAR_TAG | AV_NO_NEAR_TAG)) == NEAR_TAG;
    state.isShown = flags & SHOWS_TAG || state.isOnlyNear;
    return state;
}
}

IAgentView::IAgentView(AgentId agent, AvKind kind) : agent(agent), kind(kind)
{
    if (agent == AgentId{})
        return;
    const PathPos at = AgGetAgentPosition(agent);
    position = {at.x, at.y, 0};
    plane = at.plane;
    velocity = AgGetAgentVelocity(agent);
    if (const Vec2 direction = AgGetAgentDirection(agent); direction != Vec2())
        facing = direction;
    facingAngle = std::atan2(facing.y, facing.x);
    if (!AvManagerAgentsShown())
        flags |= AV_HIDDEN;
}

IAgentView::~IAgentView()
{
    ED_CHECK(!inCycle.IsLinked());
    if (TagStateOf(flags).isShown)
        GameShow(TagHidden{agent});
}

AvRing IAgentView::GetSelectionRing(bool) const
{
    return {};
}

AvTag IAgentView::GetTagInfo(AvTagDetail*) const
{
    return {};
}

std::optional<float> IAgentView::MatchesFilter(uint32_t filter) const
{
    return filter & kind ? std::optional(0.0f) : std::nullopt;
}

void IAgentView::Update(float seconds)
{
    const bool hasTurned = Turn(seconds), hasMoved = Follow();
    if (hasTurned || hasMoved)
        PlaceModel();
    SetFlag(AV_NEAR, Vec3LengthSquared(position - AvManagerGetViewPoint()) < NEAR_VIEW_POINT * NEAR_VIEW_POINT);
    if (ring)
        MapOverlayUpdate(ring.get(), {position.x, position.y, plane}, facing);
}

bool IAgentView::Turn(float seconds)
{
    Vec2 target = AgGetAgentDirection(agent);
    if (target == Vec2())
        target = {1, 0};
    if (target == facing)
    {
        flags &= ~(AV_TURNS_LEFT | AV_TURNS_RIGHT);
        return false;
    }
    const float targetAngle = std::atan2(target.y, target.x);
    const float left = WrapAngle(targetAngle - facingAngle);
    const float step = seconds * std::max(std::abs(left) * TURN_SPEED, SLOWEST_TURN);
    if (std::abs(left) > TURN_SNAP && step < std::abs(left))
    {
        facingAngle = WrapAngle(facingAngle + std::copysign(step, left));
        facing = {std::cos(facingAngle), std::sin(facingAngle)};
    }
    else
    {
        facingAngle = targetAngle;
        facing = target;
    }
    flags = (flags & ~(AV_TURNS_LEFT | AV_TURNS_RIGHT)) | (left > 0 ? AV_TURNS_LEFT : AV_TURNS_RIGHT);
    return true;
}

bool IAgentView::Follow()
{
    if (!AgIsAgentActive(agent))
        return false;     // it is about to go
    const PathPos at = AgGetAgentPosition(agent);
    if (at.x != position.x || at.y != position.y)
        velocity = (velocity + AgGetAgentVelocity(agent)) / 2;
    else if (groundPoint && velocity == Vec2() && !at.plane && !plane)
        return false;
    else
        velocity = {};
    plane = at.plane;
    position = {at.x, at.y, GroundZ(at)};
    return true;
}

float IAgentView::GroundZ(const PathPos& point)
{
    const bool isKnown = groundPoint && groundPoint->Point() == point.Point() && groundPoint->plane == point.plane;
    if (isKnown && !(point.plane && HasFlag(AV_NO_GROUND)))
        return groundZ;
    const MapAltitude ground = MapQueryAltitude(point, std::min(Radius() * GROUND_RADIUS, MOST_GROUND));
    flags = ground.isFound ? flags & ~AV_NO_GROUND : flags | AV_NO_GROUND;
    if (ground.isFound)
    {
        groundPoint = point;
        groundZ = ground.z - GROUND_DEPTH;
        groundNormal = ground.normal;
    }
    return groundZ;
}

void IAgentView::PlaceModel()
{
    if (!model)
        return;
    Vec3 up = {0, 0, -1};
    if (HasFlag(AV_LIES))
        up = groundNormal;
    else if (ModelGetSkeletonFlags(model.get()) & MODEL_PITCHES)
    {
        // It pitches with the slope and never rolls.
        const Vec2 lean = facing * Vec2Dot(facing, {groundNormal.x, groundNormal.y});
        up = {lean.x, lean.y, -std::sqrt(std::max(1 - Vec2LengthSquared(lean), 0.0f))};
    }
    AvUtilPlace(model.get(), position, facing, up);
}

void IAgentView::SetModel(HModel newModel)
{
    model.reset(newModel ? HandleDuplicate(newModel) : nullptr);
    if (!model)
        return;
    for (uint32_t i = 0; i < std::size(cylinders); ++i)
    {
        const ModelCylinder cylinder = ModelGetBoundingCylinder(newModel, i);
        cylinders[i] = Vec2{cylinder.radius, cylinder.top - cylinder.bottom} * scale;
    }
    position.z = GroundZ({position.x, position.y, plane});
    PlaceModel();
    if (opacity != 255)
        ModelSetOpacity(newModel, opacity);
}

void IAgentView::DetachModel()
{
    if (ED_CHECK(model))
        AvManagerReleaseLater(std::move(model));
}

void IAgentView::SetScale(float newScale, bool changesModel)
{
    if (newScale == 0)
        newScale = 1;
    for (Vec2& cylinder : cylinders)
        cylinder *= newScale / scale;
    scale = newScale;
    if (changesModel && model)
        ModelSetScale(model.get(), scale);
}

void IAgentView::SetLies(bool lies)
{
    if (HasFlag(AV_LIES) == lies)
        return;
    SetFlag(AV_LIES, lies);
    if (model)
        ModelSetAmbientSounds(model.get(), !lies);
    position.z = GroundZ({position.x, position.y, plane});
    PlaceModel();
}

void IAgentView::Fade(float most)
{
    constexpr float CLEAR_RANGE = AV_RANGE - FADE_RANGE;
    const bool isFullInScenes = AvIsCinematic() && !HasFlag(AV_TRANSLUCENT);
    uint8_t target = isFullInScenes ? uint8_t{255} : static_cast<uint8_t>(std::lround(opacityLevel * most));
    const float squared = Vec3LengthSquared(position - AvManagerGetCamera().eye);
    if (squared > CLEAR_RANGE * CLEAR_RANGE)
    {
        const float part = std::clamp((AV_RANGE - std::sqrt(squared)) / FADE_RANGE, 0.0f, 1.0f);
        target = static_cast<uint8_t>(std::lround(target * part));
    }
    if (target == opacity)
        return;
    opacity = target;
    if (model)
        ModelSetOpacity(model.get(), opacity);
}

Vec3 IAgentView::GetAttachPoint(ModelLocationId location) const
{
    const std::optional<Vec3> point = HasFlag(AV_DRAWN) ? AvUtilGetLinkLocation(model.get(), location) : std::nullopt;
    return point.value_or(Centre());
}

Vec3 IAgentView::GetVelocity()
{
    const float ground = GroundZ({position.x, position.y, plane});
    return {velocity.x, velocity.y, (position.z - ground) * VERTICAL_SPEED};
}

// --- Rays ---

bool IAgentView::HitTest(const Vec3& origin, const Vec3& direction, float& distance) const
{
    return HitCylinder(origin, direction, {Radius(), position.z - Height(), position.z}, distance);
}

bool IAgentView::HitCylinder(const Vec3& origin, const Vec3& direction, const Cylinder& cylinder, float& distance) const
{
    if (!opacity)
        return false;
    const Vec2 flat = {direction.x, direction.y}, from = {origin.x, origin.y};
    float enter = -INFINITY, leave = INFINITY;
    if (flat != Vec2())
    {
        // The circle is met in units of the way on the ground.
        const MathCircle circle{{position.x, position.y}, cylinder.radius};
        if (!MathRayCircle(from, flat, circle, enter, leave))
            return false;
        const float slope = std::sqrt(Vec2LengthSquared(flat));
        enter /= slope;
        leave /= slope;
    }
    else if (Vec2LengthSquared(from - Vec2{position.x, position.y}) > cylinder.radius * cylinder.radius)
        return false;
    if (direction.z != 0)
    {
        const float a = (cylinder.top - origin.z) / direction.z, b = (cylinder.bottom - origin.z) / direction.z;
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    else if (origin.z < cylinder.top || origin.z > cylinder.bottom)
        return false;
    const float hit = std::max(enter, 0.0f);
    if (hit > leave || hit > distance)
        return false;
    distance = hit;
    return true;
}

bool IAgentView::IsNearRay(const Vec3& origin, const Vec3& direction, float range, float tolerance) const
{
    const Vec2 flat = {direction.x, direction.y};
    const float squared = Vec2LengthSquared(flat);
    if (!opacity || squared == 0)
        return false;
    const Vec2 offset = Vec2{position.x, position.y} - Vec2{origin.x, origin.y};
    const float along = Vec2Dot(offset, flat) / squared;
    const float slack = along * tolerance;
    if (along > range || std::abs(Vec2Cross(flat, offset)) / squared > Radius() + slack)
        return false;
    const float z = origin.z + along * direction.z;
    return z >= position.z - Height() - slack && z <= position.z + slack;
}

// --- Tags and rings ---

void IAgentView::SetFlag(uint32_t mask, bool on)
{
    const uint32_t former = std::exchange(flags, on ? flags | mask : flags & ~mask);
    if (flags != former)
        TagChanged(former, false);
}

void IAgentView::RefreshTag()
{
    TagChanged(flags, true);
}

void IAgentView::TellTag()
{
    TagChanged(AV_HIDDEN, false);
}

void IAgentView::TagChanged(uint32_t formerFlags, bool isForced)
{
    const TagState former = TagStateOf(formerFlags), now = TagStateOf(flags);
    if (former.isShown && !now.isShown)
    {
        GameShow(TagHidden{agent});
        return;
    }
    if (former == now && !isForced)
        return;
    const bool isHighlighted = HasFlag(AV_HIGHLIGHTED);
    AvTagDetail detail;
    const AvTag tag = GetTagInfo(isHighlighted ? &detail : nullptr);
    if (!tag.name)
        return;
    const bool isFull = tag.isFull || !now.isOnlyNear;
    const TagNews news{.agent = agent,
                       .hasBack = isFull,
                       .isClickable = isFull || kind == AV_KIND_CHARACTER,     // a house may hide all but the name
                       .name = tag.name,
                       .order = now.order,
                       .color = now.isOnlyNear ? tag.nearColor : tag.color,
                       .font = tag.font,
                       .textFlags = isHighlighted ? GR_FONT_UNDERLINE : 0,
                       .detail = detail.text,
                       .detailColor = detail.color,
                       .detailFont = detail.font};
    if (now.isShown != former.isShown)
        GameShow(TagShown{news});
    else
        GameShow(::TagChanged{news});
}

void IAgentView::ShowRing(bool isPrimary)
{
    if (!AvManagerAgentsShown())
        return;
    const AvRing look = GetSelectionRing(isPrimary);
    ring = AvSelectRingCreate(look.style, Radius());
    if (!ring)
        return;
    MapOverlayUpdate(ring.get(), {position.x, position.y, plane}, facing);
    MapOverlaySetColor(ring.get(), look.color);
}

void IAgentView::SetHighlight(bool on)
{
    if (HasFlag(AV_HIGHLIGHTED) == on)
        return;
    if (model && agent != AvGetViewAgent())
        (on ? ModelEffectAdd : ModelEffectRemove)(model.get(), EFFECT_HIGHLIGHT);
    if (!HasFlag(AV_SELECTED))
    {
        ring.reset();
        if (on)
            ShowRing(false);
    }
    SetFlag(AV_HIGHLIGHTED, on);
}

void IAgentView::SetSelected(bool on)
{
    if (HasFlag(AV_SELECTED) == on)
        return;
    ring.reset();
    if (on || HasFlag(AV_HIGHLIGHTED))
        ShowRing(on);
    SetFlag(AV_SELECTED, on);
}

// --- What rises ---

bool IAgentView::CanFloat() const
{
    const float squared = Vec3LengthSquared(position - AvManagerGetCamera().eye);
    return AvManagerAgentsShown() && squared <= AV_RANGE * AV_RANGE && opacityLevel >= 2;
}

void IAgentView::FloatText(uint32_t textKind, CodedText text, uint32_t color, uint32_t font, bool isQuick) const
{
    if (ED_CHECK(text) && CanFloat())
        GameShow(::FloatText{agent, textKind, text, color, font, isQuick});
}

void IAgentView::FloatValue(uint32_t numberKind, AgentId source, int32_t amount) const
{
    if (CanFloat())
        GameShow(FloatNumber{.agent = agent, .kind = numberKind, .source = source, .amount = amount});
}

void IAgentView::FloatSkill(uint32_t numberKind, SkillId skill, AgentId source, int32_t amount) const
{
    if (!CanFloat())
        return;
    const CodedText name = ConstSkillGet(skill).name;
    GameShow(FloatNumber{.agent = agent,
                         .kind = numberKind,
                         .label = name,
                         .labelFont = SKILL_LABEL_FONT,
                         .skill = skill,
                         .labelMode = AvManagerGetCameraMode() ? 2u : 1u,
                         .source = source,
                         .amount = amount});
}

void IAgentView::FloatMessage(uint32_t messageKind, CodedText text, uint32_t color, uint32_t font) const
{
    if (CanFloat())
        GameShow(::FloatMessage{.agent = agent, .kind = messageKind, .text = text, .color = color, .font = font});
}
