// Not built yet.
#include "Ui/Game/Agent/GmAgentCommander.h"

constinit const FrClass GmAgentCommanderProc{};
