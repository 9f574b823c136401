// Not built yet.
#include "Engine/Controls/CtlEditAutoComplete.h"

constinit const FrClass CtlEditAutoCompleteProc{};
