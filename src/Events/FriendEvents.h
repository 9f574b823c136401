// The lists of friends, of those who are ignored, and of those met lately.
#pragma once

#include "Events/GamePost.h"

GAME_EVENT(0x085, FriendAdded, const struct FriendEntry* entry;);
GAME_EVENT(0x086, FriendRefused);     // a line in the chat says why
GAME_EVENT(0x087, FriendRemoved, uint32_t slot;);
GAME_EVENT(0x088, FriendChanged, const struct FriendEntry* entry; uint32_t oldKind, oldStatus;);
