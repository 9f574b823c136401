// Not built yet.
#include "Ui/Windows/Gold/GmGoldEdit.h"

constinit const FrClass GmGoldEditProc{};
