// Not built yet.
#include "Ui/Game/Controls/GmCtlColorPick.h"

constinit const FrClass GmCtlColorPickProc{};
