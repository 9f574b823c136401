// Where characters that are for matches only get their equipment: an item, what improves it, and its colour.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass PvpItemProc;
