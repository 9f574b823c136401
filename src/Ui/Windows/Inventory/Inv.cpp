// Not built yet.
#include "Ui/Windows/Inventory/Inv.h"

constinit const FrClass InvProc{};
