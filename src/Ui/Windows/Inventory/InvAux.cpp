// Not built yet.
#include "Ui/Windows/Inventory/InvAux.h"

constinit const FrClass InvAuxProc{};
