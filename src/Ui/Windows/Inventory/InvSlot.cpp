// Not built yet.
#include "Ui/Windows/Inventory/InvSlot.h"

constinit const FrClass InvSlotProc{};
