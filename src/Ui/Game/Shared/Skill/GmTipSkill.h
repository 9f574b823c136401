// A tip that tells what a skill does, needs and costs.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is a GmTipSkillParam.
extern const FrClass GmTipSkillProc;

enum class GmTipSkillRank : uint32_t
{
    OF_AGENT,     // as it is at the moment
    ALL,          // from the lowest to the highest
    GIVEN
};
enum class GmTipSkillHero : uint32_t     // a line on what the key for toggling does with a hero's slot
{
    NONE,
    MAY_USE,
    DISABLED
};
struct GmTipSkillParam
{
    SkillId skill{};
    GmTipSkillHero hero = GmTipSkillHero::NONE;
    GmTipSkillRank mode = GmTipSkillRank::OF_AGENT;
    AgentId agent{};
    uint32_t rank = 0;
};
