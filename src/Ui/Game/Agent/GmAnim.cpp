// Not built yet.
#include "Ui/Game/Agent/GmAnim.h"

constinit const FrClass GmAnimProc{};
