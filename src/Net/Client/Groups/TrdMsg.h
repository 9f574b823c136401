// Messages of the trade client: trading between two players.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// To the server

GAME_OUT(0, 8, "i4", uint32_t partner;);
GAME_OUT(1, 4, "-");
GAME_OUT(2, 12, "i4, i1", uint32_t item, quantity;);
GAME_OUT(3, 8, "i4", uint32_t gold;);
GAME_OUT(4, 4, "-");
GAME_OUT(5, 12, "i4, i1", uint32_t item, quantity;);
GAME_OUT(6, 4, "-");
GAME_OUT(7, 4, "-");

// From the server

GAME_IN(0, 8, "i4", uint32_t partner;);
GAME_IN(1, 8, "i1", uint32_t result;);
GAME_IN(2, 12, "i1, i4", uint32_t zero, value;);
GAME_IN(3, 8, "i4", uint32_t gold;);
GAME_IN(4, 12, "i4, i1", uint32_t item, quantity;);
GAME_IN(5, 8, "i4", uint32_t partner;);
GAME_IN(6, 4, "-");
GAME_IN(7, 4, "-");
GAME_IN(8, 4, "-");
GAME_IN(9, 4, "-");

// clang-format on
