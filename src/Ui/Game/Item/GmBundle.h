// A button that drops what the own character carries in its arms. It is there as long as there is something.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmBundleProc;
