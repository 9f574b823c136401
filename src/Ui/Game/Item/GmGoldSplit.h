// Asks for an amount of gold. The style is a GmGoldEditStyle, which says how much there can be.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmGoldSplitProc;

struct GmGoldSplitParam
{
    TextId prompt = TEXT_NONE, ok = TEXT_NONE;
};

FR_MESSAGE(6, GmGoldChosen, uint32_t gold;);     // to the parent
