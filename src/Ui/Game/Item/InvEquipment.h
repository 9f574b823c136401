// What a character wears: a doll among the slots, and which of it can be seen. It takes GmAgentMsg.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass InvEquipmentProc;

// To the parent.
FR_MESSAGE(6, InvEquipmentSetsWanted);
FR_MESSAGE(7, InvEquipmentPvpWanted);

extern const FrClass InvVisibilityStatusProc;     // whether a piece is seen; the parameter is a CharCliPiece

extern const FrClass InvEquipSetProc;     // the window that says which keys change weapons
