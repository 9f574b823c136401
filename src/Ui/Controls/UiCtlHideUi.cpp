// Not built yet.
#include "Ui/Controls/UiCtlHideUi.h"

constinit const FrClass UiCtlHideUiProc{};
