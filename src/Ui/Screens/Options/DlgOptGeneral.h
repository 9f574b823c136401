// The page of the general options: languages, the mouse, targets, and what windows show.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass DlgOptGeneralProc;
