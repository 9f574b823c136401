// Skills in use: the own ones, and those of heroes that the player commands.
#pragma once

#include "Base/rtl/Ids.h"

// On the target, or whom the skill is for otherwise: oneself, or whoever else is marked.
void GmSkUseOwnSlot(uint32_t slot);

// Again while the hero is about to use it: not after all.
void GmSkUseHeroSlot(AgentId hero, uint32_t slot);
