// Not built yet.
#include "Ui/Windows/Inventory/InvSalvage.h"

constinit const FrClass InvSalvageProc{};
