// The entries of the start menu: each opens a window of the game. The player can drag one onto the screen, where it stays
// as an icon.
#pragma once

#include "Platform/Pref/PrApi.h"
#include "Ui/Game/Shared/Window/GmChild.h"

CodedText GmStartMenuGetLabel(uint32_t entry);
uint32_t GmStartMenuGetGroup(uint32_t entry);      // from 1 on
uint32_t GmStartMenuGetSign(uint32_t entry);       // its place in ART_START_SIGNS
GmWindow GmStartMenuGetWindow(uint32_t entry);     // GmWindow::COUNT: it does something else
bool GmStartMenuIsVisible(uint32_t entry);         // it is offered at all
bool GmStartMenuIsEnabled(uint32_t entry);         // it can be chosen now
bool GmStartMenuIsAvailable(uint32_t entry);       // it is offered, can be chosen now, and there is something to show

struct GmStartMenuKey
{
    uint32_t action;
    uint32_t key;     // KEY_CODES when no key stands for the action
};
GmStartMenuKey GmStartMenuGetKey(uint32_t entry);

// The next entry with the action; GM_START_ENTRIES at the end. The counter starts at 0.
uint32_t GmStartMenuFindByAction(uint32_t action, uint32_t& counter);

// --- Icons on the screen, as children of the view ---

PrWindow GmStartMenuPlacementPref(uint32_t entry);
bool GmStartMenuHasShortcut(uint32_t entry);
FrameId GmStartMenuCreateShortcut(uint32_t entry, FrameId parent, uint32_t id);
FrameId GmStartMenuRestoreShortcut(uint32_t entry, FrameId parent, uint32_t id);     // where it was
FrameId GmStartMenuPlaceShortcut(uint32_t entry, FrameId parent, uint32_t id, Vec2 point);
void GmStartMenuRemoveShortcut(uint32_t entry, FrameId parent, uint32_t id);
