// What characters do, once its turn has come.
#include "AgentView/AvCharInt.h"
#include "AgentView/AvFiles.h"
#include "AgentView/AvPerSecond.h"
#include "AgentView/AvProj.h"
#include "AgentView/AvSound.h"
#include "Engine/Map/Map.h"
#include "Messages/GestureFlags.h"
#include "Model/ModelLocation.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstEffect.h"
#include "Text/Const/ConstSkill.h"

#include <algorithm>
#include <cmath>

namespace
{
// --- Priorities of what plays: what is above them isn't interrupted ---
constexpr uint32_t PRIORITY_GESTURE = 32;
constexpr uint32_t PRIORITY_USE = 80;

constexpr float SECOND_WEAPON_FACTOR = 1.25f;     // such blows take longer
constexpr uint32_t EVENT_HIT = 1;                 // in sequences

// --- Named sequences ---
constexpr uint32_t SEQUENCE_PROFESSION = 0x43394F1D;
constexpr uint32_t SEQUENCE_NO_PROFESSION = 0x31939CBB;     // when there is nothing to show with it

// By profession; that of women second.
constexpr uint32_t PROFESSION_GESTURES[PROFESSION_COUNT][SEXES] = {
    {0x3730E023, 0x3730E023}, {0x3730E023, 0x3730E013}, {0x3730E013, 0x3730E013}, {0x51A96BA6, 0x4EF90442},
    {0x3730E013, 0x352AB742}, {0x352AB742, 0x4FA342D5}, {0x3730E013, 0x51A96BB6}, {0x352AB742, 0x3730E015},
    {0x3730E015, 0x3730E015}, {0xD18C4B3A, 0xD18C4B39}, {0xD559E6F2, 0xD559E6F2}};

// --- Skills ---
constexpr EffectId EFFECT_ATTACK_SKILL{620};
constexpr EffectId EFFECT_RITUAL{1587}, EFFECT_LONG_RITUAL{1588};
constexpr float LONG_RITUAL = 1.5f;
constexpr float LEAST_CAST = 0.1f;     // shorter ones aren't seen
constexpr float SHORT_CAST = 0.667f, LONG_CAST = 1.5f;

// --- Weapons ---
constexpr uint32_t OFF_HAND_MODE_SHIFT = 24, OFF_HAND_MODE_MASK = 0x7F, MODE_STREAKS = 2;
constexpr uint8_t RELEASE = 2;
constexpr EffectId EFFECT_THROWN_WEAPON{143};

// --- Projectiles ---
constexpr ModelLocationId LOCATION_LAUNCH{0xAFF10225};
constexpr float GROUND_RADIUS = 5;
constexpr float AIM_HEIGHT = 24;
constexpr float AUDIBLE_FLIGHT = 0.25f;
constinit AvPerSecond s_launched(200);     // each blow is looked for among all that fly

void EnterCombat(AgentId agent)
{
    if (CharView* view = AvManagerFindCharView(agent))
        view->EnterCombatStance();
}

// What a blow leaves in the air.
struct BlowStreak
{
    uint32_t streak = 1;
    uint8_t release = RELEASE, flags = 0;
};
BlowStreak GetBlowStreak(const CharView& view)
{
    if ((view.data.stateFlags >> OFF_HAND_MODE_SHIFT & OFF_HAND_MODE_MASK) != MODE_STREAKS)
        return {};
    switch (view.mainWeaponType)
    {
    case ITEM_TYPE_JAVELIN:
        return {10, 10, 10};
    case ITEM_TYPE_BLADE:
        return {.streak = 10};
    case ITEM_TYPE_GLAIVE:
        return {.streak = 9};
    case ITEM_TYPE_MAUL:
        return {.streak = 11};
    default:
        return {};
    }
}

// The movement that a skill names, or else that of a kind.
AnimSequence FindSkillSequence(const CharView& view, const ConstSkill& skill, AnimKind otherwise)
{
    if (const CharAnimTable* table = view.AnimTable())
        for (const uint32_t base : skill.visualKeys)
            if (const std::optional<AnimSequence> found = table->FindSkillSequence(view.stance, base))
                return *found;
    return view.Lookup(otherwise);
}

void ShowSkillEffects(CharView& view, const ConstSkill& skill, AgentId target, float activation)
{
    for (const EffectId effect : std::span(skill.effects).subspan(1))
        if (effect != EFFECT_NONE)
            ModelPreload(AvCharEffectFile(effect));

    constexpr uint32_t PERFORMS = CHAR_PARTY_MEMBER | CHAR_HENCHMAN;
    const bool performs = view.player != PlayerId{} || view.Definition().flags & PERFORMS;
    if (skill.type == SKILL_TYPE_REFRAIN && performs)
        view.SpawnEffect(AvCharEffectFile(activation >= LONG_RITUAL ? EFFECT_LONG_RITUAL : EFFECT_RITUAL), target);
    if (const EffectId own = skill.effects[0]; own != EffectId{} && own != EFFECT_NONE)
        view.SpawnEffect(AvCharEffectFile(own), target);
    if (skill.type == SKILL_TYPE_ATTACK)
        view.SpawnEffect(AvCharEffectFile(EFFECT_ATTACK_SKILL), target);
}

struct CastKinds
{
    AnimKind cast, activation;
};
CastKinds GetCastKinds(const ConstSkill& skill, bool isOnOther, float seconds)
{
    if (skill.flags & SKILL_OWN_POSE)
        return skill.type == SKILL_TYPE_BOON ? CastKinds{ANIM_CAST_FORM, ANIM_ACTIVATE_FORM}
                                             : CastKinds{ANIM_CAST_OTHER, ANIM_ACTIVATE_OTHER};
    const auto on = [isOnOther](AnimKind self) { return static_cast<AnimKind>(self + isOnOther); };
    return {on(ANIM_CAST), seconds > LONG_CAST    ? on(ANIM_ACTIVATE_LONG)
                           : seconds > SHORT_CAST ? on(ANIM_ACTIVATE)
                                                  : ANIM_ACTIVATE_SHORT};
}

// Runs one action of a character.
struct Runner
{
    CharView& view;

