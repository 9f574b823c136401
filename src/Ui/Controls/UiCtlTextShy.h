// A text that stays faint until the mouse is over the frame that it belongs to.
#pragma once

#include "Engine/Controls/CtlText.h"

extern const FrClass UiCtlTextShyProc;

FR_MESSAGE(72, UiCtlTextShyWatchMsg, uint32_t child;);     // the id of a sibling
