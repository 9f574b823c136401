// What is to be seen on characters, and the moments of their movements.
#include "AgentView/AvCharInt.h"
#include "AgentView/AvFiles.h"
#include "AgentView/AvGhost.h"
#include "AgentView/AvSound.h"
#include "Base/rtl/Math.h"
#include "Base/rtl/Random.h"
#include "Engine/Map/Map.h"
#include "Messages/AttackResult.h"
#include "Text/Const/ConstEffect.h"
#include "Text/TextNames.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float STANCE_SECONDS = 4;     // after the last blow
constexpr float FLASH_SECONDS = 0.15f;
constexpr uint32_t EFFECT_FLASH = 8;     // of models
constexpr float GROUND_RADIUS = 5;
constexpr float AURA_RADIUS = 14;     // for which auras are made
constexpr float SHAKE_AMPLITUDE = 16, SHAKE_SECONDS = 0.25f;

constexpr uint32_t FLOAT_FONT = 9;
constexpr uint32_t COLOR_GAIN = 0xFF00FF00, COLOR_RESULT = 0xFFFFFF00;
constexpr uint32_t NUMBER_COLORS[] = {0xFF0000FF, 0xFFFF0000, 0xFFFADC46, 0xFF7D6E96, 0xFFFFFFFF};

constexpr float RANGED_SOUND = 2000;                            // own shots are heard from where they hit
constexpr float IMPACT_HEIGHT = 0.45f;                          // of that of whoever is hit
constexpr uint32_t BODY_SLOTS[] = {2, 2, 2, 3, 3, 4, 5, 6};     // that blows hit
constexpr float LITTLE_WOUND = -0.25f, WOUND = -0.5f;

uint32_t RandomOf(uint32_t count)
{
    return RandomEffectNext() % count;
}

CodedText GetResultText(uint32_t result)
{
    switch (AttackResult{result})
    {
    case AttackResult::HIT:
        return TEXT_HIT;
    case AttackResult::BLOCKED:
        return TEXT_BLOCKED;
    case AttackResult::MISSED:
        return TEXT_MISSED;
    case AttackResult::DODGED:
        return TEXT_DODGED;
    case AttackResult::OUT_OF_REACH:
        return TEXT_OUT_OF_REACH;
    default:
        return TEXT_FAILED;
    }
}

bool IsViewAgent(AgentId agent)
{
    return agent != AgentId{} && agent == AvGetViewAgent();
}

CharView* FindAttacker(const QueuedAction* cause)
{
    return cause ? AvManagerFindCharView(cause->owner->agent) : nullptr;
}

// Shows one event on a character.
struct Shower
{
    CharView& view;
    const QueuedAction* cause;

    void operator()(const EvAura& event) const
    {
        if (event.aura >= AURA_COUNT)
            return;
        if (event.on)
            view.AttachLink(LINK_AURA, event.aura, ConstAuraGet(event.aura).file, view.Radius() / AURA_RADIUS, 0);
        else
            view.RemoveLink(LINK_AURA, event.aura);
    }

    void operator()(const EvSignal&) const { GameShow(ShakeFrom{SHAKE_AMPLITUDE, SHAKE_SECONDS, view.agent}); }

    void operator()(const EvHealth& event) const
    {
        if (!(event.flags & WOUND_IS_UNSEEN) && event.change <= 0)
            view.ShowDamage(event.source, event.change, event.applied, event.cause, false);
        view.Flash();
        view.EnterCombatStance();
        if (event.change != 0 && RandomOf(RANDOM_EFFECT_MAX) < -2 * event.change * RANDOM_EFFECT_MAX)
        {
            const AvSoundSlot size = event.change > LITTLE_WOUND ? SOUND_BLOOD_LITTLE
                                     : event.change > WOUND      ? SOUND_BLOOD
                                                                 : SOUND_BLOOD_MUCH;
            AvSoundPlayModelSlot(view.model.get(), size, view.position, view.isViewAgent);
        }
        CharView* attacker = FindAttacker(cause);
        if (!attacker)
            return;
        attacker->EnterCombatStance();
        if (attacker->isPartyMember != view.isPartyMember)
            AvMusicResetCombatTimer();
        if (event.flags & HIT_WAS_SHOWN)
            return;
        const auto* flown = std::get_if<ActAwait>(&cause->action);
        const uint32_t more = flown                                              ? HIT_BY_PROJECTILE
                              : std::holds_alternative<ActSync22>(cause->action) ? HIT_NO_SOUND
                                                                                 : 0u;
        attacker->HitReaction(view, event.flags | more, flown ? flown->value : 0);
    }

