// Not built yet.
#include "Ui/Game/Controls/GmCtlSelection.h"

constinit const FrClass GmCtlSelectionProc{};
