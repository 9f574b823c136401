// What a salvage kit can get out of an item: the player chooses one of the parts, or materials.
#pragma once

#include "Ui/Frame/Frame.h"

#include <array>

extern const FrClass InvSalvageProc;

struct InvSalvageParam
{
    ItemId item{};                          // as the server names it
    std::array<ItemId, 3> components{};     // none where it lacks one
    ItemId target{}, kit{};                 // what the player has chosen
};
