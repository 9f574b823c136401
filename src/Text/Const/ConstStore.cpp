#include "Text/Const/ConstStore.h"

#include "Text/Const/ConstTable.h"
#include "Text/LangApi.h"

namespace
{
struct ConstStoreGroup
{
    std::span<const uint32_t> entries;
};
#include "Tables/Store.inc"
#include "Tables/StoreGroup.inc"
static_assert(std::size(STORE) == STORE_ENTRIES);

constexpr bool GroupsFollowCategories()
{
    size_t entries = 0;
    for (size_t group = 0; group < std::size(STORE_GROUP); ++group)
        for (const uint32_t entry : STORE_GROUP[group].entries)
            entries += STORE[entry].category == group;
    return entries == STORE_ENTRIES;
}
static_assert(GroupsFollowCategories());

constexpr uint32_t TERRITORY_EUROPE = 2;
}

const ConstStoreEntry& ConstStoreGet(uint32_t entry)
{
    return ConstRow(STORE, entry);
}

uint32_t ConstStoreGetGroupCount()
{
    return std::size(STORE_GROUP);
}

std::span<const uint32_t> ConstStoreGetGroup(uint32_t group)
{
    return ConstRow(STORE_GROUP, group).entries;
}

uint32_t ConstStoreGetRegion(uint32_t territory, uint32_t language)
{
    if (territory != TERRITORY_EUROPE)
        return 1;
    switch (language)
    {
    case LANGUAGE_FRENCH:
        return 3;
    case LANGUAGE_GERMAN:
        return 5;
    case LANGUAGE_ITALIAN:
        return 4;
    case LANGUAGE_SPANISH:
        return 6;
    default:
        return 2;
    }
}
