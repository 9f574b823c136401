// The whole map, with what the player has seen of it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MpWindowProc;
