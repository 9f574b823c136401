// How the keyboard moves between controls.
//
// Tab and Shift+Tab go from one tab stop to the next, around within their container. Controls with FR_STYLE_TAB_STOP take
// part.
#pragma once

#include "Ui/Frame/FrClass.h"

// Below every control.
extern const FrClass CtlDefControlProc;

// Below windows, pages and whatever else holds a group of controls. It gives the key focus to its first tab stop. While
// it is disabled its controls are, too; those that were so before stay so afterwards.
extern const FrClass CtlDefProc;
