// Not built yet.
#include "Client/Mission/MsCli.h"

void MsCliObserveRequestList()
{
}

uint32_t MsCliObserveGetCount()
{
    return {};
}

const MsCliObserveEntry* MsCliObserveGetByIndex(uint32_t)
{
    return {};
}

const MsCliObserveEntry* MsCliObserveFind(uint32_t)
{
    return {};
}

void MsCliObserveMatch(uint32_t)
{
}
