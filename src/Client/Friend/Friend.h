// Friends, who is ignored, and who was met lately. The first two belong to the account, the others stay here. Names are
// plain. Game thread only.
#pragma once

#include "Base/rtl/Ids.h"
#include "Messages/FriendKind.h"
#include "Messages/FriendStatus.h"

constexpr uint32_t FRIEND_NAME = 20;
struct FriendEntry
{
    uint32_t slot;
    FriendKind kind;
    FriendStatus status;
    char16_t name[FRIEND_NAME];
    char16_t character[FRIEND_NAME];
    uint32_t location;     // a map, or 0
};

void FriendStartup();     // while the interface runs
void FriendShutdown();
void FriendListReset();

void FriendListAdd(const char16_t* character, const char16_t* name, FriendKind kind);
void FriendListAddPlayer(PlayerId player, FriendKind kind);     // somebody of the game, if the name is known
void FriendListRemove(uint32_t slot);
void FriendListMove(uint32_t slot, FriendKind kind);
const FriendEntry* FriendListEnum(uint32_t& cursor);     // null at the end; the cursor starts at 0
const FriendEntry* FriendListGet(uint32_t slot);
const FriendEntry* FriendListFind(const char16_t* name);
uint32_t FriendListCount(FriendKind kind);
bool FriendIsIgnored(const char16_t* character);
void FriendSetPlayerStatus(FriendStatus status);
FriendStatus FriendGetPlayerStatus();
