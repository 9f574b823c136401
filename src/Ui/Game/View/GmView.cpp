// Not built yet.
#include "Ui/Game/View/GmView.h"

#include "Ui/Game/View/GmWindows.h"

constinit const FrClass GmViewProc = {.base = &GmWindowsProc};
