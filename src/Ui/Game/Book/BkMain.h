// A book that the player has, open in a window. Its pages are collected one by one, and bound into it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass BkMainProc;

FR_MESSAGE(64, BkOpenMsg, ItemId book; FileId soundFile;);     // closes the window when it shows that book already
