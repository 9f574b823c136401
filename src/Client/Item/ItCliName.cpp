// Not built yet.
#include "Client/Item/ItCli.h"

CodedText ItCliItemGetName(ItemId, uint32_t, uint32_t)
{
    return {};
}

ItCliNames ItCliItemGetNames(ItemId, uint32_t, uint32_t)
{
    return {};
}

ItCliNames ItCliItemGetNamesEx(ItemId, uint32_t, uint32_t, uint32_t)
{
    return {};
}

CodedText ItCliItemGetDescription(ItemId, uint32_t, uint32_t)
{
    return {};
}

CodedText ItCliFormatMoney(uint32_t, bool)
{
    return {};
}

CodedText ItCliItemTableGetName(uint32_t)
{
    return {};
}

ItCliNames ItCliPvpItemGetName(uint32_t, uint32_t)
{
    return {};
}

ItCliNames ItCliPvpUnlockGetName(uint32_t, uint32_t, std::span<const uint32_t>)
{
    return {};
}

std::optional<ItCliRequirement> ItCliPvpItemGetRequirement(uint32_t)
{
    return {};
}

uint32_t ItCliItemGetModifier(ItemId, uint32_t, uint32_t)
{
    return {};
}

uint32_t ItCliItemGetModifierLong(ItemId, uint32_t, uint32_t)
{
    return {};
}

uint32_t ItCliItemGetDye(ItemId)
{
    return {};
}

uint32_t ItCliItemGetMod587(ItemId)
{
    return {};
}

uint32_t ItCliItemGetMaterial(ItemId)
{
    return {};
}

uint32_t ItCliItemGetMod598(ItemId)
{
    return {};
}

uint32_t ItCliItemGetMod606(ItemId)
{
    return {};
}

uint32_t ItCliItemGetMod614(ItemId)
{
    return {};
}

uint32_t ItCliItemGetPvpRow(ItemId)
{
    return {};
}

uint32_t ItCliUpgradeGetTargetType(ItemId)
{
    return {};
}

bool ItCliItemUpgradeFits(ItemId, ItemId)
{
    return {};
}

uint32_t ItCliItemGetBookId(ItemId)
{
    return {};
}

uint32_t ItCliItemGetBookValue(ItemId)
{
    return {};
}

std::optional<ItCliPage> ItCliItemGetBookText(ItemId, uint32_t)
{
    return {};
}
