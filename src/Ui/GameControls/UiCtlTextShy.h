// A text that lies over another frame, and turns faint while the mouse looks at that.
#pragma once

#include "Ui/BareControls/CtlText.h"

extern const FrClass UiCtlTextShyProc;

FR_MESSAGE(72, UiCtlTextShyWatchMsg, uint32_t child;);     // the id of a sibling
