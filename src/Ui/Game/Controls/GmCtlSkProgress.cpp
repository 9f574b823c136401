// Not built yet.
#include "Ui/Game/Controls/GmCtlSkProgress.h"

constinit const FrClass GmCtlSkProgressProc{};
