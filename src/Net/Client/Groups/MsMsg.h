// Messages of the mission client: the map that is played, its matches and tournaments.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// To the server

GAME_OUT(139, 4, "-");
GAME_OUT(140, 4, "-");
GAME_OUT(141, 4, "-");
GAME_OUT(142, 52, "s20, b8", char16_t name[20]; uint8_t block[8];);
GAME_OUT(143, 4, "-");
GAME_OUT(144, 12, "i2, i1", uint32_t a, b;);
GAME_OUT(145, 8, "i4", uint32_t key;);
GAME_OUT(147, 4, "-");
GAME_OUT(148, 20, "b16", uint8_t block[16];);
GAME_OUT(149, 12, "i1, i1", uint32_t textLanguage, audioLanguage;);
GAME_OUT(150, 120, "a112x1", MsgArray<uint8_t, 112> bytes;);
GAME_OUT(151, 8, "i2", uint32_t map;);
GAME_OUT(152, 8, "i1", uint32_t language;);
GAME_OUT(153, 8, "i1", uint32_t language;);
GAME_OUT(154, 16, "i4, i2, i1", uint32_t index, round, state;);

// From the server

GAME_IN(369, 8, "i1", uint32_t optionBits;);
GAME_IN(370, 4, "-");
GAME_IN(371, 4, "-");
GAME_IN(372, 96, "i4, i1, i4, i4, i4, i4, i4, i4, i1, i1, i1, i1, i1, i2, i2, i2, i2, i2, i4, i1, i1, i4, i1",
        uint32_t index, kind, name, a, age, b, c, start, d, e, number1, format, number2, details[6], f, g, h, phase;);
GAME_IN(373, 8, "i4", uint32_t index;);
GAME_IN(374, 8, "i4", uint32_t index;);
GAME_IN(375, 96, "i4, i1, i4, i4, i4, i4, i4, i4, i1, i1, i1, i1, i1, i2, i2, i2, i2, i2, i4, i1, i1, i4, i1",
        uint32_t index, kind, name, a, age, b, c, start, d, e, number1, format, number2, details[6], f, g, h, phase;);
GAME_IN(376, 144, "i4, i2, i1, s64", uint32_t index, value, state; char16_t name[64];);
GAME_IN(377, 12, "i4, i2", uint32_t index, value;);
GAME_IN(378, 144, "i4, i2, i1, s64", uint32_t index, value, state; char16_t name[64];);
GAME_IN(379, 216, "i2, s64, s6, i2, i1, i1, i1, i1, i2, i2, i1, i1, i1, i1, i2, i2, i4, i4, i4, i1",
        uint32_t value; char16_t name[64], tag[6]; uint32_t values[17];);
GAME_IN(380, 16, "i4, i2, i1", uint32_t index, round, state;);
GAME_IN(381, 8, "i1", uint32_t colorFlag;);
GAME_IN(382, 4, "-");
GAME_IN(383, 20, "i1, i1, i1, i1", uint32_t masks[4];);
GAME_IN(384, 44, "s20", char16_t name[20];);
GAME_IN(385, 4, "-");
GAME_IN(386, 8, "i4", uint32_t elapsedMs;);
GAME_IN(387, 260, "s122, i1, i4, i4", char16_t caption[122]; uint32_t flags, elapsedMs, limitMs;);
GAME_IN(388, 8, "i4", uint32_t elapsedMs;);
GAME_IN(389, 252, "s122, i1", char16_t caption[122]; uint32_t flag;);
GAME_IN(390, 8, "i4", uint32_t value;);
GAME_IN(391, 1092, "b16, s20, i2, a1024x1",
        uint8_t block[16]; char16_t name[20]; uint32_t value; MsgArray<uint8_t, 1024> bytes;);
