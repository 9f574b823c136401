// Not built yet.
#include "Client/Mission/MsCli.h"

const MsCliTournament* MsCliTournGet(uint32_t)
{
    return {};
}

const MsCliTournament* MsCliTournNext(uint32_t&)
{
    return {};
}

uint32_t MsCliTournGetCount()
{
    return {};
}

const MsCliRoundEntry* MsCliTournGetRoundEntry(uint32_t, uint32_t, uint32_t)
{
    return {};
}

uint32_t MsCliTournGetRoundEntryCount(uint32_t, uint32_t)
{
    return {};
}

uint32_t MsCliTournGetTeamValue(uint32_t)
{
    return {};
}

void MsCliTournRequestRound(uint32_t, uint32_t)
{
}

void MsCliTournUpdateNotice()
{
}
