// Not built yet.
#include "Ui/Controls/UiCtlText.h"

constinit const FrClass UiCtlTextProc{};
constinit const FrClass UiCtlLabelSkinProc{};
constinit const FrClass UiCtlSelectableProc{};
constinit const FrClass UiCtlBulletProc{};
