// Not built yet.
#include "Ui/Screens/Create/CharCreate.h"

constinit const FrClass CrAppearancePageProc{};
