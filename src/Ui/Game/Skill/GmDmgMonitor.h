// The skills that have just hurt the own character.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmDmgMonitorProc;
