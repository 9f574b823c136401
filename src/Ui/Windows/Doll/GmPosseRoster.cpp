// Not built yet.
#include "Ui/Windows/Doll/GmPosseRoster.h"

constinit const FrClass GmPosseRosterProc{};
