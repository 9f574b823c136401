// Not built yet.
#include "Ui/Game/Item/GmGoldSplit.h"

constinit const FrClass GmGoldSplitProc{};
