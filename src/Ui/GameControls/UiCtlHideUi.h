// A check button that hides the interface while nobody touches mouse and keyboard.
#pragma once

#include "Ui/BareControls/CtlBtn.h"

extern const FrClass UiCtlHideUiProc;     // a new one takes the place of the last
