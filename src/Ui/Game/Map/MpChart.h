// The chart of a world: its tiles, and the places that the player has reached, with their names. Drag moves it, the wheel
// enlarges it.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MpChartProc;     // the parameter is the number of the world. MpPlaceChosen comes through it
FR_MESSAGE(64, MpChartShowMsg, uint32_t world;);
