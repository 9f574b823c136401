// Not built yet.
#include "Ui/Screens/Character/UiKindPage.h"

constinit const FrClass CrPvpPvmProc{};
