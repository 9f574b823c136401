// Not built yet.
#include "Engine/Controls/CtlDef.h"

constinit const FrClass CtlDefControlProc{};
constinit const FrClass CtlDefProc{};
