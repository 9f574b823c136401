// Deals with merchants: their kinds, and what one thing costs or brings.
#pragma once

#include "Base/rtl/Ids.h"
#include "Messages/DealKind.h"
#include "Text/TextApi.h"

#include <optional>
#include <vector>

constexpr bool VnIsSale(DealKind deal)
{
    return deal == DealKind::SELL || deal == DealKind::TRADE_SELL;
}
constexpr bool VnIsPriceAsked(DealKind deal)
{
    return deal == DealKind::TRADE_BUY || deal == DealKind::TRADE_SELL;
}

// What a collector wants for each piece, in one word: the key that such items share, and in the highest byte how many.
struct VnWanted
{
    uint32_t key, count;
};
constexpr VnWanted VnWantedFrom(uint32_t word)
{
    return {word & 0xFFFFFF, word >> 24};
}

struct VnCost
{
    bool isPossible = true;     // the player can pay, or take what it brings
    uint32_t gold = 0;
    std::vector<ItemId> given{};     // own things, with a quantity each
    std::vector<uint8_t> quantities{};
    CodedText words{};
};

// In gold, where nobody is asked for it. Lists show it for all things: looking through the bags for each takes long.
uint32_t VnGetPrice(DealKind deal, ItemId item);

// For the whole of an own item, or for one piece of the merchant's. `wanted` is what a collector takes for it, `price` what
// a trader has answered.
VnCost VnFindCost(DealKind deal, ItemId item, const VnWanted& wanted, std::optional<uint32_t> price);
