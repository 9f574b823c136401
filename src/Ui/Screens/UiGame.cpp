// Not built yet.
#include "Ui/Screens/UiGame.h"

constinit const FrClass UiGameProc{};
