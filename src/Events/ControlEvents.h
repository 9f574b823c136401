// What controls tell the game's windows.
#pragma once

#include "Events/GamePost.h"

enum class FrameId : uint32_t;

GAME_EVENT(0x083, DialogMoved, FrameId frame;);               // or resized, by the player
GAME_EVENT(0x099, QueueShown, bool isShown;);                 // a popup of the queues, or none
GAME_EVENT(0x172, CustomisingEnded);                          // of the interface, in the options
GAME_EVENT(0x173, OptionsPageShown, bool isCustomising;);     // whether it is the page for that
GAME_EVENT(0x179, UrlWanted, const char* address;);
