// Who else looks for company: players, the own heroes, and whoever can be hired here.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass PtSearchProc;
