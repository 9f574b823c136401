// Not built yet.
#include "Ui/Windows/Inventory/InvPane.h"

constinit const FrClass InvBagProc{};
constinit const FrClass InvElementBagProc{};
