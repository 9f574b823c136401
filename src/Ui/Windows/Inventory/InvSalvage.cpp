// Not built yet.
#include "Ui/Windows/Inventory/InvSalvage.h"

#include "Client/Item/ItCli.h"

constinit const FrClass InvSalvageProc{};

InvSalvageable InvSalvageJudge(ItemId item)
{
    constexpr uint32_t KEEPS_ITS_MATERIAL = 0x1100;
    constexpr uint32_t HAS_PARTS = ITEM_UPGRADE_PREFIX | ITEM_UPGRADE_SUFFIX | ITEM_UPGRADE_INSCRIPTION;
    const uint32_t flags = ItCliItemGetData(item).flags;
    return {.givesMaterials = ItCliItemGetValue(item) != ITEM_KIND_NONE && !(flags & KEEPS_ITS_MATERIAL),
            .hasParts = (flags & HAS_PARTS) != 0,
            .isRare = (flags & (ITEM_RARE | ITEM_UNCOMMON)) != 0,
            .isCustomized = (flags & ITEM_CUSTOMIZED) != 0};
}
