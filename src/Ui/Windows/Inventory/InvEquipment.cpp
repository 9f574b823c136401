// Not built yet.
#include "Ui/Windows/Inventory/InvEquipment.h"

constinit const FrClass InvEquipmentProc{};
constinit const FrClass InvVisibilityStatusProc{};
constinit const FrClass InvEquipSetProc{};
