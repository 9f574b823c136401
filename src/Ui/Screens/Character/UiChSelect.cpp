// Not built yet.
#include "Ui/Screens/Character/UiChSelect.h"

constinit const FrClass UiChSelectProc{};
constinit const FrClass UiChSortPanelProc{};
