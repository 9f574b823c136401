// Not built yet.
#include "Ui/Game/Mission/GmPerf.h"

constinit const FrClass GmPerfProc{};
