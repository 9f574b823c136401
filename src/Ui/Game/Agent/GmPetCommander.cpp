// Not built yet.
#include "Ui/Game/Agent/GmPetCommander.h"

constinit const FrClass GmPetCommanderProc{};
