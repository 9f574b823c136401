// The button that opens the start menu, and the menu itself.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmStartMenuBarProc;

// It tells:
FR_MESSAGE(9, GmStartMenuDropped, uint32_t entry; Vec2 position;);     // dragged out, to there in the bar's parent
FR_MESSAGE(10, GmStartMenuChosen, uint32_t entry;);

extern const FrClass GmStartMenuProc;

// The menu is told where the mouse is while the press that opened it goes on:
FR_MESSAGE(64, GmStartMenuReleaseMsg, Vec2 point;);
FR_MESSAGE(65, GmStartMenuPointMsg, Vec2 point;);

// It tells the bar:
FR_MESSAGE(6, GmStartMenuEntryDropped, uint32_t entry; Vec2 position;);     // in the bar
FR_MESSAGE(7, GmStartMenuEntryChosen, uint32_t entry;);
