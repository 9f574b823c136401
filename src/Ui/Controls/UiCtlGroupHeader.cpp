// Not built yet.
#include "Ui/Controls/UiCtlGroupHeader.h"

constinit const FrClass UiCtlGroupHeaderProc{};
constinit const FrClass UiCtlSeparatorProc{};
