// Scenes that the server starts. Times are seconds unless they say otherwise.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Events/GamePost.h"

GAME_EVENT(0x075, CinematicStarted, bool hasScript;);
GAME_EVENT(0x079, CinematicEnded);
GAME_EVENT(0x07A, CinematicAnnounced);     // it can't be skipped any more
GAME_EVENT(0x074, CinematicSkipVotes, uint32_t votes, players;);
GAME_EVENT(0x06E, CameraAsked, Vec3 eye, target; float angle;);     // a question: where is the game's camera?

GAME_EVENT(0x071, CameraSway, float amplitude, period, seconds;);
GAME_EVENT(0x076, CinematicLine, const char16_t* text; uint32_t milliseconds;);
GAME_EVENT(0x077, CinematicTitle, const char16_t* title; const char16_t* text; uint32_t milliseconds;);
GAME_EVENT(0x078, CinematicBarsShown, bool isShown;);
GAME_EVENT(0x07B, CinematicFadeOut, float seconds;);
GAME_EVENT(0x07C, ScreenFade, float seconds; uint32_t color, mode;);
