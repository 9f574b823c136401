// Not built yet.
#include "Client/Character/ChCliInt.h"

void CharAgentRecord::Fire()
{
}

AgMade CharAgentCreate(AgentId, DefinitionId)
{
    return {};
}

void CharAgentStop(CharAgentRecord&)
{
}
