// What controls tell the game's windows.
#pragma once

#include "Base/rtl/Ids.h"
#include "Events/GamePost.h"

enum class FrameId : uint32_t;

GAME_EVENT(0x083, DialogMoved, FrameId frame;);     // or resized, by the player
GAME_EVENT(0x099, QueueShown, bool isShown;);
GAME_EVENT(0x170, ItemIconChanged, ItemId item;);
GAME_EVENT(0x172, CustomisingEnded);                          // of the interface, in the options
GAME_EVENT(0x173, OptionsPageShown, bool isCustomising;);     // whether it is the page for that
GAME_EVENT(0x178, TravelWanted, MapId map; uint32_t region, language, district;);

GAME_EVENT(0x1C1, LogInWanted);     // once more, from within the game
GAME_EVENT(0x1C2, LogInEnded, bool isLoggedIn;);

GAME_EVENT(0x179, UrlWanted, const char* address;);
GAME_EVENT(0x17A, UrlCancelled, const char* address;);
GAME_EVENT(0x17B, UrlOpened, const char* address;);
