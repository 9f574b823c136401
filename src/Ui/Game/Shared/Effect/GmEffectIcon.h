// The icons of GmEffectProc. Their numbers among its children tell what they stand for.
#pragma once

#include "Ui/Frame/Frame.h"

constexpr uint32_t GM_EFFECT_FOES = 1;      // how many are beaten, and how many are left
constexpr uint32_t GM_EFFECT_VALUE = 2;     // a number that the server gives
constexpr uint32_t GM_EFFECT_MORALE = 3;
constexpr uint32_t GM_EFFECT_SKILL = 4;                 // more by the skill's number: all that it does to the agent
constexpr uint32_t GM_EFFECT_UPKEEP_OF = 0x1000004;     // more by the number of what is kept up

constexpr SkillId GM_EFFECT_FOES_SKILL{1912};

extern const FrClass GmEffectIconProc;

struct GmEffectIconParam
{
    uint32_t id = 0;
    AgentId agent{};
};
constexpr uint32_t GM_EFFECT_ICON_SMALL = 0x400;     // a style

FR_MESSAGE(64, GmEffectIconPopMsg);
FR_MESSAGE(65, GmEffectIconRefreshMsg);     // something about the agent has changed
FR_MESSAGE(66, GmEffectIconRenewMsg, BuffId buff; uint32_t level; float seconds;);
