// Mixes up to four dyes and colours an item of the own character with them.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmDyeProc;

struct GmDyeParam
{
    ItemId dye{}, target{};     // either may be none
};
