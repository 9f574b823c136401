// The world that one plays in: loads the map that a game server names, and leaves it again.
#pragma once

#include "Client/Mission/MsCli.h"
#include "Text/Rules/CharSummary.h"

// False when there is no such map; then none is loaded.
bool UiWorldOpen(const MsCliMapJoin& join);
bool UiWorldOpen(FileId file);     // only to look at it
void UiWorldClose();

// Tells the log-in server what the own character looks like and where it is, if that has changed. With MISSION_NONE it is
// where one plays.
void UiWorldStoreCharacter(CharSummary& stored, MapId map, uint32_t missionWord);
