// Not built yet.
#include "Ui/Game/Mission/GmLevelProgress.h"

constinit const FrClass GmLevelProgressProc{};
