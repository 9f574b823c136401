// Asks whether an upgrade shall become a part of an item.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass InvUpgradeProc;

struct InvUpgradeParam
{
    ItemId target{};
    uint32_t upgradeClass = 0;
    ItemId shown{};
    ItemId component{};
};
