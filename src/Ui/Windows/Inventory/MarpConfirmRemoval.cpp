// Not built yet.
#include "Ui/Windows/Inventory/MarpConfirmRemoval.h"

constinit const FrClass MarpConfirmRemovalProc{};
