// Messages of the party client: parties, their members, and the search for them.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// To the server

GAME_OUT(156, 4, "-");
GAME_OUT(157, 4, "-");
GAME_OUT(158, 4, "-");
GAME_OUT(159, 8, "i1", uint32_t on;);
GAME_OUT(160, 8, "i2", uint32_t party;);
GAME_OUT(161, 8, "i2", uint32_t party;);
GAME_OUT(162, 8, "i2", uint32_t party;);
GAME_OUT(163, 8, "i2", uint32_t agent;);
GAME_OUT(164, 8, "i2", uint32_t agent;);
GAME_OUT(165, 44, "s20", char16_t name[20];);
GAME_OUT(166, 4, "-");
GAME_OUT(167, 4, "-");
GAME_OUT(168, 136, "i1, s64", uint32_t index; char16_t text[64];);
GAME_OUT(169, 8, "i1", uint32_t value;);
GAME_OUT(170, 16, "i2, i4, i1", uint32_t map, value, value2;);
GAME_OUT(171, 4, "-");
GAME_OUT(172, 8, "i2", uint32_t id;);
GAME_OUT(173, 8, "i2", uint32_t id;);
GAME_OUT(174, 76, "i1, s32, i2", uint32_t kind; char16_t text[32]; uint32_t target;);
GAME_OUT(175, 4, "-");
GAME_OUT(176, 8, "i2", uint32_t id;);
GAME_OUT(177, 8, "i2", uint32_t id;);
GAME_OUT(178, 8, "i1", uint32_t value;);
GAME_OUT(179, 8, "i1", uint32_t value;);
GAME_OUT(180, 24, "b16, i1", uint8_t block[16]; uint32_t value;);
GAME_OUT(181, 24, "i2, i1, i2, i1, i1", uint32_t map, a, b, c, value;);
GAME_OUT(182, 8, "i1", uint32_t value;);

// From the server

GAME_IN(432, 12, "i2, i1", uint32_t party, leader;);
GAME_IN(433, 88, "i1, i1, s32, i4, i1, i4", uint32_t index, kind; char16_t name[32]; uint32_t a, b, key;);
GAME_IN(434, 4, "-");
GAME_IN(435, 88, "i1, i1, s32, i4, i1, i4", uint32_t index, kind; char16_t name[32]; uint32_t a, b, key;);
GAME_IN(436, 4, "-");
GAME_IN(437, 8, "i1", uint32_t index;);
GAME_IN(438, 8, "i1", uint32_t code;);
GAME_IN(439, 4, "-");
GAME_IN(440, 4, "-");
GAME_IN(441, 256, "i2, i1, s122", uint32_t value, flag; char16_t text[122];);
GAME_IN(442, 8, "i1", uint32_t code;);
GAME_IN(443, 8, "i4", uint32_t word;);
GAME_IN(444, 8, "i1", uint32_t on;);
GAME_IN(445, 60, "i2, i2, s20, i1, i1", uint32_t party, agent; char16_t name[20]; uint32_t a, b;);
GAME_IN(446, 12, "i2, i2", uint32_t party, agent;);
GAME_IN(447, 8, "i2", uint32_t party;);
GAME_IN(448, 24, "i2, i2, i2, i1, i1", uint32_t party, player, agent, hero, last;);
GAME_IN(449, 16, "i2, i2, i2", uint32_t party, player, agent;);
GAME_IN(450, 8, "i2", uint32_t party;);
GAME_IN(451, 8, "i2", uint32_t party;);
GAME_IN(452, 8, "i2", uint32_t party;);
GAME_IN(453, 8, "i2", uint32_t party;);
GAME_IN(454, 8, "i2", uint32_t party;);
GAME_IN(455, 8, "i2", uint32_t party;);
GAME_IN(456, 8, "i1", uint32_t leader;);
GAME_IN(457, 16, "i2, i2, i1", uint32_t party, player, bits;);
GAME_IN(458, 12, "i2, i2", uint32_t party, player;);
GAME_IN(459, 12, "i2, i2", uint32_t party, player;);
GAME_IN(460, 12, "i2, i2", uint32_t party, player;);
GAME_IN(461, 12, "i2, i2", uint32_t party, player;);
GAME_IN(462, 12, "i2, i2", uint32_t party, player;);
GAME_IN(463, 16, "i2, i2, i1", uint32_t party, player, on;);
GAME_IN(464, 8, "i2", uint32_t party;);
GAME_IN(465, 8, "i2", uint32_t party;);
GAME_IN(466, 248, "s122", char16_t text[122];);
GAME_IN(467, 4, "-");
GAME_IN(468, 8, "i1", uint32_t code;);
GAME_IN(469, 236, "a16x2, g16{i4, i4, i4}",
        MsgArray<uint16_t, 16> values; struct Triple { uint32_t a, b, c; }; MsgArray<Triple, 16> triples;);
GAME_IN(470, 4, "-");
GAME_IN(471, 256, "i1, i1, s122", uint32_t mode, flag; char16_t text[122];);
GAME_IN(472, 12, "i2, i1", uint32_t party, status;);
GAME_IN(473, 12, "i2, i2", uint32_t first, second;);
GAME_IN(474, 12, "i2, i2", uint32_t first, second;);
GAME_IN(475, 152, "i2, i2, i1, i1, i1, i1, i1, s32, s20, i1, i1, i1, i4",
        uint32_t id, values[6]; char16_t text[32], name[20]; uint32_t a, b, c, d;);
GAME_IN(476, 8, "i2", uint32_t id;);
GAME_IN(477, 8, "i2", uint32_t id;);
GAME_IN(478, 16, "i2, i1, i1", uint32_t id, x, y;);
GAME_IN(480, 16, "i2, i1, i1", uint32_t id, x, y;);
GAME_IN(481, 8, "i1", uint32_t code;);
GAME_IN(482, 248, "s122", char16_t text[122];);
GAME_IN(483, 8, "i1", uint32_t value;);
GAME_IN(484, 8, "i1", uint32_t value;);

// clang-format on
