// The slot in which all windows show an item: the player takes it up, and drops others there.
//
// Items that act on other ones do it by themselves; whatever else is dropped the slot tells its parent.
#pragma once

#include "Ui/Frame/Frame.h"
#include "Ui/Game/Shared/Window/GmDrag.h"

extern const FrClass InvSlotProc;

enum InvSlotFlags : uint32_t
{
    INV_SLOT_TAKES_EMPTY_BAGS = 0x1,
    INV_SLOT_TAKES_FULL_BAGS = 0x2,
    INV_SLOT_TAKES_ITEMS = 0x4,
    INV_SLOT_INACTIVE = 0x8,
    INV_SLOT_MARKED = 0x20,
    INV_SLOT_VALUABLE = 0x40,
    INV_SLOT_TIP_BESIDE = 0x80,
    INV_SLOT_HELD = 0x100,            // nothing is taken out, and nothing put on there
    INV_SLOT_NO_EXCHANGE = 0x200,     // keeps its item when one comes that somebody wears
    INV_SLOT_LIT = 0x400,
    INV_SLOT_COUNTED = 0x800,
    INV_SLOT_TAKES_PAGES = 0x2000     // out of books
};

constexpr uint32_t INV_IMAGE_DRAGGED = 0x2A;     // pale, with its count and without a back

// What lies behind the item.
enum class InvBack : uint32_t
{
    HELMET,
    CHEST,
    GLOVES,
    LEGS,
    BOOTS = 5,
    MAIN_HAND,
    OFF_HAND,
    COSTUME_HEAD = 9,
    BACKPACK,
    BAG,
    POUCH,
    CHOSEN,
    COSTUME,
    NONE,
    WORN,
    CAPE_MISSING,
    CAPE
};

// The item is carried by the mouse until the next press uses it on another one. The texture lies over the cursor.
FR_MESSAGE(71, InvSlotUseMsg, GmDragUseKind kind; HGrTexture texture;);
FR_MESSAGE(72, InvSlotBackMsg, InvBack back;);
FR_MESSAGE(73, InvSlotWornMsg, uint32_t positions;);     // a bit for each place of equipment that it is
FR_MESSAGE(74, InvSlotFlagsMsg, uint32_t flags;);
FR_MESSAGE(75, InvSlotKeyMsg, uint32_t key;);     // a KeyCode; 0: none
FR_MESSAGE(76, InvSlotItemMsg, ItemId item;);
FR_MESSAGE(77, InvSlotBusyMsg, bool isBusy;);     // the item is offered in a trade

// The sheet of what lies behind items, and of a chosen place in lists.
const struct UiArt& InvSlotGetArt();

// To the parent.
FR_MESSAGE(6, InvSlotPageDropped, ItemId book; uint32_t page;);
FR_MESSAGE(7, InvSlotClicked);
FR_MESSAGE(8, InvSlotClickedTwice);
FR_MESSAGE(9, InvSlotDragRests);     // over it, for half a second
FR_MESSAGE(10, InvSlotDropped, ItemId item; bool splits;);
FR_MESSAGE(11, InvSlotWorn, ItemId item;);
FR_MESSAGE(12, InvSlotDragDone);
