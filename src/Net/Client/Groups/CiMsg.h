// Messages of the cinematic client: scenes that the server starts.
#pragma once

#include "Net/Client/Groups/GameMsg.h"

// clang-format off

// To the server

GAME_OUT(102, 4, "-");

// From the server

GAME_IN(255, 4, "-");
GAME_IN(256, 12, "i1, i1", uint32_t a, b;);
GAME_IN(257, 8, "i1", uint32_t scene;);
GAME_IN(258, 8, "i1", uint32_t announce;);
GAME_IN(259, 172, "i4, i2, s80", uint32_t token, agent; char16_t name[80];);
GAME_IN(260, 4, "-");
GAME_IN(261, 1032, "a1024x1", MsgArray<uint8_t, 1024> bytes;);
GAME_IN(262, 4, "-");

// clang-format on

// Asks the server to end the scene that is playing.
void CiCliMsgSend102();

// What the cinematic client does with the messages; see CharCliMsgHandlers.h.
struct CiCliMsgHandlers
{
    GameProc<void()> skipConfirmed;
    GameProc<void(uint32_t a, uint32_t b)> notice256;
    GameProc<void(uint32_t scene)> sceneStart;
    GameProc<void(uint32_t announce)> startEmpty;
    GameProc<void(uint32_t token, uint32_t agent, const char16_t* name)> characterDefine;
    GameProc<void()> start;
    GameProc<void(std::span<const uint8_t> bytes)> scriptPiece;
    GameProc<void()> scriptMayEnd;
};

CiCliMsgHandlers& CiCliGetMsgHandlers();
