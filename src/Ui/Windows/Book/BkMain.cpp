// Not built yet.
#include "Ui/Windows/Book/BkMain.h"

constinit const FrClass BkMainProc{};
