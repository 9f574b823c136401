// Not built yet.
#include "Engine/Controls/CtlImeCand.h"

constinit const FrClass CtlImeCandProc{};
