// Not built yet.
#include "Ui/Screens/Account/ActCreate.h"

constinit const FrClass ActCreateProc{};
