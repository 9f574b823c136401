// Not built yet.
#include "Client/Character/ChCli.h"

uint32_t CharCliAgentGetMorale(AgentId)
{
    return {};
}
