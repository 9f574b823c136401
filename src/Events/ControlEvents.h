// What controls tell the game's windows.
#pragma once

#include "Events/GamePost.h"

enum class FrameId : uint32_t;

GAME_EVENT(0x083, DialogMoved, FrameId frame;);     // or resized, by the player
GAME_EVENT(0x179, UrlWanted, const char* address;);
