// Not built yet.
#include "Ui/Windows/Effect/GmBundle.h"

constinit const FrClass GmBundleProc{};
