// The picture of an entry of the start menu: in a row of the menu, or alone on the screen, where it can be moved.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the entry. Tells CtlClicked.
extern const FrClass GmStartMenuIconProc;

enum GmStartMenuIconStyle : uint32_t
{
    GM_START_ICON_NO_TIP = 0x200000,
    GM_START_ICON_HAND = 0x400000,     // the cursor over it
    GM_START_ICON_ROW = GM_START_ICON_NO_TIP | GM_START_ICON_HAND
};

constexpr FrArea GM_START_ICON_SIZE = {24, 24};

// It tells:
FR_MESSAGE(9, GmStartIconRemoved);                    // dragged back to the bar
FR_MESSAGE(11, GmStartIconMoved, Vec2 position;);     // in its parent

// It is told:
FR_MESSAGE(76, GmStartIconLightMsg, bool isLit;);     // the mouse is over its row

// What takes an icon or an entry, which are dragged as GmDragMenuEntry.
constexpr uint32_t GM_DRAG_TO_START_BAR = 9, GM_DRAG_TO_SCREEN = 10;

// Where the lower left corner of what was dropped belongs, in the parent of its source.
Vec2 GmStartIconGetDropPlace(FrameId source, const FrDrag& drop);
