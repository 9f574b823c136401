// Messages of the account client: features, heroes, skills and items that the account has unlocked.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// From the server

GAME_IN(16, 16, "i2, i2, i2", uint32_t feature, count, used;);
GAME_IN(17, 8, "i1", uint32_t hero;);
GAME_IN(18, 8, "i2", uint32_t item;);
GAME_IN(19, 8, "i2", uint32_t skill;);
GAME_IN(20, 8, "i1", uint32_t value;);
GAME_IN(21, 16, "i1, i4, i4", uint32_t a, b, c;);
GAME_IN(22, 12, "i1, i4", uint32_t a, b;);
GAME_IN(23, 248, "s122", char16_t text[122];);
GAME_IN(24, 24, "i1, i1, i4, i4, i1", uint32_t hero, a, modelFile, secondFile, quiet;);
GAME_IN(25, 40, "a8x4", MsgArray<uint32_t, 8> words;);
GAME_IN(26, 272, "i2, i1, g64{i4}", uint32_t item, quiet; MsgArray<uint32_t, 64> words;);
GAME_IN(27, 268, "i2, g64{i4}", uint32_t item; MsgArray<uint32_t, 64> words;);
GAME_IN(28, 4, "-");
GAME_IN(29, 12, "i2, i1", uint32_t skill, quiet;);
GAME_IN(30, 520, "a128x4", MsgArray<uint32_t, 128> words;);

// clang-format on
