// What lies around the player, and flags that send heroes to a place.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MpCompassProc;

constexpr uint32_t MP_FLAG_CANCEL = 4;
FR_MESSAGE(68, MpCompassFlagMsg, uint32_t flag;);     // the mouse takes it up, or puts it back
FR_MESSAGE(69, MpCompassFlagsBackMsg);
