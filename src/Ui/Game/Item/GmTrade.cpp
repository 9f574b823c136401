// Not built yet.
#include "Ui/Game/Item/GmTrade.h"

constinit const FrClass GmTradeProc{};
