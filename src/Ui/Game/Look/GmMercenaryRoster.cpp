// Not built yet.
#include "Ui/Game/Look/GmMercenaryRoster.h"

constinit const FrClass GmMercenaryRosterProc{};
