// Not built yet.
#include "Ui/Windows/Tip/GmUpkeepInfo.h"

constinit const FrClass GmUpkeepInfoProc{};
