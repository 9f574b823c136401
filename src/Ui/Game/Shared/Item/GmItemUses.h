// What can be done to an item: whether it takes a dye, and what salvage gets out of it.
#pragma once

#include "Base/rtl/Ids.h"

bool GmDyeTakes(ItemId item);

// What salvage can do to an item.
struct InvSalvageable
{
    bool givesMaterials = false;
    bool hasParts = false;     // that have improved it
    bool isRare = false;
    bool isCustomized = false;     // to its owner, and lost by anything but materials
};
InvSalvageable InvSalvageJudge(ItemId item);
