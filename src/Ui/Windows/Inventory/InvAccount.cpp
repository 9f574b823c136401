// Not built yet.
#include "Ui/Windows/Inventory/InvAccount.h"

constinit const FrClass InvAccountProc{};
