// A line of goods: the picture of an item, its name and what it costs. Items of lists that keep one selected.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is the ItemId.
extern const FrClass VnItemProc;

FR_MESSAGE(66, VnItemPriceMsg, CodedText price;);
