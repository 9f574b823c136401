// Not built yet.
#include "Ui/Game/Agent/GmAgentStatus.h"

constinit const FrClass GmAgentStatusProc{};