GAME_IN(392, 4, "-");
GAME_IN(393, 4, "-");
GAME_IN(394, 8, "i4", uint32_t value;);
GAME_IN(395, 8, "i1", uint32_t value;);
GAME_IN(396, 8, "i2", uint32_t value;);
GAME_IN(397, 4, "-");
GAME_IN(398, 16, "i2, i2, i4", uint32_t a, b, timeMs;);
GAME_IN(399, 12, "i1, i4", uint32_t status, partyKey;);
GAME_IN(400, 8, "i2", uint32_t map;);
GAME_IN(401, 476, "i2, i1, i1, i1, i4, s64, g8{s20}",
        uint32_t a, value, b, index, value2; char16_t text[64]; struct Parameter { char16_t text[20]; };
        MsgArray<Parameter, 8> parameters;);
GAME_IN(402, 12, "i2, i1", uint32_t a, b;);
GAME_IN(403, 8, "i1", uint32_t value;);
GAME_IN(404, 28, "i4, w2.1, i2, i1, i1", uint32_t mapFile; MsgPoint point; uint32_t plane, facing, load;);
GAME_IN(405, 1032, "a1024x1", MsgArray<uint8_t, 1024> bytes;);
GAME_IN(406, 16, "i1, i2, i4", uint32_t kind, map, value;);
GAME_IN(407, 8, "i1", uint32_t buffer;);
GAME_IN(408, 28, "w0.5, i2, i1, i4, i1, i1", uint32_t player, map, instanceKind, district, region, observing;);
GAME_IN(409, 8, "i2", uint32_t music;);
GAME_IN(410, 248, "s122", char16_t text[122];);
GAME_IN(411, 296, "i4, i2, i2, i1, i1, i1, g2{i1, i1, i1, i1, i1, i1, i1, i2, i1, s48}",
        uint32_t match, a, b, c, d, e; struct Team { uint32_t values[7], a, b; char16_t name[48]; };
        MsgArray<Team, 2> teams;);
GAME_IN(412, 4, "-");
GAME_IN(413, 136, "g16{i2, i4}", struct Map { uint32_t map, value; }; MsgArray<Map, 16> maps;);
GAME_IN(414, 516, "i1, s122, s122, i1, i4, i4, i4, i4",
        uint32_t slot; char16_t caption1[122], caption2[122]; uint32_t kind; float rate, fraction; uint32_t a, b;);
GAME_IN(415, 8, "i1", uint32_t slot;);
GAME_IN(416, 28, "i1, i1, i4, i4, i4, i4", uint32_t slot, kind; float rate, fraction; uint32_t a, b;);
GAME_IN(417, 496, "i1, s122, s122", uint32_t slot; char16_t caption1[122], caption2[122];);
GAME_IN(418, 92, "w0.5, i2, i1, i4, i1, i1, i4, w2.1, i2, i1, i1, s20",
        uint32_t player, map, instanceKind, district, region, observing, mapFile; MsgPoint point;
        uint32_t plane, facing, load; char16_t name[20];);
GAME_IN(419, 48, "b24, i4, i1, i2, i1, i4", uint8_t address[24]; uint32_t token, region, map, outpost, connectValue;);
GAME_IN(420, 520, "i1, i1, i4, s122, i4, s122, i4, i1, i1",
        uint32_t index, a, b; char16_t text1[122]; uint32_t c; char16_t text2[122]; uint32_t d, e, f;);
GAME_IN(421, 8, "i1", uint32_t index;);
GAME_IN(422, 12, "i1, i4", uint32_t index, value;);
GAME_IN(423, 12, "i1, i4", uint32_t index, value;);
GAME_IN(424, 8, "i1", uint32_t mode;);
GAME_IN(425, 8, "i4", uint32_t value;);
GAME_IN(426, 56, "i2, i4, i4, s20", uint32_t party, a, b; char16_t name[20];);
GAME_IN(427, 64, "i2, i4, i1, i1, i1, s20", uint32_t party, key, flags, color, state; char16_t name[20];);
GAME_IN(428, 120, "i2, i1, i1, i1, i1, i1, i2, i1, i4, i4, s32, s6",
        uint32_t party, emblem[7], a, b; char16_t name[32], tag[6];);
GAME_IN(429, 248, "s122", char16_t text[122];);
GAME_IN(430, 8, "i4", uint32_t district;);
GAME_IN(431, 16, "i2, i1, i4", uint32_t a, b, c;);

// clang-format on
