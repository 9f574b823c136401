// Goods with what they cost: those of a merchant, or the player's own that he would buy.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is a VnDeal. Takes VnShowMsg.
extern const FrClass VnGoodsProc;
