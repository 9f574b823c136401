// Not built yet.
#include "Ui/Game/Mission/GmSelectMission.h"

constinit const FrClass GmSelectMissionProc{};
