// Not built yet.
#include "Client/Trade/TrdCli.h"

uint32_t TrdCliGetFlags()
{
    return {};
}

bool TrdCliIsBusy()
{
    return {};
}

TrdCliOffer TrdCliGetOwnOffer()
{
    return {};
}

TrdCliOffer TrdCliGetPartnerOffer()
{
    return {};
}

bool TrdCliOfferItem(ItemId, uint32_t)
{
    return {};
}

bool TrdCliWithdrawItem(ItemId)
{
    return {};
}

bool TrdCliSubmitOffer(uint32_t)
{
    return {};
}

bool TrdCliRetractOffer()
{
    return {};
}

bool TrdCliAccept()
{
    return {};
}

bool TrdCliRetractAcceptance()
{
    return {};
}

bool TrdCliCancel()
{
    return {};
}

void TrdCliReset()
{
}
