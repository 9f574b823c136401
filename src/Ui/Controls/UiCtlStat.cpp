// Not built yet.
#include "Ui/Controls/UiCtlStat.h"

constinit const FrClass UiCtlStatProc{};
constinit const FrClass UiCtlStatValueProc{};
constinit const FrClass UiCtlListLabelProc{};
