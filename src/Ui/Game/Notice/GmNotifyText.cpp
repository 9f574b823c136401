// Not built yet.
#include "Ui/Game/Notice/GmNotifyText.h"

constinit const FrClass GmNotifyTextProc{};