    void operator()(const ActStop&) const
    {
        EndBlow();
        if (view.animKind == ANIM_ATTACK_HOLD || (view.animKind >= ANIM_ATTACK && view.animKind <= ANIM_ATTACK_AGAIN))
            view.PlayBaseKind();
    }

    void operator()(const ActCastEnd&) const
    {
        EndBlow();
        if (view.animKind == ANIM_ATTACK_SKILL)
            view.PlayBaseKind();
        view.SpawnEffect(FILE_CAST_END);
        EndSkill();
    }

    void operator()(const ActCastCancel&) const
    {
        view.RemoveLink(LINK_ARROW);
        view.CancelOneTrigger<AtHeldSkill>();
        view.CancelOneTrigger<AtHit>();
        if (view.animFlags & ANIM_CASTS)
            view.PlayBaseKind();
        view.SpawnEffect(FILE_CAST_END);
        AvSoundPlayCancel(view.position, view.isViewAgent);
        EndSkill();
    }

    void operator()(const ActMelee& action) const
    {
        // Clubs are held as blades are, but come from above.
        const bool isVariant = action.isVariant || view.mainWeaponType == ITEM_TYPE_CLUB;
        const AnimKind kind = action.isSecondWeapon              ? ANIM_ATTACK_SECOND
                              : isVariant                        ? ANIM_ATTACK_VARIANT
                              : view.animFlags & ANIM_WAS_ATTACK ? ANIM_ATTACK_AGAIN
                                                                 : ANIM_ATTACK;
        const BlowStreak look = GetBlowStreak(view);
        const CharView::BlowTimes times =
            view.PlayTimedAttack({.kind = kind,
                                  .sequence = view.Lookup(kind),
                                  .isSecondWeapon = action.isSecondWeapon,
                                  .interval = BlowSeconds(view.attackInterval, action.isSecondWeapon),
                                  .streak = look.streak,
                                  .flags = look.flags,
                                  .releaseFlags = look.release});
        view.actionFlags = times.flags;
        EnterCombat(action.target);
    }

