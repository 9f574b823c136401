// Not built yet.
#include "Ui/Windows/Inventory/InvBags.h"

constinit const FrClass InvBagsProc{};
constinit const FrClass InvTrashProc{};
