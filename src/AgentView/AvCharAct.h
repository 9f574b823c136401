// What characters do, and what happens to them.
//
// Servers tell both at once, but a wound is to be seen when the blade arrives. So what is done is queued (actions), and
// what follows from it (events) waits for the moment in the movement that it belongs to.
#pragma once

#include "AgentView/AvApi.h"

#include <variant>

// The moment of a blow or a cast that an action waits for, when one is in progress.
enum class ActJoin : uint32_t
{
    NONE = 0,
    BEFORE_HIT,
    HIT,
    REACTION
};

// Events that are told after an action with `owns` belong to it.
template <ActJoin JOIN, bool OWNS>
struct ActRule
{
    static constexpr ActJoin join = JOIN;
    static constexpr bool owns = OWNS;
};
using ActPlain = ActRule<ActJoin::NONE, false>;

struct ActSync0 : ActRule<ActJoin::BEFORE_HIT, true>
{
};
struct ActSync1 : ActRule<ActJoin::REACTION, true>
{
};
struct ActSync17 : ActRule<ActJoin::BEFORE_HIT, true>
{
};
struct ActSync18 : ActRule<ActJoin::REACTION, true>
{
};
struct ActSync22 : ActRule<ActJoin::HIT, true>
{
};
struct ActStop : ActPlain
{
};
struct ActMelee : ActPlain
{
    AgentId target;
    bool isVariant, isSecondWeapon;
};
struct ActSequence : ActPlain
{
    uint32_t sequence, variant, playFlags;
};
struct ActProfessionGesture : ActPlain
{
    uint32_t value, level;
};
struct ActGesture : ActPlain
{
    uint32_t sequence, level;
};
struct ActGestureLevel : ActPlain
{
    uint32_t sequence, level;
};
struct ActEquip : ActPlain
{
    uint32_t slot;
    ItemId item;
};
struct ActEmptySlot : ActPlain
{
    uint32_t slot;
};
struct ActLaunch : ActRule<ActJoin::HIT, true>
{
    uint32_t projectile;
    float seconds;
    EffectId effect;
    PathPos target;
};
struct ActAwait : ActRule<ActJoin::NONE, true>
{
    uint32_t projectile, value;
};
struct ActUseGadget : ActPlain
{
    uint32_t value;
};
struct ActResetComposite : ActPlain
{
};
struct ActCastEnd : ActPlain
{
};
struct ActCastCancel : ActPlain
{
};
struct ActAttackSkill : ActPlain
{
    AgentId target;
    SkillId skill;
    bool isSecondWeapon;
};
struct ActActivationTime : ActPlain
{
    float seconds;
};
struct ActSkill : ActPlain
{
    AgentId target;
    SkillId skill;
};
using CharAction = std::variant<ActSync0, ActSync1, ActSync17, ActSync18, ActSync22, ActStop, ActMelee, ActSequence,
                                ActProfessionGesture, ActGesture, ActGestureLevel, ActEquip, ActEmptySlot, ActLaunch,
                                ActAwait, ActUseGadget, ActResetComposite, ActCastEnd, ActCastCancel, ActAttackSkill,
                                ActActivationTime, ActSkill>;

struct EvAura
{
    uint32_t aura;
    bool on;
};
struct EvSignal
{
};
struct EvHealth
{
    AgentId source;
    float change, applied;     // what there was room for
    uint32_t cause, flags;
};
struct EvMeterChange
{
    AgentId source;
    uint32_t meter;
    float change, applied;
    uint32_t cause, flags;
};
struct EvEnergy
{
    float change;
};
struct EvMeter
{
    uint32_t meter;
    float value, rate;
};
struct EvMeterMax
{
    uint32_t meter, maximum;
};
struct EvMeterRate
{
    uint32_t meter;
    float rate;
};
struct EvState
{
    uint32_t flags;
    bool isSeenAtOnce;     // that it is dead
};
struct EvMarker
{
    uint32_t value;
};
struct EvGain
{
    int32_t amount;
};
struct EvNumber
{
    int32_t amount;
    uint32_t colorType;
};
struct EvValue
{
    uint32_t value, number;
};
struct EvLevel
{
    uint32_t level;
};
struct EvAttackResult
{
    AgentId source;
    uint32_t result;
};
struct EvAllegiance
{
    Allegiance allegiance;
};
struct EvEffect
{
    AgentId target;
    EffectId effect;
};
struct EvGroundEffect
{
    PathPos place;
    AgentId agent;
    EffectId effect;
    uint8_t size, variant;
};
struct EvKnockDown
{
    float seconds;
};
using CharEvent = std::variant<EvAura, EvSignal, EvHealth, EvMeterChange, EvEnergy, EvMeter, EvMeterMax, EvMeterRate,
                               EvState, EvMarker, EvGain, EvNumber, EvValue, EvLevel, EvAttackResult, EvAllegiance,
                               EvEffect, EvGroundEffect, EvKnockDown>;

// Both do nothing for an agent that isn't seen. Nobody stands for effects on the ground.
void AvCharAct(AgentId agent, const CharAction& action);
void AvCharShow(AgentId agent, const CharEvent& event);
