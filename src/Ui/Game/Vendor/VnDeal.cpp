#include "Ui/Game/Vendor/VnDeal.h"

#include "Client/Item/ItCli.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Item/GmGold.h"
#include "Ui/Game/Shared/Item/GmItemHelpers.h"

#include <algorithm>

namespace
{
void Say(VnCost& cost, CodedText line)
{
    cost.words = cost.words ? TextJoin(cost.words, TEXT_LINE_BREAK, line) : line;
}

// Adds own things of one sort. Answers how many there are at all.
template <typename Fits>
uint32_t Give(VnCost& cost, uint32_t needed, const Fits& fits)
{
    constexpr size_t MOST = 16;     // of a deal
    uint32_t owned = 0, taken = 0;
    for (uint32_t bag = 0; bag < INV_CARRIED_BAGS; ++bag)
        for (const ItemId item : ItCliOwnBagListItems(bag))
        {
            if (item == ItemId{} || !fits(item))
                continue;
            const uint32_t there = ItCliItemGetQuantity(item);
            owned += there;
            if (taken == needed || cost.given.size() == MOST)
                continue;
            cost.given.push_back(item);
            cost.quantities.push_back(static_cast<uint8_t>(std::min(there, needed - taken)));
            taken += cost.quantities.back();
        }
    cost.isPossible = cost.isPossible && taken == needed;
    return owned;
}

VnCost FindExchange(const VnWanted& wanted)
{
    VnCost cost;
    const uint32_t owned =
        Give(cost, wanted.count, [&](ItemId item) { return ItCliItemGetData(item).key == wanted.key; });
    Say(cost, cost.given.empty() ? CodedText(TEXT_HAVE_NOTHING_WANTED)
                                 : CodedText(TEXT_HAVE_OF, Str1(ItCliItemGetName(cost.given[0], 0, 1)), Num1(owned),
                                             Num2(wanted.count)));
    return cost;
}

// How it is made, or null when nobody knows that.
const ConstCraftedItem* FindMade(ItemId item)
{
    const uint32_t kind = ItCliItemGetKind(item);
    return kind && kind < CRAFTED_ITEM_NONE ? &ConstItemGet(kind) : nullptr;
}

VnCost FindPrice(uint32_t gold)
{
    VnCost cost{.isPossible = gold <= ItCliGetGold(), .gold = gold};
    Say(cost, {TEXT_PRICE, Str1(ItCliFormatMoney(gold, false))});
    if (!cost.isPossible)
        Say(cost, TEXT_TOO_LITTLE_GOLD);
    return cost;
}

VnCost FindMaking(const ConstCraftedItem& made)
{
    VnCost cost = FindPrice(made.amount);
    for (size_t i = 0; i < made.materials.size(); ++i)
    {
        const uint32_t material = made.materials[i], needed = made.quantities[i];
        const uint32_t owned = Give(cost, needed, [&](ItemId own) { return ItCliItemGetMaterial(own) == material; });
        Say(cost, {TEXT_HAVE_OF, Str1(ConstItemGetKind(material).name), Num1(owned), Num2(needed)});
    }
    return cost;
}
}

uint32_t VnGetPrice(DealKind deal, ItemId item)
{
    if (deal != DealKind::CRAFT)
        return ItCliItemGetData(item).amount * (VnIsSale(deal) ? ItCliItemGetQuantity(item) : 1);
    const ConstCraftedItem* made = FindMade(item);
    return made ? made->amount : 0;
}

VnCost VnFindCost(DealKind deal, ItemId item, const VnWanted& wanted, std::optional<uint32_t> price)
{
    if (deal == DealKind::COLLECT)
        return FindExchange(wanted);
    if (deal == DealKind::CRAFT)
    {
        const ConstCraftedItem* made = FindMade(item);
        return made ? FindMaking(*made) : VnCost{.isPossible = false};
    }
    if (VnIsPriceAsked(deal) && !price)
        return {.isPossible = false};
    const uint32_t gold = VnIsPriceAsked(deal) ? *price : VnGetPrice(deal, item);
    if (!VnIsSale(deal))
        return FindPrice(gold);
    const bool fitsPurse = gold + ItCliGetGold() <= GM_GOLD_MOST_CARRIED;
    VnCost cost{.isPossible = gold > 0 && fitsPurse, .gold = gold};
    Say(cost, {TEXT_YOU_GET, Str1(ItCliFormatMoney(gold, false))});
    if (!fitsPurse)
        Say(cost, TEXT_PURSE_IS_FULL);
    return cost;
}
