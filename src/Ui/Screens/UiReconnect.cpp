// Not built yet.
#include "Ui/Screens/UiReconnect.h"

constinit const FrClass UiReconnectProc{};
