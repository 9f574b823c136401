// Not built yet.
#include "Ui/Controls/UiTabard.h"

constinit const FrClass UiTabardProc{};
