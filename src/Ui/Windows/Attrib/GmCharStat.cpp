// Not built yet.
#include "Ui/Windows/Attrib/GmCharStat.h"

constinit const FrClass GmCharStatProc{};
