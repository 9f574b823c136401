// Timers of frames. Each one brings FrTimerMsg once, and ends with its frame.
#pragma once

#include "Ui/Frame/FrClass.h"

void FrTimerSet(FrameId frame, uint32_t timer, float seconds);     // besides others with the same number
void FrTimerKill(FrameId frame, uint32_t timer);                   // all with that number
