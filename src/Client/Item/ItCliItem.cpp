// Not built yet.
#include "Client/Item/ItCli.h"

void ItCliReset()
{
}

void ItCliEnableFileNotify()
{
}

bool ItCliItemExists(ItemId)
{
    return {};
}

const ItCliItemData& ItCliItemGetData(ItemId)
{
    static const ItCliItemData NONE{};
    return NONE;
}

uint32_t ItCliItemGetQuantity(ItemId)
{
    return {};
}

uint32_t ItCliItemGetFlags(ItemId)
{
    return {};
}

uint32_t ItCliItemGetValue(ItemId)
{
    return ITEM_KIND_NONE;
}

uint32_t ItCliItemGetKindByte(ItemId)
{
    return {};
}

uint32_t ItCliItemGetProfession(ItemId)
{
    return ITEM_PROFESSION_NONE;
}

uint32_t ItCliItemGetTradeValue(ItemId)
{
    return {};
}

bool ItCliItemHasInscription(ItemId)
{
    return {};
}

bool ItCliItemIsSimple(ItemId)
{
    return {};
}

bool ItCliItemIsEquippable(ItemId)
{
    return {};
}

uint32_t ItCliItemGetSlotMask(ItemId)
{
    return {};
}

uint32_t ItCliItemTypeGetSlot(uint32_t)
{
    return {};
}

std::optional<uint32_t> ItCliItemGetKey(ItemId)
{
    return {};
}

std::optional<uint32_t> ItCliItemGetKeyB(ItemId)
{
    return {};
}
