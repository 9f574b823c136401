// The battles among which whoever leads the party chooses one.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass PtBattleProc;