    void operator()(const EvMeterChange& event) const
    {
        const bool isShown = !(event.flags & CHANGE_IS_UNSEEN);
        const bool isOwn = view.isViewAgent || (event.meter == METER_HEALTH && IsViewAgent(event.source));
        const uint32_t ghostFlags = isOwn ? GHOST_INTERFACE_SOUNDS : 0u;
        if (event.meter != METER_HEALTH)
        {
            if (isShown)
                view.data.meters[event.meter].Adjust(event.change);
            view.SpawnFollowing(FILE_ENERGY_CHANGED, ghostFlags);
            return;
        }
        if (event.change < 0)
        {
            view.EnterCombatStance();
            view.Flash();
        }
        if (isShown)
            view.ShowDamage(event.source, event.change, event.applied, event.cause, event.change > 0);
        if (event.change != 0)
            view.SpawnFollowing(event.change > 0 ? FILE_HEALED : FILE_HURT, ghostFlags);
    }

    void operator()(const EvEnergy& event) const { view.data.meters[METER_ENERGY].Adjust(event.change); }

    void operator()(const EvMeter& event) const
    {
        view.data.meters[event.meter].value = event.value;
        view.data.meters[event.meter].rate = event.rate;
    }

    void operator()(const EvMeterMax& event) const { view.data.SetMaximum(event.meter, event.maximum); }

    void operator()(const EvMeterRate& event) const { view.data.meters[event.meter].adjustRate = event.rate; }

    void operator()(const EvState& event) const { view.OnStateFlags(event.flags); }

    void operator()(const EvMarker& event) const
    {
        view.markerByte = static_cast<uint8_t>(event.value);
        GameShow(AgentMarked{view.agent, event.value});
    }

    void operator()(const EvGain& event) const
    {
        view.FloatText(0, {TEXT_GAIN, Num1(static_cast<uint32_t>(event.amount))}, COLOR_GAIN, FLOAT_FONT, false);
    }

    void operator()(const EvNumber& event) const
    {
        const uint32_t color = NUMBER_COLORS[std::min<size_t>(event.colorType, std::size(NUMBER_COLORS) - 1)];
        view.FloatText(0, {TEXT_LOSS, Num1(static_cast<uint32_t>(event.amount))}, color, FLOAT_FONT, false);
    }

    void operator()(const EvValue& event) const { view.FloatValue(1, view.agent, static_cast<int32_t>(event.number)); }

    void operator()(const EvLevel& event) const
    {
        view.SpawnEffectAt(FILE_LEVEL, AgentId{}, 0, 0,
                           GHOST_AT_MIDDLE | (view.isViewAgent ? GHOST_INTERFACE_SOUNDS : 0u));
        view.SetLevel(event.level);
    }

    void operator()(const EvAttackResult& event) const
    {
        if (CharView* attacker = FindAttacker(cause))
        {
            attacker->EnterCombatStance();
            view.EnterCombatStance();
            AvSoundPlayMiss(attacker->weaponClass, view.MaterialFlags(BODY_SLOTS[RandomOf(std::size(BODY_SLOTS))]),
                            event.result, view.position, view.isViewAgent);
            if (!event.result)
                view.ImpactEffect(event.source, 1);
        }
        if (IsViewAgent(event.source))
            view.FloatText(0, GetResultText(event.result), COLOR_RESULT, FLOAT_FONT, true);
    }

    void operator()(const EvAllegiance& event) const { view.SetAllegiance(event.allegiance); }

    void operator()(const EvEffect& event) const
    {
        if (event.effect < EFFECT_NONE)
            view.SpawnEffect(AvCharEffectFile(event.effect), event.target);
    }

    void operator()(const EvGroundEffect&) const {}     // nobody's
    void operator()(const EvKnockDown& event) const { view.Knockdown(event.seconds); }
};
}

void CharView::Show(const CharEvent& event, const QueuedAction* cause)
{
    std::visit(Shower{*this, cause}, event);
}

void AvCharShowGroundEffect(const EvGroundEffect& event)
{
    if (event.effect >= EFFECT_NONE)
        return;
    const Vec3 point = {event.place.x, event.place.y, MapGetAltitude(event.place, GROUND_RADIUS)};
    AvCharSpawnAtPoint(AvCharEffectFile(event.effect), point, 0, event.variant, event.size);
}

void CharView::Flash()
{
    if (isFlashing || !model)
        return;
    ModelEffectAdd(model.get(), EFFECT_FLASH);
    isFlashing = true;
    ScheduleTrigger(FLASH_SECONDS, AtFlashEnd{});
}

void CharView::EndFlash()
{
    if (isFlashing && model)
        ModelEffectRemove(model.get(), EFFECT_FLASH);
    isFlashing = false;
}

// --- Moments ---

