// Not built yet.
#include "Ui/Controls/UiCtlProgress.h"

constinit const FrClass UiCtlProgressLoadProc{};
constinit const FrClass UiCtlProgressMissionProc{};
constinit const FrClass UiCtlProgressSmoothProc{};
constinit const FrClass UiCtlProgressStatusProc{};
