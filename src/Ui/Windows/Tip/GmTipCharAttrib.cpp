// Not built yet.
#include "Ui/Windows/Tip/GmTipCharAttrib.h"

constinit const FrClass GmTipCharAttribProc{};
