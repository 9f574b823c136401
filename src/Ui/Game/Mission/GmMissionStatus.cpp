// Not built yet.
#include "Ui/Game/Mission/GmMissionStatus.h"

constinit const FrClass GmMissionStatusProc{};
constinit const FrClass GmMissionStatusEntryProc{};
