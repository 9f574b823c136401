// Not built yet.
#include "Ui/Controls/UiOptions.h"

constinit const FrClass UiOptionsProc{};
