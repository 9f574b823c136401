// Not built yet.
#include "Ui/Game/Controls/GmCtlSkStat.h"

constinit const FrClass GmCtlSkStatProc{};
