// Not built yet.
#include "Ui/Game/Agent/GmAgentSelection.h"

constinit const FrClass GmAgentSelectionProc{};
