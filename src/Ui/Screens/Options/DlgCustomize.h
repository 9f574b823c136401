// The page where the player arranges the interface. While it is shown, each part has a handle.
#pragma once

#include "Ui/Frame/FrClass.h"

extern const FrClass DlgCustomizeProc;
