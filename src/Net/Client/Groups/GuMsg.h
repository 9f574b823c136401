// Messages of the guild client: guilds, their members and alliances.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// To the server

GAME_OUT(183, 48, "i4, s20", uint32_t transaction; char16_t name[20];);
GAME_OUT(184, 48, "i4, s20", uint32_t transaction; char16_t name[20];);
GAME_OUT(185, 76, "i4, s32, i1", uint32_t transaction; char16_t name[32]; uint32_t kind;);
GAME_OUT(186, 28, "i4, b16, i1", uint32_t transaction; uint8_t guid[16]; uint32_t category;);
GAME_OUT(187, 28, "i4, b16, i1", uint32_t transaction; uint8_t guid[16]; uint32_t category;);
GAME_OUT(188, 48, "i4, s20", uint32_t transaction; char16_t name[20];);
GAME_OUT(189, 12, "i4, i2", uint32_t transaction, value;);
GAME_OUT(190, 48, "i4, s20", uint32_t transaction; char16_t name[20];);
GAME_OUT(191, 8, "i4", uint32_t transaction;);
GAME_OUT(192, 8, "i4", uint32_t transaction;);
GAME_OUT(193, 48, "i4, s20", uint32_t transaction; char16_t name[20];);
GAME_OUT(194, 520, "i4, s256", uint32_t transaction; char16_t text[256];);
GAME_OUT(195, 76, "i4, i1, s32", uint32_t transaction, kind; char16_t name[32];);

// From the server

GAME_IN(279, 32, "i2, b16, i1, i4", uint32_t guild; uint8_t guid[16]; uint32_t rank, value;);
GAME_IN(280, 20, "b16", uint8_t guid[16];);
GAME_IN(281, 28, "i2, b16, i1", uint32_t guild; uint8_t guid[16]; uint32_t rank;);
GAME_IN(282, 4, "-");
GAME_IN(283, 124, "i2, i1, i1, i4, s32, s6, i1, i1, i1, i1, i1, i2, i1",
        uint32_t map, a, side, b; char16_t name[32], tag[6]; uint32_t design[7];);
GAME_IN(284, 12, "i4, i1", uint32_t a, b;);
GAME_IN(285, 4, "-");
GAME_IN(286, 8, "i1", uint32_t rank;);
GAME_IN(287, 12, "i2, i4", uint32_t guild, value;);
GAME_IN(288, 136, "i4, s64", uint32_t id; char16_t text[64];);
GAME_IN(289, 144, "i2, b16, s32, s6, i1, i1, i1, i1, i1, i1, i2, i1, i1, i4, i1",
        uint32_t guild; uint8_t guid[16]; char16_t name[32], tag[6];
        uint32_t status, design[7], faction, points, flags;);
GAME_IN(290, 160, "i2, b16, s32, s6, i1, i1, i1, i1, i1, i1, i1, i2, i1, i1, i4, i4, i4, i4, i1",
        uint32_t guild; uint8_t guid[16]; char16_t name[32], tag[6];
        uint32_t status, region, design[7], faction, points, c, b, a, flags;);
GAME_IN(291, 16, "i2, i1, i4", uint32_t guild, faction, points;);
GAME_IN(292, 148, "b16, s32, s6, s20, i4, i4, i1",
        uint8_t guid[16]; char16_t name[32], tag[6], inviter[20]; uint32_t a, b, category;);
GAME_IN(293, 24, "b16, i1", uint8_t guid[16]; uint32_t category;);
GAME_IN(294, 12, "i2, i4", uint32_t guild, value;);
GAME_IN(295, 12, "i2, i1", uint32_t guild, status;);
GAME_IN(296, 272, "s20, s20, s20, s64, i4, i4, i4, i4, i1",
        char16_t name[20], displayName[20], second[20], text[64]; uint32_t a, b, c, d, rank;);
GAME_IN(297, 44, "s20", char16_t name[20];);
GAME_IN(298, 44, "s20", char16_t displayName[20];);
GAME_IN(299, 44, "s20", char16_t name[20];);
GAME_IN(300, 136, "i4, s64", uint32_t value; char16_t text[64];);
GAME_IN(301, 12, "i4, i4", uint32_t a, b;);
GAME_IN(302, 8, "i1", uint32_t rank;);
GAME_IN(303, 8, "i2", uint32_t map;);
GAME_IN(304, 556, "s256, s20", char16_t text[256], name[20];);
GAME_IN(305, 12, "i2, i4", uint32_t guild, value;);
GAME_IN(306, 4, "-");
GAME_IN(307, 12, "i4, i1", uint32_t transaction, result;);
GAME_IN(308, 8, "i4", uint32_t value;);
GAME_IN(309, 4, "-");

// clang-format on
