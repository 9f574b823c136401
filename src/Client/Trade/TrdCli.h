// Trading with another player. One request waits for the server's answer at a time; while it does, others are refused and
// answer false. Game thread only.
#pragma once

#include "Base/rtl/Ids.h"

#include <span>

struct TrdCliItem
{
    ItemId item{};
    uint32_t quantity = 0;
};
struct TrdCliOffer
{
    uint32_t gold = 0;
    std::span<const TrdCliItem> items;
};
enum TrdCliFlags : uint32_t
{
    TRADE_OPEN = 1,
    TRADE_SUBMITTED = 2,
    TRADE_ACCEPTED = 4
};

uint32_t TrdCliGetFlags();
bool TrdCliIsBusy();
TrdCliOffer TrdCliGetOwnOffer();
TrdCliOffer TrdCliGetPartnerOffer();

bool TrdCliOfferItem(ItemId item, uint32_t quantity);
bool TrdCliWithdrawItem(ItemId item);
bool TrdCliSubmitOffer(uint32_t gold);
bool TrdCliRetractOffer();
bool TrdCliAccept();
bool TrdCliRetractAcceptance();
bool TrdCliCancel();     // true without a trade, too; while a request waits, the trade ends after the answer
void TrdCliReset();
