// Not built yet.
#include "AgentView/AvApi.h"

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
