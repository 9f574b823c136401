// Not built yet.
#include "Ui/Game/Skill/GmSkMonitor.h"

constinit const FrClass GmSkMonitorProc{};
