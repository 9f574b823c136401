// The slots of a bag, and the shelf of materials.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the bag's position.
extern const FrClass InvBagProc;
extern const FrClass InvElementBagProc;     // materials: a line for each kind

constexpr uint32_t INV_PANE_PLAIN = 0x400;     // a style: without a panel behind it

// The bags that a window can show.
constexpr uint32_t INV_CARRIED_BAGS = 5, INV_BAG_MATERIALS = 5, INV_BAG_AUXILIARY = 6, INV_BAG_FIRST_STORED = 7;
constexpr uint32_t INV_STORED_BAGS = 9;

FR_MESSAGE(64, InvPanePutMsg, ItemId item; bool splits;);     // the item, where there is room

// To the parent.
FR_MESSAGE(6, InvPaneDragDone);     // one that began here
FR_MESSAGE(7, InvPaneResized);
