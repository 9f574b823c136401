// The eight skills of one character, to be used, arranged, or looked up in the deck builder.
#pragma once

#include "Ui/Game/Shared/Window/GmFollow.h"

// Shows the agent that GmAgentMsg names.
extern const FrClass GmSkBarProc;

enum GmSkBarStyle : uint32_t
{
    GM_SK_BAR_TIPS = 0x400,       // shows tips, whatever the player prefers
    GM_SK_BAR_LINK = 0x800,       // a click opens the deck builder
    GM_SK_BAR_USE = 0x1000,       // a click uses the skill
    GM_SK_BAR_FRAME = 0x2000,     // has a background
    GM_SK_BAR_ROW = 0x4000        // one row, whatever room there is
};

FR_MESSAGE(65, GmSkBarCellMsg, FrArea size;);     // how large is a slot?
