// Goods with what they cost: those of a merchant, or the player's own that he would buy.
#pragma once

#include "Ui/Frame/Frame.h"

// The parameter is a VnDeal. Takes VnShowMsg.
extern const FrClass VnGoodsProc;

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

// What a collector wants for each piece, in one word: the key that such items share, and in the highest byte how many.
struct VnWanted
{
    uint32_t key, count;
};
constexpr VnWanted VnWantedFrom(uint32_t word)
{
    return {word & 0xFFFFFF, word >> 24};
}
