// Asks how many items of a stack are meant. It follows the stack, and closes when that leaves its bag.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmItemSplitProc;

struct GmItemSplitParam
{
    ItemId item{};
    CodedText accept, prompt;     // the button's label, and the question
};

// Where the items are to go, which the dialog only keeps for its owner.
struct GmItemSplitPlace
{
    uint32_t bag = 0, slot = 0;
};
FR_MESSAGE_LIKE(64, GmItemSplitGetPlaceMsg, GmItemSplitPlace);
FR_MESSAGE_LIKE(65, GmItemSplitPlaceMsg, GmItemSplitPlace);

FR_MESSAGE(6, GmItemSplitDone, ItemId item; uint32_t quantity;);     // to the parent, before it closes
