// What changes among the preferences. Rows are those of PrConst.h.
#pragma once

#include "Events/GamePost.h"

GAME_EVENT(0x13D, FlagChanged, uint32_t row; uint32_t value;);
GAME_EVENT(0x13E, NumberChanged, uint32_t row; uint32_t value;);     // after each change, also to the same value
GAME_EVENT(0x13F, PlacementChanged, uint32_t row; const struct PrWindowPlacement* placement;);
