// Not built yet.
#include "Engine/Controls/CtlList.h"

constinit const FrClass CtlListProc{};
