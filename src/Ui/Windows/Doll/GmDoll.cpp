// Not built yet.
#include "Ui/Windows/Doll/GmDoll.h"

constinit const FrClass GmDollProc{};
