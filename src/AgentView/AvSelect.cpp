// Not built yet.
#include "AgentView/AvApi.h"

AgentId AvSelectGetTarget()
{
    return {};
}

AgentId AvSelectGetSecondary()
{
    return {};
}

AgentId AvSelectGetActive()
{
    return {};
}

AgentId AvSelectGetHover()
{
    return {};
}

void AvSelectSet(AgentId, AgentId)
{
}

void AvSelectSetTarget(AgentId)
{
}

void AvSelectSetHover(AgentId)
{
}

bool AvSelectSetAutoTarget(bool)
{
    return {};
}

bool AvSelectSetNearby(bool)
{
    return {};
}

void AvSelectShowGroundMarker(const PathPos&)
{
}
