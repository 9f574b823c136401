// The items that characters for matches create for themselves, and the improvements that accounts unlock for them.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

struct ConstPvpItem
{
    uint32_t valid;     // 0 for a row without an item, else its model or composite
    TextId name;
    uint32_t type;
    uint32_t subtype;
    ProfessionId profession;     // PROFESSION_UNKNOWN for any
    uint32_t itemClass;
    uint32_t flags;                          // ItemFlags
    std::span<const uint32_t> modifiers;     // words as ItemName.h takes them
};
constexpr uint32_t PVP_ITEMS = 340;
const ConstPvpItem& ConstItemPvpGetItem(uint32_t row);

struct ConstPvpUnlock
{
    uint32_t valid;
    TextId name;
    uint32_t type;
    uint32_t itemClass;
    uint32_t flags;
    uint32_t value;
    ProfessionId profession;
    uint32_t unlock;     // the number that accounts unlock
    std::span<const uint32_t> modifiers;
};
constexpr uint32_t PVP_UNLOCKS = 390;
const ConstPvpUnlock& ConstItemPvpGetUnlock(uint32_t row);
