// Not built yet.
#include "Ui/Controls/UiCtlEdit.h"

constinit const FrClass UiCtlEditProc{};
constinit const FrClass UiCtlEditBoxProc{};
constinit const FrClass UiCtlImeCandProc{};
constinit const FrClass UiCtlImeCandItemProc{};
constinit const FrClass UiCtlImeCandTextProc{};
constinit const FrClass UiCtlImeReadingProc{};
