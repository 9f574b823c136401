// Not built yet.
#include "AgentView/AvInt.h"

AgentId AvSelectTargetNearest(uint32_t)
{
    return {};
}

AgentId AvSelectTargetNext(uint32_t)
{
    return {};
}

AgentId AvSelectTargetPrevious(uint32_t)
{
    return {};
}

void AvCycleForget(IAgentView&)
{
}
