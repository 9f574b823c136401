// Things on the map that are no characters. What they say is a Conversation (ChatEvents.h).
#pragma once

#include "Events/GamePost.h"

GAME_EVENT(0x0A1, GadgetText, uint32_t value; const char16_t* text;);
