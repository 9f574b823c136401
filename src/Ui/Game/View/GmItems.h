// The part of the view that has to do with items: what is dropped on the world, moved, put on, salvaged and traded, and the
// questions that come before.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GmItemsProc;
