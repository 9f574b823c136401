// What the target does: the skills that it uses, with bars that fill.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass GmSkMonitorProc;