    void operator()(const ActAttackSkill& action) const
    {
        if (!StartSkill(action.skill))
            return;
        const ConstSkill& skill = ConstSkillGet(action.skill);
        ShowSkillEffects(view, skill, action.target, skill.activation);
        const float interval = skill.activation > 0 ? skill.activation : view.attackInterval;
        const CharView::BlowTimes times = view.PlayTimedAttack(
            {.kind = ANIM_ATTACK_SKILL,
             .sequence = FindSkillSequence(view, skill, action.isSecondWeapon ? ANIM_ATTACK_SECOND : ANIM_ATTACK),
             .isSecondWeapon = action.isSecondWeapon,
             .interval = BlowSeconds(interval, action.isSecondWeapon),
             .streak = skill.code3,
             .releaseFlags = skill.code3 ? skill.code3 : RELEASE});
        view.actionFlags = times.flags;
        EnterCombat(action.target);
        GameShow(SkillStarted{view.agent, action.skill, times.hit, times.duration});
    }

    void operator()(const ActActivationTime& action) const { view.nextActivation = action.seconds; }

    void operator()(const ActSkill& action) const
    {
        const std::optional<float> told = std::exchange(view.nextActivation, std::nullopt);
        if (!StartSkill(action.skill))
            return;
        const ConstSkill& skill = ConstSkillGet(action.skill);
        const float seconds = told.value_or(skill.activation);
        ShowSkillEffects(view, skill, action.target, seconds);
        if (seconds >= LEAST_CAST)
            Cast(skill, action.target != AgentId{} && action.target != view.agent, seconds);
        view.ScheduleTrigger(seconds, AtHit{});
        GameShow(SkillStarted{view.agent, action.skill, seconds, seconds});
    }

    void operator()(const ActSequence& action) const
    {
        if (view.Priority() > PRIORITY_GESTURE)
            return;
        uint32_t sequence = action.sequence;
        const bool loops = action.playFlags & PLAY_LOOP, goesOn = action.playFlags & PLAY_GO_ON;
        if (loops && goesOn && view.sequence.id == sequence)
            return;
        if (!goesOn)
            view.EndSpirit();
        if (sequence == SEQUENCE_PROFESSION)
        {
            const bool hasSpirit = action.playFlags & PLAY_SPIRIT && view.SpawnSpirit();
            const bool hasWeapon = action.playFlags & PLAY_WEAPON && view.LinkGestureWeapon();
            if (!hasSpirit && !hasWeapon)
                sequence = SEQUENCE_NO_PROFESSION;
        }
        if (action.playFlags & PLAY_AURA && sequence != SEQUENCE_PROFESSION)
            view.LinkGestureAura();
        if (PlayNamed(sequence, action.variant, loops ? ANIM_NAMED_LOOP : ANIM_NAMED))
            view.restartsSequence |= loops && !goesOn;
        else
            view.PlayBaseKind();
    }

    void operator()(const ActProfessionGesture& action) const
    {
        const uint32_t profession = IdNumber(view.Definition().profession);
        const auto& gestures = PROFESSION_GESTURES[profession < PROFESSION_COUNT ? profession : 0];
        PlayNamed(gestures[view.Sex() == 1], 1, ANIM_NAMED);
        if (action.level)
            view.SpawnEffect(FILE_PROFESSION_GESTURES[action.level > 1]);
    }

    void operator()(const ActGesture& action) const
    {
        PlayNamed(action.sequence, 1, ANIM_NAMED);
        const auto step = std::max(static_cast<int32_t>(action.level) - 3, 0) / 3;
        view.SpawnEffect(FILE_GESTURES[step > 3 ? 4 : step]);
    }

    void operator()(const ActGestureLevel& action) const
    {
        PlayNamed(action.sequence, 1, ANIM_NAMED);
        if (action.level)
            view.SpawnEffect(FILE_GESTURE_LEVELS[std::min<size_t>(action.level, std::size(FILE_GESTURE_LEVELS)) - 1]);
    }

    void operator()(const ActEquip& action) const { view.EquipItem(action.slot, action.item); }
    void operator()(const ActEmptySlot& action) const { view.ClearWeaponSlot(action.slot); }

    void operator()(const ActUseGadget&) const
    {
        if (view.Priority() < PRIORITY_USE)
            view.PlayKind(ANIM_USE);
        const float reached = AvSeqGetEventTime(view.model.get(), view.sequence.index, EVENT_HIT) / view.animScale;
        view.ScheduleTrigger(std::isfinite(reached) ? reached : 0, AtPickup{});
    }

    void operator()(const ActResetComposite&) const
    {
        if (view.composite)
            CompositeSetNpcGeometry(view.composite.get(), view.agent);
    }

