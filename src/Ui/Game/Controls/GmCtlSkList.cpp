// Not built yet.
#include "Ui/Game/Controls/GmCtlSkList.h"

constinit const FrClass GmCtlSkListProc{};
