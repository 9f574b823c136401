// Not built yet.
#include "Ui/Game/Mission/GmMissionProgress.h"

constinit const FrClass GmMissionProgressProc{};
