// Not built yet.
#include "Ui/Screens/Character/UiCardSelect.h"

constinit const FrClass UiCardSelectProc{};
