// Not built yet.
#include "Client/Character/ChCli.h"

uint32_t CharCliAgentGetPrimary(AgentId)
{
    return PROFESSION_UNKNOWN;
}

uint32_t CharCliAgentGetSecondary(AgentId)
{
    return PROFESSION_UNKNOWN;
}

uint32_t CharCliAgentGetSecondaryBits(AgentId)
{
    return {};
}
