// Not built yet.
#include "AgentView/AvInt.h"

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

void AvSelectStart()
{
}

void AvSelectStop()
{
}

void AvSelectUpdate(float)
{
}

void AvSelectOnViewCreated(AgentId)
{
}

void AvSelectOnViewRemoved(AgentId, bool)
{
}

void AvSelectRefreshAgent(AgentId)
{
}

void AvSelectHideSave(bool)
{
}

Owned<HMapOverlay> AvSelectRingCreate(AvRingStyle, float)
{
    return {};
}
