// Not built yet.
#include "Ui/Screens/Character/UiChSelector.h"

constinit const FrClass UiChSelectorProc{};
