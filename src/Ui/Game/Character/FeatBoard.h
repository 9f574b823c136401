// Who did best: ranked entries of one set of feats, a page for each category.
#pragma once

#include "Ui/Frame/Frame.h"

// Shows the set of the last event FeatBoardOpened. The parameter is the one that opened it.
extern const FrClass FeatBoardProc;
