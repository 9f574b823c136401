// Not built yet.
#include "Client/Character/ChCliInt.h"

void CharAgentRecord::Fire()
{
}

AgMade CharAgentCreate(AgentId, DefinitionId)
{
    return {.proc = [](const AgNotice&) {}};
}

void CharAgentStop(CharAgentRecord&)
{
}
