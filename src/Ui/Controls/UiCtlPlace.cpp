// Not built yet.
#include "Ui/Controls/UiCtlPlace.h"

constinit const FrClass UiCtlPlaceProc{};
