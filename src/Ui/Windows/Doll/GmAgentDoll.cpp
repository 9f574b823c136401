// Not built yet.
#include "Ui/Windows/Doll/GmAgentDoll.h"

constinit const FrClass GmAgentDollProc{};
