// The page of the keys: which of them the player presses for what.
#pragma once

#include "Ui/Frame/FrMsg.h"

extern const FrClass DlgKeyProc;

// Takes one key, whatever it does elsewhere, and shows its name.
extern const FrClass DlgKeyCaptureProc;
constexpr uint32_t DLG_NO_KEY = ~0u;
FR_MESSAGE(64, DlgKeyClearMsg);
FR_MESSAGE(12, DlgKeyCaptured, uint32_t key;);
