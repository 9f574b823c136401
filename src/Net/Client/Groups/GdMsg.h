// Messages of the gadget client: things on the map that are no characters.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// From the server

GAME_IN(264, 84, "w0.1, i4, i4, i1, s32", uint32_t kind, modelFile, flags, scale; char16_t name[32];);
GAME_IN(265, 8, "w0.1", uint32_t kind;);
GAME_IN(266, 252, "i4, s122", uint32_t value; char16_t text[122];);
GAME_IN(267, 260, "i1, s122, i4, i2", uint32_t a; char16_t text[122]; uint32_t b, c;);
GAME_IN(268, 248, "s122", char16_t text[122];);
GAME_IN(269, 8, "i4", uint32_t value;);
GAME_IN(270, 8, "i4", uint32_t agent;);
GAME_IN(271, 16, "i2, i1, i4", uint32_t propKey, playIndex, flags;);
GAME_IN(272, 12, "i2, i1", uint32_t propKey, color;);
GAME_IN(273, 12, "i2, i4", uint32_t propKey, party;);
GAME_IN(274, 16, "i2, i4, i4", uint32_t propKey, states, mask;);
GAME_IN(275, 12, "i4, i1", uint32_t agent, color;);
GAME_IN(276, 72, "i4, s32", uint32_t agent; char16_t name[32];);
GAME_IN(277, 12, "i4, i4", uint32_t agent, party;);
GAME_IN(278, 12, "i4, i4", uint32_t agent, flags;);

// clang-format on

// What the gadget client does with the messages; see CharCliMsgHandlers.h. The text is null when none came.
struct GdCliMsgHandlers
{
    GameProc<void(uint32_t kind, uint32_t modelFile, uint32_t flags, uint32_t scale, const char16_t* name)> kindDefine;
    GameProc<void(uint32_t kind)> kindFlag;
    GameProc<void(uint32_t value, const char16_t* text)> text;
    GameProc<void(uint32_t value, const char16_t* text)> textDone;
    GameProc<void(uint32_t agent)> launch;
    GameProc<void(uint32_t propKey, uint32_t playIndex, uint32_t flags)> propAnimate;
    GameProc<void(uint32_t propKey, uint32_t color)> propColor;
    GameProc<void(uint32_t propKey, uint32_t party)> propTeam;
    GameProc<void(uint32_t propKey, uint32_t states, uint32_t mask)> propGates;
    GameProc<void(uint32_t agent, uint32_t color)> color;
    GameProc<void(uint32_t agent, const char16_t* name)> name;
    GameProc<void(uint32_t agent, uint32_t party)> team;
    GameProc<void(uint32_t agent, uint32_t flags)> flags;
};

GdCliMsgHandlers& GdCliGetMsgHandlers();

// Drops the pieces of a text whose end has not come. For when the connection closes.
void GdCliMsgForgetText();
