// Not built yet.
#include "Ui/Windows/Tip/GmTipItem.h"

constinit const FrClass GmTipItemProc{};
constinit const FrClass GmTipItemPvpProc{};
constinit const FrClass GmTipItemUnlockProc{};
constinit const FrClass GmTipItemValueProc{};
constinit const FrClass GmTipItemCompareProc{};
constinit const FrClass GmTipItemCraftProc{};
constinit const FrClass GmTipItemKindProc{};
