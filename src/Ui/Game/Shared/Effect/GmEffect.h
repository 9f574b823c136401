// The effects on an agent as icons in groups, with their times; or the skills that the agent keeps up on others.
#pragma once

#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Window/GmFollow.h"

extern const FrClass GmEffectProc;

enum GmEffectStyle : uint32_t
{
    GM_EFFECT_OFFERED_SIZE = 0x400,     // takes all the room that there is, not what its icons need
    GM_EFFECT_UPKEEP = 0x800,
    GM_EFFECT_SMALL = 0x1000
};

// Whose effects it shows is told by GmAgentMsg.
FR_MESSAGE(65, GmEffectIconSizeMsg, float most;);
