// Deals with merchants: their kinds, and what one thing costs or brings.
#pragma once

#include "Base/rtl/Ids.h"
#include "Text/TextApi.h"

#include <optional>
#include <vector>

// What the server knows deals by.
enum class VnDeal : uint32_t
{
    NONE = 0,
    BUY = 1,
    COLLECT = 2,     // for things that the merchant looks for
    CRAFT = 3,       // for materials and gold
    SELL = 11,
    TRADE_BUY = 12,     // the price is asked
    TRADE_SELL = 13
};

constexpr bool VnIsSale(VnDeal deal)
{
    return deal == VnDeal::SELL || deal == VnDeal::TRADE_SELL;
}
constexpr bool VnIsPriceAsked(VnDeal deal)
{
    return deal == VnDeal::TRADE_BUY || deal == VnDeal::TRADE_SELL;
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

// For the whole of an own item, or for one piece of the merchant's. `wanted` is what a collector takes for it, `price` what
// a trader has answered.
VnCost VnFindCost(VnDeal deal, ItemId item, const VnWanted& wanted, std::optional<uint32_t> price);
