// Not built yet.
#include "Ui/Controls/UiCtlDropMenu.h"

constinit const FrClass UiCtlDropMenuEntryProc{};
