// Not built yet.
#include "Ui/Controls/UiCtlWebLink.h"

constinit const FrClass UiCtlWebLinkProc{};
