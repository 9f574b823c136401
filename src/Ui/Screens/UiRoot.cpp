// Not built yet.
#include "Ui/Screens/UiRoot.h"

constinit const FrClass UiRootProc{};
