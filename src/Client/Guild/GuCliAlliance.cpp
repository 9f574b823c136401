// Not built yet.
#include "Client/Guild/GuCli.h"

GuildId GuCliGetAllianceLeaderId()
{
    return {};
}

bool GuCliIsAllianceLeader()
{
    return {};
}

GuCliFaction GuCliGetAllianceFaction()
{
    return {};
}

const GuCliGuid* GuCliAllianceGetGuid(GuildId)
{
    return {};
}

uint32_t GuCliAllianceGetRank(GuildId)
{
    return {};
}

const GuCliAlly* GuCliAllianceNext(const GuCliAlly*)
{
    return {};
}

void GuCliAllianceLeave(uint32_t)
{
}

const GuCliMapHolder* GuCliMapHolderFind(MapId)
{
    return {};
}

uint32_t GuCliMapHolderGetValue()
{
    return {};
}
