#include "Text/Rules/ItemType.h"

#include "Messages/ItemTypeGroups.h"
#include "Text/Const/ConstItem.h"

#include <bit>

namespace
{
// The types that stand for groups, with the bit of each.
constexpr struct
{
    uint32_t type;
    uint32_t bit;
} GROUPS[] = {{ITEM_TYPE_SALVAGE, ITEM_GROUP_SALVAGE},
              {ITEM_TYPE_ANY_WEAPON, ITEM_GROUP_WEAPON},
              {ITEM_TYPE_ANY_WAR_WEAPON, ITEM_GROUP_WAR_WEAPON},
              {ITEM_TYPE_ANY_OFF_HAND, ITEM_GROUP_OFF_HAND},
              {ITEM_TYPE_ANY_HELD, ITEM_GROUP_HELD},
              {ITEM_TYPE_ANY_MAGIC_WEAPON, ITEM_GROUP_MAGIC_WEAPON}};

// Armor that takes no prefix.
constexpr uint32_t PLAIN_ARMOR = ITEM_ARMOR | ITEM_HAS_KEY_B;
}

uint32_t ItemTypeGetSlot(uint32_t type)
{
    return ConstItemGetType(type).slot;
}

uint32_t ItemTypeGetSlotMask(uint32_t type)
{
    const uint32_t slot = ItemTypeGetSlot(type);
    return slot == ITEM_SLOT_NONE ? 0 : 1u << slot;
}

TextId ItemTypeGetName(uint32_t type)
{
    return ConstItemGetType(type).name;
}

bool ItemTypeMatches(uint32_t wanted, uint32_t type)
{
    if (wanted == type)
        return true;
    for (const auto& group : GROUPS)
        if (group.type == wanted)
            return ConstItemGetType(type).groups & group.bit;
    return false;
}

bool ItemTypeFitsUpgrade(uint32_t upgradeFlags, uint32_t type, uint32_t itemFlags, bool strict)
{
    const uint32_t groups = ConstItemGetType(type).groups;
    switch (upgradeFlags & (ITEM_UPGRADE_PREFIX | ITEM_UPGRADE_SUFFIX | ITEM_UPGRADE_INSCRIPTION))
    {
    case ITEM_UPGRADE_INSCRIPTION:
        return itemFlags & ITEM_TAKES_INSCRIPTION && groups & ITEM_GROUP_TAKES_INSCRIPTIONS;
    case ITEM_UPGRADE_PREFIX:
        if ((strict && (itemFlags & (PLAIN_ARMOR | ITEM_TAKES_UPGRADES)) == PLAIN_ARMOR) ||
            itemFlags & ITEM_PREFIX_CLOSED)
            return false;
        return groups & ITEM_GROUP_TAKES_PREFIXES;
    case ITEM_UPGRADE_SUFFIX:
        if ((strict && groups & ITEM_GROUP_SUFFIX_NEEDS_FLAG && !(itemFlags & ITEM_TAKES_UPGRADES)) ||
            itemFlags & ITEM_SUFFIX_CLOSED)
            return false;
        return groups & ITEM_GROUP_TAKES_SUFFIXES;
    default:
        return false;
    }
}
