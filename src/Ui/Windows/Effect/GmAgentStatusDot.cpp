// Not built yet.
#include "Ui/Windows/Effect/GmAgentStatusDot.h"

constinit const FrClass GmAgentStatusDotProc{};
