// A place on the chart of a world, with its picture and description as a tip.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass MpPlaceProc;             // the parameter is the number of the map
FR_MESSAGE(6, MpPlaceChosen, MapId map;);     // by a click

constexpr float MP_PLACE_SIDE = 32;

bool MpPlaceIsReached(MapId map);
bool MpPlaceIsDestination(MapId map);     // or one comes there only from others
