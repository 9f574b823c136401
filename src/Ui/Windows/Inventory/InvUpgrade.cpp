// Not built yet.
#include "Ui/Windows/Inventory/InvUpgrade.h"

constinit const FrClass InvUpgradeProc{};
