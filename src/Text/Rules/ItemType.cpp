#include "Text/Rules/ItemType.h"

#include "Text/Const/ConstItem.h"

#include <bit>

namespace
{
// Bits of a type's groups.
constexpr uint32_t TAKES_INSCRIPTIONS = 1 << 6;
constexpr uint32_t TAKES_PREFIXES = 1 << 7;
constexpr uint32_t TAKES_SUFFIXES = 1 << 8;
constexpr uint32_t IS_OFF_HAND = 1 << 9;

// The types that stand for groups, with the bit of each.
constexpr struct
{
    uint32_t type;
    uint32_t bit;
} GROUPS[] = {{ITEM_TYPE_SALVAGE, 1 << 1},      {ITEM_TYPE_ANY_WEAPON, 1 << 5}, {ITEM_TYPE_ANY_WAR_WEAPON, 1 << 3},
              {ITEM_TYPE_ANY_OFF_HAND, 1 << 4}, {ITEM_TYPE_ANY_HELD, 1 << 0},   {ITEM_TYPE_ANY_MAGIC_WEAPON, 1 << 2}};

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
        return itemFlags & ITEM_TAKES_INSCRIPTION && groups & TAKES_INSCRIPTIONS;
    case ITEM_UPGRADE_PREFIX:
        if ((strict && (itemFlags & (PLAIN_ARMOR | ITEM_TAKES_UPGRADES)) == PLAIN_ARMOR) ||
            itemFlags & ITEM_PREFIX_CLOSED)
            return false;
        return groups & TAKES_PREFIXES;
    case ITEM_UPGRADE_SUFFIX:
        if ((strict && groups & IS_OFF_HAND && !(itemFlags & ITEM_TAKES_UPGRADES)) || itemFlags & ITEM_SUFFIX_CLOSED)
            return false;
        return groups & TAKES_SUFFIXES;
    default:
        return false;
    }
}
