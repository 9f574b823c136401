// Not built yet.
#include "Ui/Screens/LdFrame.h"

constinit const FrClass LdFrameProc{};
