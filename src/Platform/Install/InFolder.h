// Where the game gets installed: the player's choice of a folder, and whether it will do.
#pragma once

#include "Win/Types.h"

#include <cstdint>

// Sizes count characters.
void InGetDefaultFolder(uint32_t size, char16_t* path);

// Lets the player choose from the folders of this machine, beginning with the given one. False when he cancels: the path
// stays.
bool InBrowseFolder(uint32_t size, char16_t* path);

// Whether a file can be written there: 0, or the system's error.
uint32_t InTryToWrite(const char16_t* folder);

// Whether the folder can be made and written, on a disk with enough room; the path becomes its full form. Otherwise the
// player is told why, above the owner's window if there is one. Nothing stays of a folder that was only made to try.
bool InCheckFolder(HWND owner, uint32_t size, char16_t* path);
