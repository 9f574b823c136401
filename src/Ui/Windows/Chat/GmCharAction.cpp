// Not built yet.
#include "Ui/Windows/Chat/GmCharAction.h"

constinit const FrClass GmCharActionProc{};
