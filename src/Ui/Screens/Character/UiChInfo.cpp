// Not built yet.
#include "Ui/Screens/Character/UiChInfo.h"

constinit const FrClass UiChInfoProc{};
