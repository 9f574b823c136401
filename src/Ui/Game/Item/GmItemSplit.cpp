// Not built yet.
#include "Ui/Game/Item/GmItemSplit.h"

constinit const FrClass GmItemSplitProc{};
