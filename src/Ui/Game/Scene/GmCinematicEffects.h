// What lies over the picture during scenes: black bars, fades, captions, titles, and a button to skip them.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmCinematicEffectsProc;
constexpr uint32_t GM_CINEMATIC_STARTS_BLACK = 0x400;     // a style

float GmCinematicGetBarHeight(FrArea screen);     // of each of the two
