// Not built yet.
#include "Ui/Game/Controls/GmCtlSkCard.h"

constinit const FrClass GmCtlSkCardProc{};
