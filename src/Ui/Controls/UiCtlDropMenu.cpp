// Not built yet.
#include "Ui/Controls/UiCtlDropMenu.h"

constinit const FrClass UiCtlDropMenuProc{};
constinit const FrClass UiCtlMenuToggleProc{};
constinit const FrClass UiCtlAutoCompleteSkinProc{};
