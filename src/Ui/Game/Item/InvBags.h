// The bags that the player carries, in a row, and the trash.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass InvBagsProc;

FR_MESSAGE(64, InvBagsOpenMsg, uint32_t bag;);     // whose slot is lit; BAG_NONE: none

// To the parent.
FR_MESSAGE(6, InvBagClicked, uint32_t bag;);
FR_MESSAGE(7, InvBagDragRests, uint32_t bag;);

// Destroys what is dropped on it, if the player means it.
extern const FrClass InvTrashProc;
