// Not built yet.
#include "Ui/Controls/UiCtlTextShy.h"

constinit const FrClass UiCtlTextShyProc{};
