// The ribbons that weapons and projectiles leave in the air. They fade and end by themselves.
#pragma once

#include "AgentView/AvApi.h"

// Between two places that the model names; nothing without them. Kinds are those of ConstStreak.
void AvStreakCreate(uint32_t kind, HModel weapon, float seconds);

void AvStreakCollect(std::vector<HGrModel>& models, float seconds);
void AvStreakShutdown();
