// The account's storage: its panes, the materials and the gold.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the event StorageOpened.
extern const FrClass InvAccountProc;
