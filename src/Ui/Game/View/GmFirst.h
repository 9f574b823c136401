// The own skills, until their real window is there.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmFirstBarProc;
