// Not built yet.
#include "Ui/Windows/Inventory/InvAggregate.h"

constinit const FrClass InvAggregateProc{};
