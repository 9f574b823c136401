#include "Ui/Game/Shared/Item/GmItemUses.h"

#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"

bool GmDyeTakes(ItemId item)
{
    if (item == ItemId{} || !ItCliItemExists(item))
        return false;
    const ItCliItemData& data = ItCliItemGetData(item);
    return !(data.flags & ITEM_KEEPS_COLOR) && data.type != ITEM_TYPE_DYE &&
           ItCliItemTypeGetSlot(data.type) < ITEM_SLOT_NONE &&
           GmItemHelpersOwnerToAgent(ItCliItemGetOwner(item)) == CharCliPlayerGetAgent();
}

InvSalvageable InvSalvageJudge(ItemId item)
{
    constexpr uint32_t KEEPS_ITS_MATERIAL = ITEM_KEEPS_MATERIAL | ITEM_STAYS;
    constexpr uint32_t HAS_PARTS = ITEM_UPGRADE_PREFIX | ITEM_UPGRADE_SUFFIX | ITEM_UPGRADE_INSCRIPTION;
    const uint32_t flags = ItCliItemGetData(item).flags;
    return {.givesMaterials = ItCliItemGetKind(item) != ITEM_KIND_NONE && !(flags & KEEPS_ITS_MATERIAL),
            .hasParts = (flags & HAS_PARTS) != 0,
            .isRare = (flags & (ITEM_RARE | ITEM_UNCOMMON)) != 0,
            .isCustomized = (flags & ITEM_CUSTOMIZED) != 0};
}
