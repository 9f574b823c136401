// An agent of the game as a doll: it wears what the agent wears, and changes with it. Items can be put on by dropping them
// there.
#pragma once

#include "Ui/Game/Shared/Doll/GmDoll.h"
#include "Ui/Game/Shared/Window/GmFollow.h"

extern const FrClass GmAgentDollProc;

enum GmAgentDollStyle : uint32_t
{
    GM_AGENT_DOLL_BACKDROP = 0x400,
    GM_AGENT_DOLL_BORDER = 0x800,
    GM_AGENT_DOLL_NAME_TIP = 0x1000
};

// Whom it shows is told by GmAgentMsg.
FR_MESSAGE(79, GmAgentDollColorMsg, uint32_t color; bool isAtOnce;);     // of the backdrop
FR_MESSAGE(80, GmAgentDollHoverMsg, bool isOver;);
FR_MESSAGE(81, GmAgentDollChosenMsg, bool isChosen;);
FR_MESSAGE_LIKE(82, GmAgentDollMouseMsg, GmDollMouse);
FR_MESSAGE(83, GmAgentDollEmblemMsg, std::optional<EmblemDesign> design;);     // in place of the guild's
FR_MESSAGE(84, GmAgentDollFocusMsg, GmDollPreset preset; bool isAtOnce;);

// To the parent.
FR_MESSAGE_LIKE(8, GmAgentDollPressed, FrMouse);
FR_MESSAGE(9, GmAgentDollHovered, bool isOver;);
