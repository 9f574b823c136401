// Not built yet.
#include "Ui/Screens/Account/ActFrLogin.h"

constinit const FrClass ActFrLoginProc{};