    // These wait for their moment instead.
    template <typename Action>
    requires(Action::owns) void operator()(const Action&) const {}

private:
    float BlowSeconds(float interval, bool isSecondWeapon) const
    {
        return view.attackSpeed * interval * (isSecondWeapon ? SECOND_WEAPON_FACTOR : 1);
    }

    // What was still to come of it.
    void EndBlow() const
    {
        view.RemoveLink(LINK_ARROW);
        view.CancelOneTrigger<AtHeldAttack>();
        view.CancelOneTrigger<AtRelease>();
        view.CancelOneTrigger<AtSwing>();
        view.CancelOneTrigger<AtBeforeHit>();
        view.CancelOneTrigger<AtHit>();
        view.CancelOneTrigger<AtReaction>();
    }

    // Servers name skills; false for one that there isn't.
    bool StartSkill(SkillId skill) const
    {
        if (IdNumber(skill) >= SKILL_COUNT)
            return false;
        view.currentSkill = skill;
        return true;
    }
    void EndSkill() const
    {
        GameShow(SkillStopped{view.agent, view.currentSkill});
        view.currentSkill = {};
        view.actionFlags = 0;
    }

    void Cast(const ConstSkill& skill, bool isOnOther, float seconds) const
    {
        const CastKinds kinds = GetCastKinds(skill, isOnOther, seconds);
        const AnimSequence activation = FindSkillSequence(view, skill, kinds.activation);
        const float found = AvSeqGetEventTime(view.model.get(), activation.index, EVENT_HIT);
        const float hit = std::isfinite(found) ? found : 0;
        if (seconds - hit > LEAST_CAST)
        {
            if (!view.UsesOnTheWay())
                view.PlayKind(kinds.cast);
            view.ScheduleTrigger(seconds - hit, AtHeldSkill{{}, kinds.activation, activation});
            return;
        }
        if (view.UsesOnTheWay())
            return;
        const float duration = AvSeqGetDuration(view.model.get(), activation.index);
        view.PlayKind(kinds.activation, activation, hit > 0 ? duration * seconds / hit : INFINITY);
    }

    bool PlayNamed(uint32_t sequence, uint32_t variant, AnimKind kind) const
    {
        const int32_t index = view.model ? AvSeqPickSequence(view.model.get(), sequence, variant) : -1;
        if (index < 0)
            return false;
        view.PlayKind(kind, {.id = sequence, .index = index, .isFound = true});
        return true;
    }
};
}

void CharView::Run(const CharAction& action)
{
    std::visit(Runner{*this}, action);
}

// --- What waited for its moment ---

void CharView::Land(const CharAction& action)
{
    if (std::holds_alternative<ActSync0>(action))
        RemoveLink(LINK_ARROW);
    else if (std::holds_alternative<ActSync17>(action) || std::holds_alternative<ActSync22>(action))
        GameShow(SkillFinished{agent, currentSkill});
    else if (const auto* launch = std::get_if<ActLaunch>(&action))
        Launch(*launch);
}

void CharView::Launch(const ActLaunch& launch)
{
    const CharAnimTable* table = AnimTable();
    Vec3 from = GetAttachPoint(table && table->HasLinkLocation(LOCATION_LAUNCH) ? LOCATION_LAUNCH : MODEL_RIGHT_HAND);
    if (const float ground = MapGetAltitude({from.x, from.y}, GROUND_RADIUS); from.z > ground)
        from.z = ground - 1;
    RemoveLink(LINK_ARROW);
    if (!s_launched.Take())
        return;

    FileId file = AvCharEffectFile(launch.effect);
    if (mainWeaponType == ITEM_TYPE_JAVELIN && launch.effect == EFFECT_THROWN_WEAPON && g_avServices.getItem)
        if (const std::optional<AvItem> weapon = g_avServices.getItem(mainWeapon))
            file = FileId{weapon->id};
    const PathPos& target = launch.target;
    const Vec3 to = {target.x, target.y, MapGetAltitude(target, GROUND_RADIUS) - AIM_HEIGHT};
    AvProjLaunch(file, from, to, launch.seconds, 0, actionFlags);
    if (stance == STANCE_BOW && launch.seconds > AUDIBLE_FLIGHT)
        AvSoundPlayFlight(from, to, launch.seconds, isViewAgent);
    ScheduleTrigger(std::min(launch.seconds, PROJ_LONGEST_FLIGHT), AtArrival{{}, launch.projectile});
}
