// Not built yet.
#include "Client/Account/AcctCli.h"

void AcctCliReset()
{
}

void AcctCliOnGameConnected()
{
}

uint32_t AcctCliFeatureGetCount(uint32_t)
{
    return {};
}

uint32_t AcctCliFeatureGetAvailable(uint32_t)
{
    return {};
}

const BitSet& AcctCliGetSkillUnlocks()
{
    static const BitSet NONE{};
    return NONE;
}

const BitSet& AcctCliGetPvpItemUnlocks()
{
    static const BitSet NONE{};
    return NONE;
}

bool AcctCliUnlocksReceived()
{
    return {};
}

ItCliNames AcctCliUnlockGetItemText(uint32_t, uint32_t)
{
    return {};
}
