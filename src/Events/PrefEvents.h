// What changes among the preferences. Platform/Pref/PrConst.h names the rows.
#pragma once

#include "Events/GamePost.h"

enum PrFlag : uint32_t;
enum PrNumber : uint32_t;
enum PrWindow : uint32_t;

GAME_EVENT(0x13D, FlagChanged, PrFlag row; uint32_t value;);
GAME_EVENT(0x13E, NumberChanged, PrNumber row; uint32_t value;);     // after each change, also to the same value
GAME_EVENT(0x13F, PlacementChanged, PrWindow row; const struct PrWindowPlacement* placement;);
