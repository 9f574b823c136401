#include "Text/Const/ConstSkill.h"

#include "Messages/RivalTitle.h"
#include "Text/Const/ConstTable.h"

#include <cmath>

namespace
{
#include "Tables/Skill.inc"
#include "Tables/SkillCost.inc"
static_assert(std::size(SKILL) == SKILL_COUNT && std::size(SKILL_COST) == SKILL_COSTS);

// Two titles that a character can't follow at the same time.
constexpr TitleId RIVAL_TITLES[] = {TitleId{TITLE_OF_WEAVERS}, TitleId{TITLE_OF_MILLERS}};
constexpr uint32_t MOST_OF_THREE = 3;

bool AreRivals(const ConstSkill& a, const ConstSkill& b)
{
    return (a.title == RIVAL_TITLES[0] && b.title == RIVAL_TITLES[1]) ||
           (a.title == RIVAL_TITLES[1] && b.title == RIVAL_TITLES[0]);
}
}

const ConstSkill& ConstSkillGet(SkillId skill)
{
    return ConstRow(SKILL, IdNumber(skill));
}

const uint32_t* ConstSkillGetCost(uint32_t costIndex)
{
    return &ConstRow(SKILL_COST, costIndex);
}

int32_t ConstSkillScaleByAttribute(uint32_t rank, int32_t valueAt0, int32_t valueAt15)
{
    // Unsigned, since servers choose the rank: what overflows wraps.
    const uint32_t gain = (static_cast<uint32_t>(valueAt15) - static_cast<uint32_t>(valueAt0)) * rank;
    const float atRank = std::nearbyint(static_cast<float>(static_cast<int32_t>(gain)) * (1.0f / 15));
    const auto value =
        static_cast<int32_t>(static_cast<uint32_t>(valueAt0) + static_cast<uint32_t>(static_cast<int32_t>(atRank)));
    return std::max(value, 0);
}

bool ConstSkillIsSpecialType(uint32_t type)
{
    return type == SKILL_TYPE_AFFLICTION || type == SKILL_TYPE_CALL || type == SKILL_TYPE_POSTURE ||
           type == SKILL_TYPE_FOCUS;
}

uint32_t ConstSkillGetBarConflicts(SkillId skill, uint32_t slot, const SkillId (&bar)[SKILL_BAR_SLOTS])
{
    if (!ConstHasRow(IdNumber(skill), SKILL_COUNT))
        return 0;
    const ConstSkill& placed = SKILL[IdNumber(skill)];
    uint32_t conflicts = 0;
    uint32_t ofThree = 0;
    for (uint32_t i = SKILL_BAR_SLOTS; i-- > 0;)
    {
        // An empty slot is in nobody's way.
        if (bar[i] == SKILL_NONE || !ConstHasRow(IdNumber(bar[i]), SKILL_COUNT))
            continue;
        const ConstSkill& other = SKILL[IdNumber(bar[i])];
        const uint32_t sharedFlags = placed.flags & other.flags;
        const bool isSame = bar[i] == skill && !(placed.flags & SKILL_REPEATABLE);
        const bool isSecondElite = i != slot && sharedFlags & SKILL_ELITE;
        const bool isBeyondThree =
            !isSame && !isSecondElite && i != slot && sharedFlags & SKILL_THREE_ON_BAR && ++ofThree >= MOST_OF_THREE;
        if (isSame || isSecondElite || isBeyondThree || AreRivals(placed, other))
            conflicts |= 1u << i;
    }
    return conflicts;
}
