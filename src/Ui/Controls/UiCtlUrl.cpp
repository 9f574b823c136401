// Not built yet.
#include "Ui/Controls/UiCtlUrl.h"

constinit const FrClass UiCtlUrlProc{};
