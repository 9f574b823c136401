// The skills: what the client knows of each, what it costs, and which may stand together on a skill bar.
//
// Servers name skills by their numbers only. SKILL_NONE marks an empty slot or link.
#pragma once

#include "Base/rtl/Ids.h"
#include "Messages/SkillFlags.h"
#include "Messages/SkillTarget.h"
#include "Messages/SkillType.h"
#include "Text/TextApi.h"

constexpr uint32_t SKILL_COUNT = 3410;
constexpr SkillId SKILL_NONE{SKILL_COUNT};
constexpr uint32_t SKILL_BAR_SLOTS = 8;
constexpr uint32_t SKILL_NEVER_RECHARGES = 0x7FFFFFFF;

// Value pairs are the values at attribute rank 0 and at rank 15.
struct ConstSkill
{
    SkillId id;
    uint32_t reference;
    uint32_t campaign;
    uint32_t type;            // SkillType
    uint32_t flags;           // SkillFlags and others that only windows read
    uint32_t targetNeeds;     // 5 bits, shown on the skill's picture
    uint32_t flags2;
    uint32_t flags3;
    uint32_t flags4;
    uint32_t weapons;                // SkillWeapons; shown on the picture
    ProfessionId profession : 8;     // PROFESSION_NONE for all
    AttributeId attribute : 8;       // or ATTRIB_NONE
    TitleId title : 8;               // whose rank counts instead of the attribute's, or TITLE_NONE
    uint32_t spare1 : 8;
    SkillId related;        // another skill, or SKILL_NONE
    uint8_t comboState;     // the place of an attack in a row of three, from 1; 0 for others
    uint8_t targetKind;     // SkillTarget
    uint8_t code3;
    uint8_t templateClass;     // templates keep only skills of class 1
    uint8_t cost2;             // 99 for none
    uint8_t costIndex;         // for ConstSkillGetCost
    uint8_t cost3;
    uint8_t spare2;
    uint16_t charge;     // needed before use
    uint16_t spare3;
    float activation;     // seconds; 0 is at once
    float aftercast;      // seconds
    int32_t valueA[2];
    uint32_t recharge;     // seconds, or SKILL_NEVER_RECHARGES
    uint32_t visualKeys[2];
    uint32_t targetClass;
    int32_t valueB[2];
    int32_t valueC[2];
    float ranges[2];         // in world units
    EffectId effects[6];     // or EFFECT_NONE
    FileId icon;
    FileId icon2;     // shown instead while alternate art is on; 0 for none
    TextId name;
    TextId description;
    TextId conciseDescription;
};
static_assert(sizeof(ConstSkill) == 160);

const ConstSkill& ConstSkillGet(SkillId skill);

constexpr uint32_t SKILL_COSTS = 19;
const uint32_t* ConstSkillGetCost(uint32_t costIndex);     // 0 for no cost

// The value at a rank, which may lie beyond 15. Never negative.
int32_t ConstSkillScaleByAttribute(uint32_t rank, int32_t valueAt0, int32_t valueAt15);

bool ConstSkillIsSpecialType(uint32_t type);

// Bit i is set for each slot whose skill can't stay when the skill goes into the slot.
uint32_t ConstSkillGetBarConflicts(SkillId skill, uint32_t slot, const SkillId (&bar)[SKILL_BAR_SLOTS]);
