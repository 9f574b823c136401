// Not built yet.
#include "Ui/Game/Notice/GmUnlockBlurb.h"

constinit const FrClass GmUnlockBlurbProc{};
