// Not built yet.
#include "Engine/Agent/Agent.h"

void AgRegisterAgentType(AgentType, AgFactory)
{
}

AgInfo AgGetAgentInfo(AgentId)
{
    return {};
}

void AgSetMapBounds(const Rect&)
{
}

void AgRemoveAllAgents(bool)
{
}

void AgSuppressSyncWarnings()
{
}

void AgAdvanceTime(uint32_t)
{
}

bool AgIsAgentActive(AgentId)
{
    return {};
}

PathPos AgGetAgentPosition(AgentId)
{
    return {};
}

Vec2 AgGetAgentPoint(AgentId)
{
    return {};
}

Vec2 AgGetAgentDirection(AgentId)
{
    return {};
}

Vec2 AgGetAgentVelocity(AgentId)
{
    return {};
}

uint32_t AgGetAgentTag(AgentId)
{
    return {};
}

void AgPredictMove(AgentId, const PathPos&, float, uint32_t, uint32_t)
{
}

void AgPredictStop(AgentId, uint32_t)
{
}

void AgPredictFace(AgentId, const Vec2&, uint32_t)
{
}

void AgPredictTurn(AgentId, uint32_t, float, float)
{
}

void AgPredictStopTurn(AgentId, uint32_t)
{
}