void CharView::OnTrigger(AvTrigger& trigger)
{
    const auto& moment = trigger.moment;
    if (std::holds_alternative<AtStanceEnd>(moment))
        LeaveCombatStance(true);
    else if (std::holds_alternative<AtRelease>(moment))
        AttachLink(LINK_ARROW, 0, FILE_ARROW, 1, LINK_ONCE);
    else if (const auto* end = std::get_if<AtSequenceEnd>(&moment))
        OnSequenceEnd(end->kind);
    else if (const auto* attack = std::get_if<AtHeldAttack>(&moment))
        OnHeldAttack(*attack);
    else if (const auto* skill = std::get_if<AtHeldSkill>(&moment))
        OnHeldSkill(*skill);
    else if (std::holds_alternative<AtIdleVariation>(moment))
        OnIdleVariation();
    else if (const auto* step = std::get_if<AtStep>(&moment))
        Footstep(step->foot);
    else if (std::holds_alternative<AtFlashEnd>(moment))
        EndFlash();
    else if (std::holds_alternative<AtPickup>(moment))
        AvItemPickupReached(agent);
    else if (std::holds_alternative<AtSwing>(moment))
        AvSoundPlayModelSlot(WeaponModel().get(), SOUND_SWING, position, isViewAgent);
    else if (const auto* rise = std::get_if<AtGetUp>(&moment))
        GetUp(rise->seconds);
    else if (const auto* link = std::get_if<AtLinkGone>(&moment))
        FinishLinkRemoval(link->kind, link->key);
    else
        CharQueue::OnTrigger(trigger);
}

// Whoever stands there goes on to move now and then.
void CharView::Reset()
{
    CharQueue::Reset();
    ScheduleIdleVariation();
}

// --- Fights ---

void CharView::EnterCombatStance()
{
    if (isInCombat)
        CancelTriggers<AtStanceEnd>();
    else
    {
        if (isPartyMember)
            AvManagerLockPush();
        isInCombat = true;
        if (animKind == ANIM_IDLE || animKind == ANIM_VARIATION)
            PlayKind(ANIM_READY);
    }
    ScheduleTrigger(STANCE_SECONDS, AtStanceEnd{});
}

void CharView::LeaveCombatStance(bool fromTrigger)
{
    if (!isInCombat)
        return;
    isInCombat = false;
    if (!fromTrigger)
        CancelTriggers<AtStanceEnd>();
    if (isPartyMember)
        AvManagerLockPop();
    if (animKind == ANIM_READY || animKind == ANIM_READY_VARIATION)
        PlayKind(ANIM_IDLE);
}

void CharView::React(AgentId target, uint32_t reactionFlags)
{
    if (CharView* struck = AvManagerFindCharView(target))
        HitReaction(*struck, reactionFlags, 0);
}

void CharView::HitReaction(CharView& target, uint32_t reactionFlags, uint32_t cause)
{
    const bool isCritical = reactionFlags & WOUND_IS_CRITICAL;
    if (!(reactionFlags & HIT_NO_SOUND))
    {
        const bool isRanged = stance == STANCE_BOW || stance == STANCE_STAFF || stance == STANCE_WAND;
        AvSoundPlayHit(model.get(),
                       {.weaponClass = reactionFlags & HIT_BY_PROJECTILE ? AvSoundClassOfType(cause) : weaponClass,
                        .materials = target.MaterialFlags(BODY_SLOTS[RandomOf(std::size(BODY_SLOTS))]),
                        .position = target.position,
                        .range = isViewAgent && isRanged ? RANGED_SOUND : 0,
                        .isCritical = isCritical,
                        .isDeadly = target.Health() <= 0,
                        .isOwn = isViewAgent || target.isViewAgent});
    }
    target.ImpactEffect(agent, isCritical ? 2 : 0);
    if (!(reactionFlags & HIT_NO_FLINCH))
        target.Flinch(isCritical);
}

void CharView::ImpactEffect(AgentId source, uint32_t style)
{
    if (style >= std::size(FILE_IMPACTS))
        return;
    const IAgentView* from = AvManagerFindView(source);
    Vec2 way = from ? Vec2{from->position.x - position.x, from->position.y - position.y} : Vec2();
    if (!Vec2NormalizeInPlace(way))
        way = {1, 0};
    const Vec3 point = position + Vec3{way.x * Radius() / 2, way.y * Radius() / 2, -Height() * IMPACT_HEIGHT};
    AvCharSpawnAtPoint(FILE_IMPACTS[style], point, isViewAgent || IsViewAgent(source) ? GHOST_INTERFACE_SOUNDS : 0u);
}

void CharView::Flinch(bool isStrong)
{
    if (animFlags & ANIM_IS_DOWN || isDead || !model)
        return;
    const AnimSequence flinch = Lookup(data.stateFlags & CHAR_STANDS_3 ? ANIM_FLINCH_3 : ANIM_FLINCH);
    if (!flinch.isFound)
        return;
    ModelOverlay overlay{.fadeIn = 0.05f, .fadeOut = 0.2f, .weight = 0.5f};
    if (isStrong)
        overlay = {.fadeIn = 0.1f, .fadeOut = 0.3f, .weight = 0.8f};
    overlay.duration = overlay.fadeIn + overlay.fadeOut;
    ModelPlaySequenceBlend(model.get(), static_cast<uint32_t>(flinch.index), overlay);
}
