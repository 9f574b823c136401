// Not built yet.
#include "Ui/Game/Mission/GmDmgMonitor.h"

constinit const FrClass GmDmgMonitorProc{};
