// Not built yet.
#include "Ui/Game/Notice/GmHint.h"

constinit const FrClass GmHintProc{};
