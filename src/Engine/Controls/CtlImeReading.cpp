// Not built yet.
#include "Engine/Controls/CtlImeReading.h"

constinit const FrClass CtlImeReadingProc{};
